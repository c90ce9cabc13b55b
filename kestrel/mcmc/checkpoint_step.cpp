#include "kestrel/mcmc/checkpoint_step.hpp"

#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

bool CheckpointStep::IsDue(int generation) const {
  return chainParams.checkPoint && generation % chainParams.checkFreq == 0;
}

Status CheckpointStep::Run(int generation) { return PrintCheckPoint(generation, {}); }

}  // namespace kestrel
