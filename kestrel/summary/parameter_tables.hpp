#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/samples/parameter_files.hpp"

namespace kestrel {

// Tables on the screen and in files named after the output of sump, over all runs or one of them.
// ERROR after a message when the file can't be written.
struct SummarizedRuns {
  const ParameterSamples& samples;
  int first = 0;
  int count = 1;

  RunValues Values(int column) const;
};

// Mean, interval and convergence of each parameter; the file ends in ".pstat".
Status PrintParamStats(const std::string& outputName, const SummarizedRuns& runs);
// How often each model was visited; the file ends in ".mstat". Nothing without such columns.
Status PrintModelStats(const std::string& outputName, const SummarizedRuns& runs);
// Arithmetic and harmonic means of the likelihoods; the file ends in ".lstat".
Status PrintMarginalLikelihoods(const std::string& outputName, const RunValues& lnL);

}  // namespace kestrel
