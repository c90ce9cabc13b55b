#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/site_sums.hpp"
#include "kestrel/likelihood/transition_probabilities.hpp"

namespace kestrel {

// The functions that compute a division under its model.
struct DivisionKernels {
  // Values of an interior node from those below it; the second one adds the root tip.
  void (*CondLikeDown)(const NodeUpdate& update, BlockRange blocks) = nullptr;
  void (*CondLikeRoot)(const NodeUpdate& update, BlockRange blocks) = nullptr;
  KesFlt (*Likelihood)(const SiteTask& task) = nullptr;
  TiProbsKernel TiProbs = nullptr;
  bool readsCherries = NO;  // the first two need no values of nodes above two tips
};

}  // namespace kestrel
