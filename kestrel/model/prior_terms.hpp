#pragma once

#include <array>
#include <limits>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// What the branches of a relaxed clock have contributed to its prior. Their densities are dear, and
// a proposal changes few of them.
class BranchDensities {
 public:
  // The density of a branch, computed only when its inputs aren't those of the last time.
  template <class Density>
  KesFlt Get(std::size_t branch, const std::array<KesFlt, 3>& inputs, Density density) {
    if (branch >= known_.size()) known_.resize(branch + 1);
    Known& known = known_[branch];
    if (known.inputs != inputs) known = {inputs, density(inputs)};
    return known.density;
  }

 private:
  struct Known {
    std::array<KesFlt, 3> inputs = {std::numeric_limits<KesFlt>::quiet_NaN()};
    KesFlt density = 0.0;
  };
  std::vector<Known> known_;
};

// ln of the prior density of one parameter, given all others in the state. Proposals count their
// ratios in the same measure: ratios and rates as such, Tratio as its proportion, node depths at a
// fixed clock rate, rate events by their distance from the node.
KesFlt LnPriorTerm(const Param& param, const ChainState& state);
KesFlt LnPriorTerm(const Param& param, const ChainState& state, BranchDensities& known);

// The parameters whose terms read the value, or the tree, of this one; it is among them.
std::vector<int> PriorReaders(const Param& param);

}  // namespace kestrel
