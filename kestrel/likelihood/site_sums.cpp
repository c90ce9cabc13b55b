/*
 * Turns conditional likelihoods at the basal node into a likelihood and a scaler for each pattern,
 * and those into a division's log-likelihood. SumSites fills task.likelihoods and has to run
 * before ObservedShare and SumLnLikelihoods, which read it. Frequencies and shares of categories
 * come from the chain state, while GetSitePatterns supplies the weights and the patterns that may
 * be invariable. Inner loops work on whole blocks of sites, so arrays are padded and the padding
 * has weight 0.
 */
#include "kestrel/likelihood/site_sums.hpp"

#include <algorithm>
#include <bit>
#include <cmath>

#include "common/simd/log.hpp"
#include "kestrel/likelihood/combine.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/observable_share.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using FourSites = common::simd::Pack<KesFlt, 4>;

SIMD_CLONES void SumBlocks(const CondLikes& node, const CondLikeFlt* weights, KesFlt* likes,
                           KesFlt* scalers) {
  const int states = node.shape.states;
  const CondLikeFlt* values = node.values;
  for (std::size_t site = 0; site < node.blocks * kBlockSites; site += kBlockSites) {
    SiteValues sums;
    for (int category = 0; category < node.shape.categories; ++category) {
      SiteValues sum;
      // `values` is never reset: storage runs by block, category, state and then site, and the
      // loops must keep that nesting.
      for (int i = 0; i < states; ++i, values += kBlockSites) {
        sum += SiteValues(weights[category * states + i]) * SiteValues::Load(values);
      }
      sums += sum;
    }
    sums.StoreAs(likes + site);
    SiteValues::Load(node.scalers + site).StoreAs(scalers + site);
  }
}

SIMD_CLONES void SumBlocksByCategory(const CondLikes& node, const CondLikeFlt* weights,
                                     KesFlt* likes) {
  const int states = node.shape.states;
  const std::size_t sites = node.blocks * kBlockSites;
  const CondLikeFlt* values = node.values;
  for (std::size_t site = 0; site < sites; site += kBlockSites) {
    for (int category = 0; category < node.shape.categories; ++category) {
      SiteValues sum;
      for (int i = 0; i < states; ++i, values += kBlockSites) {
        sum += SiteValues(weights[category * states + i]) * SiteValues::Load(values);
      }
      // Blocks come one after another in the input, categories in the output: with 16 padded
      // sites, site 2 of category 1 goes to 18.
      sum.StoreAs(likes + category * sites + site);
    }
  }
}

SIMD_CLONES KesFlt SumLogs(const KesFlt* likes, const KesFlt* scalers, const KesFlt* weights,
                           std::size_t sites) {
  FourSites sums;
  for (std::size_t i = 0; i < sites; i += FourSites::kLanes) {
    // LnScale(1.0) serves as a factor for the scalers, which holds as long as LnScale is
    // proportional to its argument. The number of sites must be a multiple of the lanes.
    const FourSites lnScales = FourSites(LnScale(1.0)) * FourSites::Load(scalers + i);
    sums += (Log(FourSites::Load(likes + i)) + lnScales) * FourSites::Load(weights + i);
  }
  return Sum(sums);
}

void AddInvariableSites(const SiteTask& task) {
  constexpr KesFlt kLowestLnScale = -200.0;  // below it the variable part counts for nothing
  constexpr KesFlt kSmallest = 1e-70;
  SiteLikelihoods& sites = *task.likelihoods;
  const KesFlt share = InvariableShare(task.info, task.state);
  if (share == 0.0) return;
  // Without variable sites their rate has no end, and their values are undefined.
  if (share == 1.0) std::ranges::fill(sites.likes, 0.0);
  const std::span<const KesFlt> freqs = task.state.SubValues(*task.info.stateFreq);
  for (const SitePatterns::Invariable& site : task.patterns->invariable) {
    KesFlt like = 0.0;
    // Each round clears the lowest bit that is set: 0b0101 adds the frequencies of states 0 and 2,
    // then ends.
    for (std::uint64_t states = site.states; states != 0; states &= states - 1) {
      like += share * freqs[std::countr_zero(states)];
    }
    const KesFlt lnScale = LnScale(sites.scalers[site.pattern]);
    if (lnScale >= kLowestLnScale) {
      // The stored value is the true one divided by exp(lnScale), so the invariable part is
      // divided likewise before it is added.
      sites.likes[site.pattern] += like * std::exp(-lnScale);
    } else if (like > kSmallest) {
      // Here exp(-lnScale) would be huge, so the invariable part replaces the sum. It is a true
      // likelihood, so the scaler must go to 0 with it. If it is tiny itself, the scaled variable
      // part stays.
      sites.likes[site.pattern] = like;
      sites.scalers[site.pattern] = 0.0;
    }
  }
}

// Each group's sites go to their places among all patterns. Those that fill up the last block weigh
// nothing.
void SumGroups(const SiteTask& task) {
  SiteLikelihoods& sites = *task.likelihoods;
  // Places that no group fills keep 1, whose logarithm is 0. With a 0 the logarithm would be minus
  // infinity, and that times a weight of 0 is not a number.
  sites.likes.assign(task.weights.size(), 1.0);
  sites.scalers.assign(task.weights.size(), 0.0);
  SiteLikelihoods ofGroup;
  for (const CondLikes& node : task.basal) {
    const PatternGroup& group = *node.group;
    SumStates(node, StateWeights(group, task.info, task.state), ofGroup);
    for (std::size_t site = 0; site < group.patterns.size(); ++site) {
      sites.likes[group.patterns[site]] = ofGroup.likes[site];
      sites.scalers[group.patterns[site]] = ofGroup.scalers[site];
    }
  }
}

}  // namespace

std::vector<KesFlt> ModelFrequencies(const ModelInfo& info, const ChainState& state) {
  const std::span<const KesFlt> observable = state.SubValues(*info.stateFreq);
  std::vector<KesFlt> freqs(observable.begin(), observable.end());
  if (info.switchRates == nullptr) return freqs;
  const std::span<const KesFlt> rates = state.Values(*info.switchRates);
  // The moving states come first and the resting ones after them, as in SetCovarion. Rates 1 and 3
  // give 0.25, so each frequency is split into a quarter and three quarters and the sum stays 1.
  const KesFlt on = rates[0] / (rates[0] + rates[1]);
  for (KesFlt& freq : freqs) freq *= on;
  for (const KesFlt freq : observable) freqs.push_back((1.0 - on) * freq);
  return freqs;
}

KesFlt InvariableShare(const ModelInfo& info, const ChainState& state) {
  const Param* pInvar = info.pInvar;
  return pInvar == nullptr ? 0.0 : state.Values(*pInvar)[0];
}

std::vector<KesFlt> CategoryShares(const ModelInfo& info, const ChainState& state) {
  // Equal shares unless there are omega classes, which bring their own. With 4 categories and 0.2
  // invariable, each ends up with 0.2.
  std::vector<KesFlt> shares(info.numGammaCats, 1.0 / info.numGammaCats);
  if (info.numOmegaCats > 1) {
    const std::span<const KesFlt> classes = state.SubValues(*info.omega);
    shares.assign(classes.begin(), classes.begin() + info.numOmegaCats);
  }
  const KesFlt variable = 1.0 - InvariableShare(info, state);
  for (KesFlt& share : shares) share *= variable;
  return shares;
}

SitePatterns GetSitePatterns(const ModelInfo& info) {
  SitePatterns patterns;
  const std::size_t padded = BlocksFor(info.numCompChars) * kBlockSites;
  // When sites are reweighted each chain has its own row of counts, which spans the patterns of
  // all divisions. With 100 patterns, row 2 of a division that starts at 30 begins at 230.
  const int rows = IsReweighted() ? chainParams.numChains : 1;
  for (int row = 0; row < rows; ++row) {
    const auto first = compressedData.numSitesOfPat.begin() +
                       static_cast<std::ptrdiff_t>(row) * compressedData.numCompressedChars +
                       info.firstCompChar;
    // Growing the copy to the padded size fills it up with zeros, so the padding never counts.
    patterns.weights.emplace_back(first, first + info.numCompChars).resize(padded);
  }
  if (info.pInvar == nullptr) return patterns;
  for (int pattern = 0; pattern < info.numCompChars; ++pattern) {
    std::uint64_t states = ~std::uint64_t{0};
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      // What is left are the states that every taxon may have. An ambiguous tip with 0b0101 and a
      // tip with 0b0001 leave 0b0001; a result of 0 means that the pattern must have varied.
      states &= TipStates(info, taxon, pattern);
    }
    if (states != 0) patterns.invariable.push_back({pattern, states});
  }
  return patterns;
}

void SumStates(const CondLikes& node, std::span<const CondLikeFlt> weights,
               SiteLikelihoods& sites) {
  sites.likes.resize(node.blocks * kBlockSites);
  sites.scalers.resize(node.blocks * kBlockSites);
  SumBlocks(node, weights.data(), sites.likes.data(), sites.scalers.data());
}

common::AlignedVector<KesFlt> SumCategories(const CondLikes& node,
                                            std::span<const CondLikeFlt> weights) {
  common::AlignedVector<KesFlt> likes(node.shape.categories * node.blocks * kBlockSites);
  SumBlocksByCategory(node, weights.data(), likes.data());
  return likes;
}

void SumSites(const SiteTask& task) {
  // A single group is summed straight into the result, so its sites must be in the order of the
  // patterns. Several groups are put in their places by SumGroups.
  if (task.basal.size() == 1) {
    SumStates(task.basal[0], StateWeights(*task.basal[0].group, task.info, task.state),
              *task.likelihoods);
  } else if (!task.basal.empty()) {
    SumGroups(task);
  }
  AddInvariableSites(task);
}

KesFlt ObservedShare(const SiteTask& task) {
  constexpr KesFlt kLeastSafe = 0.01;  // the difference below has the errors of single numbers
  if (task.info.numDivChars == 0) return 1.0;  // three taxa can't show anything informative
  KesFlt sum = 0.0;
  for (int i = 0; i < task.info.numDummyChars; ++i) {
    // The dummy patterns come first and stand for what can't be observed. Their true likelihoods
    // are needed here, so the scale is put back.
    sum += task.likelihoods->likes[i] * std::exp(LnScale(task.likelihoods->scalers[i]));
  }
  // A sum of 0.3 gives 0.7. A sum of 0.995 would leave 0.005, mostly lost to rounding, so the
  // share is computed in another way.
  return 1.0 - sum >= kLeastSafe ? 1.0 - sum : ObservableShare(task.info, task.state);
}

KesFlt SumLnLikelihoods(const SiteTask& task, int first, int firstNumber) {
  const SiteLikelihoods& sites = *task.likelihoods;
  for (int i = first; i < task.info.numCompChars; ++i) {
    // Written so that a value that is not a number fails the test as well and is reported.
    if (sites.likes[i] >= kLikeEpsilon) continue;
    return HasNoLikelihood(
        task.info.division,
        "WARNING: In LIKE_EPSILON - for division %d char %d has like = %1.30lf\n",
        task.info.division + firstNumber, i + firstNumber, sites.likes[i]);
  }
  // The sum also covers the patterns before `first`, which the loop didn't test; their weights
  // decide whether they count.
  return SumLogs(sites.likes.data(), sites.scalers.data(), task.weights.data(), sites.likes.size());
}

}  // namespace kestrel
