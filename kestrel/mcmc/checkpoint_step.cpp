#include "kestrel/mcmc/checkpoint_step.hpp"

#include <vector>

#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/append_check.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

bool CheckpointStep::IsDue(int generation) const {
  return chainParams.checkPoint && generation % chainParams.checkFreq == 0;
}

Status CheckpointStep::Run(int generation) {
  if (AnyFailed(FlushRunFiles(files_) != NO_ERROR)) return ERROR;
  return PrintCheckPoint(generation, steps_ == nullptr ? std::vector<KesFlt>() : steps_->StepSums(),
                         DescribeSamples());
}

}  // namespace kestrel
