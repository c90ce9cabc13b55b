#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

// ERROR, after a message that names a difference, when the present settings don't give the samples
// that the files of the earlier run hold. The run must be ready to sample.
Status CompareWithEarlier(const CheckPointInfo& earlier);

// The last resort against a difference that no note names: the saved state must be as probable as
// it was. A checkpoint keeps the ln likelihood and the ln prior of each run's cold chain.
struct Score {
  std::string name;
  KesFlt value = 0.0;

  std::string Note() const;
};
std::vector<Score> ScoresOf(const ActiveRun& run);  // all processes take part; process 0 gets them

// ERROR after a message when the run, which has taken over the earlier state, scores it otherwise.
Status CompareScores(const CheckPointInfo& earlier, const ActiveRun& run);

}  // namespace kestrel
