/*
 * Calls jobs and items directly as thread 0, so an exception passes straight to the caller.
 */
#include "tarpan/threads/job_runner.hpp"

namespace tarpan {

void OneThread::Run(const Job& job) { job(0); }

void OneThread::RunItems(int count, const Item& item) {
  for (int i = 0; i < count; ++i) item(0, i);
}

}  // namespace tarpan
