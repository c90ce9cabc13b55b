#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/aligned_vector.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/pattern_groups.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// The site patterns of a division, as far as they stay the same during a run.
struct SitePatterns {
  struct Invariable {
    int pattern;
    std::uint64_t states;  // those that all tips allow
  };
  // How many sites show a pattern, for each position of a chain in its run. One row serves all when
  // they don't differ. Filled up with zeros to whole blocks.
  std::vector<common::AlignedVector<KesFlt>> weights;
  std::span<const KesFlt> Weights(int row) const { return weights[row % weights.size()]; }
  std::vector<Invariable> invariable;  // none unless the model has invariable sites
};
SitePatterns GetSitePatterns(const ModelInfo& info);

// Smaller likelihoods, and what is no number, count as impossible.
inline constexpr KesFlt kLikeEpsilon = 1e-300;

// Likelihoods of the site patterns, from the interior node next to the root: ln L = ln(likes) +
// LnScale(scalers).
struct SiteLikelihoods {
  common::AlignedVector<KesFlt> likes;
  common::AlignedVector<KesFlt> scalers;
};

// One evaluation of a division.
struct SiteTask {
  const ModelInfo& info;
  ChainState state;
  // Of the interior node next to the root, for each group of patterns. Without them the likelihoods
  // of the variable sites are there already.
  std::vector<CondLikes> basal;
  const SitePatterns* patterns = nullptr;
  std::span<const KesFlt> weights;         // a row of theirs
  SiteLikelihoods* likelihoods = nullptr;  // to be filled
};

// Of the model's states: under the covarion model the process rests in the second half of them.
std::vector<KesFlt> ModelFrequencies(const ModelInfo& info, const ChainState& state);
KesFlt InvariableShare(const ModelInfo& info, const ChainState& state);
// Of the categories of variable sites, or of the classes of omega.
std::vector<KesFlt> CategoryShares(const ModelInfo& info, const ChainState& state);

// Weighted sums of the values of each site in a group, `weights` by category and state.
void SumStates(const CondLikes& node, std::span<const CondLikeFlt> weights, SiteLikelihoods& sites);
// The same for each category by itself: [category][site], the last block of sites filled up.
common::AlignedVector<KesFlt> SumCategories(const CondLikes& node,
                                            std::span<const CondLikeFlt> weights);

// The likelihoods of all patterns, invariable sites included.
void SumSites(const SiteTask& task);

// The probability of all patterns that the coding can contain.
KesFlt ObservedShare(const SiteTask& task);

// Sum of the ln likelihoods from pattern `first` on. kNoLikelihood after a warning when one can't
// be: it counts divisions and patterns from `firstNumber`.
KesFlt SumLnLikelihoods(const SiteTask& task, int first, int firstNumber);

}  // namespace kestrel
