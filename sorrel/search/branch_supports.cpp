/*
 * Rates each internal edge by how far its arrangement beats the two alternatives around it. aLRT
 * visits the edges, takes a first support from the likelihood ratio and, if the chosen kind needs
 * sites, keeps the gains per pattern. Only after the last edge are those gains resampled, so that
 * one set of samples serves them all. The kind picks its functions from kSupportTests, and the
 * smaller of the two supports stays on the edge.
 */
#include "sorrel/search/branch_supports.hpp"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "common/aligned_vector.hpp"
#include "common/simd/pack.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/five_branches.hpp"

namespace sorrel {
namespace {

// Must be a multiple of kTogether: 1000 is 125 batches of 8. Otherwise the last batch would count
// replicates that the division leaves out.
constexpr int kReplicates = 1000;

struct Chi2Point {
  double value;
  double probability;
};
// The values must ascend, because they are searched by bisection.
constexpr std::array<Chi2Point, 21> kChi2Points{
    {{3.93e-7, 0.0005}, {1.57e-6, 0.001}, {3.93e-5, 0.005}, {1.57e-4, 0.01}, {9.82e-4, 0.025},
     {0.00393, 0.05},   {0.0158, 0.1},    {0.0642, 0.2},    {0.148, 0.3},    {0.275, 0.4},
     {0.455, 0.5},      {0.708, 0.6},     {1.074, 0.7},     {1.642, 0.8},    {2.706, 0.9},
     {3.841, 0.95},     {5.024, 0.975},   {6.635, 0.99},    {7.879, 0.995},  {10.828, 0.999},
     {12.116, 0.9995}}};

// The distribution function of chi-square with one degree of freedom, between known points.
double InterpolateChi2(double x) {
  if (x < kChi2Points.front().value) return 0.0001;
  if (x >= kChi2Points.back().value) return 0.9999;
  // The two checks before ensure that a point exists on either side. For 3.0 the neighbours are
  // 2.706 and 3.841, which gives about 0.913.
  const auto above = std::ranges::upper_bound(kChi2Points, x, {}, &Chi2Point::value);
  const auto below = above - 1;
  return (below->probability * (above->value - x) + above->probability * (x - below->value)) /
         (above->value - below->value);
}

// The largest of three sums minus the second largest.
double Lead(std::array<double, 3> sums) {
  // Sorts its own copy. Sums of 0, -4 and -9 give a lead of 4.
  std::ranges::sort(sums);
  return sums[2] - sums[1];
}

double Itself(double statistic) { return statistic; }

// What is known without the sites.
void Compute_Likelihood_Ratio_Test(Phylo_Edge& e, Support_Test_Kind kind) {
  // Reads the three likelihoods that NNI_Neigh_BL has left on the edge. With -1000 for the present
  // arrangement and -1003 and -1005 for the others, the statistic is 6. A tie with the better
  // alternative counts as no support.
  const Nni_Record& record = e.nni;
  e.alrt_support = 0.0;
  e.alrt_statistic = -1.0;
  if (record.lk0 > std::max(record.lk1, record.lk2)) {
    e.alrt_statistic = 2.0 * (record.lk0 - std::max(record.lk1, record.lk2));
    const auto ofStatistic = kSupportTests[kind].ofStatistic;
    // Without a function for the statistic, 1.0 lets the later minimum take the support from the
    // sites unchanged.
    e.alrt_support = ofStatistic == nullptr ? 1.0 : ofStatistic(e.alrt_statistic);
  } else if (record.lk1 != record.lk2 && kind != kAlrtStatistic) {
    e.alrt_statistic = 0.0;  // a rearrangement is better
  }
}

// Fills two packs of four in AddGains, which has to change along with it.
constexpr int kTogether = 8;  // replicates

// How often each pattern occurs among as many sites as there are, drawn with replacement. The
// counts of the replicates lie side by side.
void DrawPatterns(const std::vector<int>& sites, common::AlignedVector<double>& counts) {
  std::vector<int> drawn(sites.size());
  std::vector<int> times(counts.size() / kTogether);
  for (int replicate = 0; replicate < kTogether; ++replicate) {
    std::ranges::fill(times, 0);
    DrawIndices(static_cast<int>(sites.size()), drawn);
    // Sites are drawn, not patterns, so a pattern's chance grows with the number of its sites.
    for (const int site : drawn) ++times[sites[site]];
    for (std::size_t pattern = 0; pattern < times.size(); ++pattern) {
      counts[pattern * kTogether + replicate] = times[pattern];
    }
  }
}

using GainSums = std::array<std::array<double, kTogether>, 2>;

// Adds what some patterns gain in each replicate.
SIMD_CLONES void AddGains(std::span<const std::array<double, 2>> gains, const double* counts,
                          GainSums& sums) {
  using Four = common::simd::Pack<double, 4>;
  // The index holds two choices: i / 2 is the alternative and i % 2 the half of the replicates.
  // Pack 3 thus has replicates 4 to 7 of the second alternative.
  std::array<Four, 4> packs;
  // Starts from the sums so far, since each block of patterns adds to the same ones.
  for (int i = 0; i < 4; ++i) packs[i] = Four::Load(&sums[i / 2][i % 2 * 4]);
  for (const std::array<double, 2>& gain : gains) {
    const std::array<Four, 2> times{Four::Load(counts), Four::Load(counts + 4)};
    for (int i = 0; i < 4; ++i) packs[i] += Four(gain[i / 2]) * times[i % 2];
    counts += kTogether;
  }
  for (int i = 0; i < 4; ++i) packs[i].Store(&sums[i / 2][i % 2 * 4]);
}

// The sums for all edges. A few patterns at a time stay in the nearest memory for all of them.
std::vector<GainSums> SumGains(const std::vector<PatternGains>& edges,
                               const common::AlignedVector<double>& counts) {
  // The counts of one block take 128 * 8 * 8 bytes, or 8 KB, and the gains of one edge 2 KB.
  constexpr std::size_t kBlock = 128;
  std::vector<GainSums> sums(edges.size());
  const std::size_t patterns = counts.size() / kTogether;
  for (std::size_t first = 0; first < patterns; first += kBlock) {
    // The last block can be shorter: 300 patterns make blocks of 128, 128 and 44.
    const std::size_t size = std::min(kBlock, patterns - first);
    for (std::size_t edge = 0; edge < edges.size(); ++edge) {
      AddGains(std::span(edges[edge]).subspan(first, size), &counts[first * kTogether], sums[edge]);
    }
  }
  return sums;
}

PatternGains GainsOfAlternatives(const Phylo_Tree& tree) {
  // The tree holds these values for one edge at a time, so they must be taken before the next edge
  // is tried.
  const auto& [present, first, second] = tree.nni_site_lk;
  PatternGains gains(present.size());
  for (std::size_t pattern = 0; pattern < gains.size(); ++pattern) {
    gains[pattern] = {first[pattern] - present[pattern], second[pattern] - present[pattern]};
  }
  return gains;
}

}  // namespace

double Statistics_To_Probabilities(double x) {
  // For 0.455 the interpolation gives 0.5, half of the rest adds 0.25, and 0.75 cubed is about
  // 0.422.
  const double above = 1.0 - InterpolateChi2(x);
  // Half of the distribution is a point at 0.
  const double support = InterpolateChi2(x) + above / 2.0;
  return support * support * support;
}

std::vector<double> Statistics_To_SH(const std::vector<PatternGains>& edges,
                                     const Compressed_Align& data) {
  std::vector<std::array<double, 2>> totals(edges.size());
  for (std::size_t edge = 0; edge < edges.size(); ++edge) {
    for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
      // A pattern counts once for each of its sites here, just as it does on average in a sample.
      for (int k = 0; k < 2; ++k) totals[edge][k] += data.wght[pattern] * edges[edge][pattern][k];
    }
  }
  common::AlignedVector<double> counts(static_cast<std::size_t>(data.n_patterns) * kTogether);
  std::vector<int> supporting(edges.size());
  for (int replicate = 0; replicate < kReplicates; replicate += kTogether) {
    DrawPatterns(data.site_to_pattern, counts);
    const std::vector<GainSums> sums = SumGains(edges, counts);
    for (std::size_t edge = 0; edge < edges.size(); ++edge) {
      const auto& [first, second] = totals[edge];
      const double observed = Lead({0.0, first, second});
      for (int i = 0; i < kTogether; ++i) {
        // Subtracting the totals centres the samples, as if no arrangement were better. With
        // totals of -4 and -9, a sample of -6 and -8 becomes -2 and 1, a lead of 1 against the
        // observed 4.
        const double lead = Lead({0.0, sums[edge][0][i] - first, sums[edge][1][i] - second});
        // The margin keeps near ties from counting as support; with no signal at all the support
        // is 0.
        supporting[edge] += observed > lead + 0.1;
      }
    }
  }
  std::vector<double> supports;
  for (const int count : supporting) supports.push_back(static_cast<double>(count) / kReplicates);
  return supports;
}

// The order must follow Support_Test_Kind, which serves as the index. A missing or extra entry
// doesn't compile, but a swapped one does.
constexpr std::array<SupportTest, kSupportTestCount> kSupportTests = std::to_array<SupportTest>(
    {{.ofStatistic = nullptr,
      .ofSites = nullptr,
      .inMenu = "no",
      .inReport = "no",
      .inStatistics = "",
      .inHelp = "neither approximate likelihood ratio test nor bootstrap values are computed"},
     {.ofStatistic = Itself,
      .ofSites = nullptr,
      .inMenu = "yes / aLRT statistics",
      .inReport = "yes (aLRT statistics)",
      .inStatistics = ". aLRT statistics to test branches",
      .inHelp = "approximate likelihood ratio test returning aLRT statistics"},
     {.ofStatistic = Statistics_To_Probabilities,
      .ofSites = nullptr,
      .inMenu = "yes / Chi2-based supports",
      .inReport = "yes (Chi2-based parametric branch supports)",
      .inStatistics = ". aLRT branch supports (cubic approximation, mixture of Chi2s distribution)",
      .inHelp =
          "approximate likelihood ratio test returning Chi2-based parametric branch supports"},
     {.ofStatistic = Statistics_To_Probabilities,
      .ofSites = Statistics_To_SH,
      .inMenu = "yes / min of SH-like & Chi2-based supports",
      .inReport = "yes (Minimum of SH-like and Chi2-based branch supports)",
      .inStatistics = "",
      .inHelp = nullptr},
     {.ofStatistic = nullptr,
      .ofSites = Statistics_To_SH,
      .inMenu = "yes / SH-like supports",
      .inReport = "yes (SH-like branch supports)",
      .inStatistics = "",
      .inHelp = "SH-like branch supports alone"}});

void aLRT(Phylo_Tree& tree) {
  const Support_Test_Kind kind = tree.options->alrt_kind;
  const auto ofSites = kSupportTests[kind].ofSites;
  tree.print_alrt_val = true;
  Lk(tree, kBothSides);
  std::vector<Phylo_Edge*> tested;
  std::vector<PatternGains> gains;
  for (Phylo_Edge& edge : tree.edges) {
    // Only the right end is looked at, so an edge to a tip must have the tip there.
    if (edge.rght->is_tip) continue;
    // Has to come before the next steps, which read the likelihoods it leaves on the edge and in
    // the tree.
    NNI_Neigh_BL(&edge, tree, true);
    Compute_Likelihood_Ratio_Test(edge, kind);
    // A support of 0 can't rise through the minimum below, so sampling it would be wasted work.
    if (edge.alrt_support == 0.0 || ofSites == nullptr) continue;
    tested.push_back(&edge);
    gains.push_back(GainsOfAlternatives(tree));
  }
  // Set before the early return, so that the topology is locked for every kind.
  tree.topo_locked = true;
  if (ofSites == nullptr) return;
  const std::vector<double> supports = ofSites(gains, *tree.data);
  for (std::size_t i = 0; i < tested.size(); ++i) {
    tested[i]->alrt_support = std::min(tested[i]->alrt_support, supports[i]);
  }
}

}  // namespace sorrel
