#pragma once

#include <functional>
#include <memory>

#include "tarpan/threads/job_runner.hpp"

namespace tarpan {

// Makes the threads of a run, the calling one included.
using ThreadStarter = std::function<std::unique_ptr<JobRunner>(int threads)>;

// The whole program, from the command line to the exit status. Without a starter it works on one
// thread.
int RunTarpan(int argc, char** argv, const ThreadStarter& startThreads);

}  // namespace tarpan
