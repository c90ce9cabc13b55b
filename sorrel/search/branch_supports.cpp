#include "sorrel/search/branch_supports.hpp"

#include <algorithm>
#include <array>
#include <vector>

#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/five_branches.hpp"

namespace sorrel {
namespace {

constexpr int kReplicates = 1000;

struct Chi2Point {
  double value;
  double probability;
};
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
  const auto above = std::ranges::upper_bound(kChi2Points, x, {}, &Chi2Point::value);
  const auto below = above - 1;
  return (below->probability * (above->value - x) + above->probability * (x - below->value)) /
         (above->value - below->value);
}

// The largest of three sums minus the second largest.
double Lead(std::array<double, 3> sums) {
  std::ranges::sort(sums);
  return sums[2] - sums[1];
}

double SupportOf(Support_Test_Kind kind, double statistic, const Phylo_Tree& tree) {
  switch (kind) {
    case kAlrtStatistic:
      return statistic;
    case kChi2Support:
      return Statistics_To_Probabilities(statistic);
    case kMinSupport:
      return std::min(Statistics_To_SH(tree), Statistics_To_Probabilities(statistic));
    default:
      return Statistics_To_SH(tree);
  }
}

void Compute_Likelihood_Ratio_Test(Phylo_Edge& e, const Phylo_Tree& tree) {
  const Support_Test_Kind kind = tree.options->alrt_kind;
  const Nni_Record& record = e.nni;
  e.alrt_support = 0.0;
  e.alrt_statistic = -1.0;
  if (record.lk0 > std::max(record.lk1, record.lk2)) {
    e.alrt_statistic = 2.0 * (record.lk0 - std::max(record.lk1, record.lk2));
    e.alrt_support = SupportOf(kind, e.alrt_statistic, tree);
  } else if (record.lk1 != record.lk2 && kind != kAlrtStatistic) {
    e.alrt_statistic = 0.0;  // a rearrangement is better
  }
}

}  // namespace

double Statistics_To_Probabilities(double x) {
  const double above = 1.0 - InterpolateChi2(x);
  // Half of the distribution is a point at 0.
  const double support = InterpolateChi2(x) + above / 2.0;
  return support * support * support;
}

double Statistics_To_SH(const Phylo_Tree& tree) {
  const std::vector<int>& sites = tree.data->site_to_pattern;
  const int count = static_cast<int>(sites.size());
  std::array<double, 3> totals{};
  // The three values of a site lie side by side, since a replicate draws sites from everywhere.
  std::vector<std::array<double, 3>> values;
  for (const int pattern : sites) {
    std::array<double, 3>& value = values.emplace_back();
    for (int k = 0; k < 3; ++k) totals[k] += value[k] = tree.nni_site_lk[k][pattern];
  }
  const double observed = Lead(totals);
  std::vector<int> drawn(count);
  int supporting = 0;
  for (int replicate = 0; replicate < kReplicates; ++replicate) {
    std::array<double, 3> sums{};
    DrawIndices(count, drawn);
    for (const int site : drawn) {
      const std::array<double, 3>& value = values[site];
      for (int k = 0; k < 3; ++k) sums[k] += value[k];
    }
    for (int k = 0; k < 3; ++k) sums[k] -= totals[k];
    supporting += observed > Lead(sums) + 0.1;
  }
  return static_cast<double>(supporting) / kReplicates;
}

void aLRT(Phylo_Tree& tree) {
  tree.print_alrt_val = true;
  Lk(tree, kBothSides);
  for (Phylo_Edge& edge : tree.edges) {
    if (edge.rght->is_tip) continue;
    NNI_Neigh_BL(&edge, tree, true);
    Compute_Likelihood_Ratio_Test(edge, tree);
  }
  tree.topo_locked = true;
}

}  // namespace sorrel
