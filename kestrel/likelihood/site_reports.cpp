/*
 * Produces the columns that a division adds to reports on sites: rates, omegas, probabilities of
 * positive selection and ancestral states at constrained nodes. GetReportNames gives the headings
 * and AddDivisionReport the numbers; both go through SitesOf, then nodes, then states, so a change
 * of order in one must be made in the other. Values are worked out once for each pattern and then
 * copied to the sites that show it. Likelihoods are divided by their sum, so a pattern's scaler
 * matters only when an invariable part joins in.
 */
#include "kestrel/likelihood/site_reports.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using ByPattern = std::vector<std::vector<KesFlt>>;  // some values for each pattern

struct Site {
  int pattern = 0;         // of the division
  std::string characters;  // their numbers, such as "4,5,6" for a codon
};

// In the order of the matrix. Characters that the coding excludes have no pattern.
std::vector<Site> SitesOf(const ModelInfo& info) {
  std::vector<Site> sites;
  // Index into `sites` for each expandedId, -1 until its first character is met. The extra slot
  // leaves room for ids that count from 1.
  std::vector<int> siteOfUnit(characters.numChar + 1, -1);
  for (int c = 0; c < characters.numChar; ++c) {
    const CharInfo& character = characters.charInfo[c];
    const int pattern = compressedData.compCharPos[c];
    if (character.isExcluded || characters.DivisionOf(c) != info.division || pattern < 0) continue;
    const std::string number = std::to_string(c + 1);
    if (info.colsPerChar > 1) {
      // Characters 4, 5 and 6 of one codon share an id: 4 opens the site, 5 and 6 are appended to
      // it, and the result is "4,5,6".
      int& site = siteOfUnit[character.expandedId];
      if (site >= 0) {
        sites[site].characters += "," + number;
        continue;
      }
      site = static_cast<int>(sites.size());
    }
    // Made relative to the division, as the vectors by pattern below start at its first pattern.
    sites.push_back({pattern - info.firstCompChar, number});
  }
  return sites;
}

// Without data there is nothing to say of sites.
bool IsAskedFor(SiteReport report, const ModelInfo& info) {
  if (!chainParams.runWithData) return NO;
  switch (report) {
    case SiteReport::kSiteRates:
      return info.printSiteRates;
    case SiteReport::kPosSel:
      return info.printPosSel;
    case SiteReport::kSiteOmegas:
      return info.printSiteOmegas;
    default:
      return info.printAncStates;
  }
}

std::string StateName(int state, const ModelInfo& info) {
  if (info.dataType == PROTEIN) return {StateCode_AA(state)};
  if (info.dataType == STANDARD || info.dataType == RESTRICTION) return {StateCode_Std(state)};
  if (info.nucModelId == NUCMODEL_CODON) return State_CODON(state, info.division);
  if (info.nucModelId == NUCMODEL_DOUBLET) return State_DOUBLET(state);
  return {StateCode_NUC4(state)};
}

// The nodes of the hard constraints that the division's tree satisfies, in their order. All chains
// have the same ones.
std::vector<const TreeNode*> ConstrainedNodes(const ModelInfo& info, const ChainState& state) {
  std::vector<const TreeNode*> nodes;
  for (const TreeNode* node : state.Tree(*info.brlensParam).intDownPass) {
    if (node->isLocked) nodes.push_back(node);
  }
  // The pass meets nodes in an order that depends on the shape of the tree. Sorting keeps the
  // values under the headings, which may have been made from another tree.
  std::ranges::sort(nodes, {}, &TreeNode::lockId);
  return nodes;
}

// The last node that the taxa of a constraint have in common. The one that it locks has the other
// taxa below it when the constraint holds the root tip of an unrooted tree.
const TreeNode& CommonNode(const TreeNode& locked, const BinaryTree& tree) {
  if (tree.isRooted || locked.anc == tree.root) return locked;
  const BitSet& taxa = constraints.definedConstraintPruned[locked.lockId];
  // With tip 0 as root and a constraint on 0 and 1, the locked node holds 2 and 3, and tip 1 hangs
  // from its ancestor. That ancestor is where 0 and 1 meet.
  return IsBitSet(tree.root->index, taxa) ? *locked.anc : locked;
}

std::vector<std::string> StateNames(const ModelInfo& info) {
  const std::vector<const TreeNode*> nodes = ConstrainedNodes(info, CurrentState(0));
  std::vector<std::string> names;
  for (const Site& site : SitesOf(info)) {
    // Standard characters have their own numbers of states, so sites can differ in their number of
    // columns.
    const int states = info.dataType == STANDARD ? info.stdCharacters[site.pattern].stateSize
                                                 : info.numModelStates;
    for (const TreeNode* node : nodes) {
      for (int state = 0; state < states; ++state) {
        names.push_back("p(" + StateName(state, info) + "){" + site.characters + "@" +
                        constraints.constraintNames[node->lockId] + "}");
      }
    }
  }
  return names;
}

// What a report says of each category of rates or of omega.
std::vector<KesFlt> CategoryValues(SiteReport report, const ModelInfo& info,
                                   const ChainState& state) {
  const std::span<const KesFlt> source =
      report == SiteReport::kSiteRates ? state.SubValues(*info.shape) : state.Values(*info.omega);
  std::vector<KesFlt> values(source.begin(), source.end());
  if (report == SiteReport::kPosSel) {
    // With ones and zeros the weighted mean becomes the probability that omega exceeds 1. An omega
    // of exactly 1 doesn't count.
    for (KesFlt& value : values) value = value > 1.0 ? 1.0 : 0.0;
  }
  if (report == SiteReport::kSiteRates) {
    // Invariable sites have rate 0, so the others must be faster to keep the mean: a share of 0.2
    // multiplies their rates by 1.25.
    const KesFlt rate = GetRate(info, state) / (1.0 - InvariableShare(info, state));
    for (KesFlt& value : values) value *= rate;
  }
  return values;
}

// Frequencies of the states that a site may have kept, times the share of invariable sites.
std::vector<KesFlt> KeptStates(const SitePatterns::Invariable& site, const ModelInfo& info,
                               const ChainState& state) {
  std::vector<KesFlt> likes = ModelFrequencies(info, state);
  const KesFlt share = InvariableShare(info, state);
  for (std::size_t i = 0; i < likes.size(); ++i) {
    // Bit i stands for state i: with states 0b0101 the first and third frequencies stay and the
    // others become 0.
    likes[i] *= (site.states >> i & 1) != 0 ? share : 0.0;
  }
  return likes;
}

// The mean of the categories' values at each pattern, by their share in its likelihood. Invariable
// sites have rate 0.
ByPattern MeanValues(const std::vector<KesFlt>& valueOf, const ModelInfo& info,
                     const ChainState& state, const SitePatterns& patterns,
                     const std::vector<CondLikes>& basal) {
  ByPattern means(info.numCompChars);
  for (const CondLikes& node : basal) {
    const PatternGroup& group = *node.group;
    const auto likes = SumCategories(node, StateWeights(group, info, state));
    const std::size_t sites = node.blocks * kBlockSites;
    for (std::size_t site = 0; site < group.patterns.size(); ++site) {
      KesFlt sum = 0.0;
      KesFlt weighted = 0.0;
      for (int category = 0; category < node.shape.categories; ++category) {
        // Each category takes up `sites` places, padding included, so the stride is the padded
        // count and not the number of patterns.
        const KesFlt like = likes[category * sites + site];
        sum += like;
        weighted += like * valueOf[RateCategory(category, info)];
      }
      // Weighted sum and plain sum stay apart until the invariable part has been added.
      means[group.patterns[site]] = {weighted, sum};
    }
  }
  for (const SitePatterns::Invariable& site : patterns.invariable) {
    const std::vector<KesFlt> kept = KeptStates(site, info, state);
    const KesFlt lnScale = LnScale(basal[0].scalers[site.pattern]);
    // The sums are held divided by exp(lnScale), so this part must be too. It enters the plain sum
    // alone: 0.6 over 0.4 would be 1.5, but with 0.2 added it is 1. Reading basal[0] by pattern
    // number relies on one group that has the patterns in their order.
    means[site.pattern][1] += std::accumulate(kept.begin(), kept.end(), 0.0) * std::exp(-lnScale);
  }
  // The ratio is taken before the assignment replaces the pair by one value. A pattern that is in
  // no group would have no pair to read.
  for (std::vector<KesFlt>& mean : means) mean = {mean[0] / mean[1]};
  return means;
}

// The probability of each state at a node whose values are final.
ByPattern StateProbabilities(const ModelInfo& info, const ChainState& state,
                             const SitePatterns& patterns,
                             const std::vector<CondLikes>& finalValues) {
  ByPattern probabilities(info.numCompChars);
  SiteLikelihoods likes;
  for (const CondLikes& node : finalValues) {
    const std::vector<CondLikeFlt> weights = StateWeights(*node.group, info, state);
    const std::size_t states = node.shape.states;
    for (std::size_t first = 0; first < states; ++first) {
      std::vector<CondLikeFlt> ofState(weights.size());
      // Keeps one state's weight in each category: with 4 states and first = 1, entries 1, 5, 9
      // and so on. SumStates then adds up that state over the categories.
      for (std::size_t i = first; i < weights.size(); i += states) ofState[i] = weights[i];
      SumStates(node, ofState, likes);
      for (std::size_t site = 0; site < node.group->patterns.size(); ++site) {
        probabilities[node.group->patterns[site]].push_back(likes.likes[site]);
      }
    }
  }
  for (const SitePatterns::Invariable& site : patterns.invariable) {
    const std::vector<KesFlt> kept = KeptStates(site, info, state);
    const KesFlt scale = std::exp(LnScale(finalValues[0].scalers[site.pattern]));
    std::vector<KesFlt>& values = probabilities[site.pattern];
    // Here the variable part goes back to its true scale instead. If that scale underflows to 0,
    // the kept states decide alone.
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = values[i] * scale + kept[i];
  }
  for (std::vector<KesFlt>& values : probabilities) {
    const KesFlt sum = std::accumulate(values.begin(), values.end(), 0.0);
    // The scaler is common to a pattern's states, so it cancels here where no invariable part was
    // added.
    for (KesFlt& value : values) value /= sum;
  }
  return probabilities;
}

}  // namespace

std::vector<std::string> GetReportNames(SiteReport report, const ModelInfo& info) {
  // The same test opens AddDivisionReport, so that headings and values are left out together.
  if (!IsAskedFor(report, info)) return {};
  if (report == SiteReport::kAncStates) return StateNames(info);
  const char* const name = report == SiteReport::kSiteRates ? "r"
                           : report == SiteReport::kPosSel  ? "pr+"
                                                            : "omega";
  std::vector<std::string> names;
  for (const Site& site : SitesOf(info)) {
    names.push_back(common::Format("%s(%s)", name, site.characters.c_str()));
  }
  return names;
}

void AddDivisionReport(SiteReport report, const ModelInfo& info, const ChainState& state,
                       const SitePatterns& patterns, DivisionLikelihoods& nodes,
                       std::vector<KesFlt>& values) {
  if (!IsAskedFor(report, info)) return;
  std::vector<ByPattern> reported;
  if (report == SiteReport::kAncStates) {
    const std::vector<const TreeNode*> constrained = ConstrainedNodes(info, state);
    // StateNames gives no headings in this case either, and the update of final values is spared.
    if (constrained.empty()) return;
    // Has to come before FinalValues is read for the nodes below.
    nodes.UpdateFinalValues(state);
    for (const TreeNode* locked : constrained) {
      const TreeNode& node = CommonNode(*locked, state.Tree(*info.brlensParam));
      reported.push_back(StateProbabilities(info, state, patterns, nodes.FinalValues(node, state)));
    }
  } else {
    reported.push_back(MeanValues(CategoryValues(report, info, state), info, state, patterns,
                                  nodes.BasalValues(state)));
  }
  // One entry of `reported` for each constrained node, or a single one for the other reports. A
  // pattern's values are already in the order of its states.
  for (const Site& site : SitesOf(info)) {
    for (const ByPattern& byPattern : reported) {
      const std::vector<KesFlt>& ofSite = byPattern[site.pattern];
      values.insert(values.end(), ofSite.begin(), ofSite.end());
    }
  }
}

}  // namespace kestrel
