#pragma once

#include <cstddef>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// Site patterns of a division that evolve by the same matrices. Standard characters differ in their
// states; every other division is one group.
struct PatternGroup {
  std::vector<int> patterns;  // of the division, ascending
  int numStates = 0;          // that tips can show
  Shape shape;
  std::size_t matricesAt = 0;  // their place among the matrices of a branch
};
std::vector<PatternGroup> GetPatternGroups(const ModelInfo& info);

// [category][state] weight of the category times frequency of the state.
std::vector<CondLikeFlt> StateWeights(const PatternGroup& group, const ModelInfo& info,
                                      const ChainState& state);

// The category of rates or of omega that a category of the group belongs to: binary standard
// characters also have categories of frequencies.
int RateCategory(int category, const ModelInfo& info);

}  // namespace kestrel
