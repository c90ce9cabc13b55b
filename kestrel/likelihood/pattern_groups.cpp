/*
 * Splits a division's patterns into groups that can be computed with the same transition matrices,
 * and gives the weights to sum over states and categories at the root. Standard characters are
 * grouped by the place of their matrices, and other data form a single group. The weights are laid
 * out by category, then state, in the shape that the group carries.
 */
#include "kestrel/likelihood/pattern_groups.hpp"

#include <map>
#include <numeric>
#include <span>

#include "kestrel/likelihood/site_sums.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

std::vector<PatternGroup> GroupByMatrices(const ModelInfo& info) {
  // The map puts the groups in the order of their matrices, and the loop leaves the patterns in
  // each ascending.
  std::map<int, PatternGroup> groups;
  for (int pattern = 0; pattern < info.numCompChars; ++pattern) {
    const StdCharacter& character = info.stdCharacters[pattern];
    const int n = character.stateSize;
    PatternGroup& group = groups[character.tiIndex];
    group.patterns.push_back(pattern);
    group.numStates = n;
    // Two-state characters have a set of rate categories for each category of frequencies: 5 of
    // frequencies and 4 of rates make 20.
    group.shape = {n, n == 2 ? info.numBetaCats * info.numGammaCats : info.numGammaCats};
    group.matricesAt = character.tiIndex;
  }
  std::vector<PatternGroup> list;
  for (auto& [matricesAt, group] : groups) list.push_back(std::move(group));
  return list;
}

std::vector<CondLikeFlt> StandardWeights(const PatternGroup& group, const ModelInfo& info,
                                         const ChainState& state) {
  const std::span<const KesFlt> freqs =
      state.StdStateFreqs(*info.stateFreq).subspan(info.stdCharacters[group.patterns[0]].bsIndex);
  std::vector<CondLikeFlt> weights;
  for (int category = 0; category < group.shape.categories; ++category) {
    // Rates vary fastest. With 4 rate categories and 2 states, category 9 belongs to frequency
    // category 9 / 4 = 2, whose frequencies start at 4. Characters with more states stay at 0.
    const int first = category / info.numGammaCats * group.shape.states;
    for (int i = first; i < first + group.shape.states; ++i) {
      // The categories weigh the same, so each gets an equal part of the frequency.
      weights.push_back(static_cast<CondLikeFlt>(freqs[i] / group.shape.categories));
    }
  }
  return weights;
}

}  // namespace

std::vector<PatternGroup> GetPatternGroups(const ModelInfo& info) {
  if (info.dataType == STANDARD) return GroupByMatrices(info);
  PatternGroup all;
  all.patterns.resize(info.numCompChars);
  std::iota(all.patterns.begin(), all.patterns.end(), 0);
  all.numStates = info.numStates;
  // The model may have more states than tips can show, so the shape follows the model.
  all.shape = {info.numModelStates, info.numGammaCats * info.numOmegaCats};
  return {all};
}

std::vector<CondLikeFlt> StateWeights(const PatternGroup& group, const ModelInfo& info,
                                      const ChainState& state) {
  if (info.dataType == STANDARD) return StandardWeights(group, info, state);
  const std::vector<KesFlt> freqs = ModelFrequencies(info, state);
  std::vector<CondLikeFlt> weights;
  for (const KesFlt share : CategoryShares(info, state)) {
    for (const KesFlt freq : freqs) weights.push_back(static_cast<CondLikeFlt>(share * freq));
  }
  return weights;
}

int RateCategory(int category, const ModelInfo& info) {
  // The counterpart of the layout above: category 9 with 4 rate categories has rate 9 % 4 = 1.
  return info.dataType == STANDARD ? category % info.numGammaCats : category;
}

}  // namespace kestrel
