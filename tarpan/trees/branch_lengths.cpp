/*
 * Turns the stored z values of branches into lengths, for one partition or as a weighted mean over
 * several. For the mean, CoverageOf finds the partitions that have data around a branch, and
 * getBranch uses the first set of choices that isn't empty. treeLength adds up the results over
 * the tree.
 */
#include "tarpan/trees/branch_lengths.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

double Length(double z, double scale) {
  assert(scale != -1.0);
  // A z of 1 is length 0, and smaller values are longer. The lower bound keeps the logarithm
  // finite.
  return -std::log(std::max(z, zmin)) * scale;
}

// The partitions in which a taxon behind p has data.
PartitionSet CoveredBehind(const treeInstance& tr, nodeptr p) {
  PartitionSet covered;
  VisitBehind(p, [&](nodeptr node) {
    if (isTip(node->number, tr.mxtips)) covered |= tr.coveredPartitions[node->number];
    return static_cast<int>(covered.count()) == tr.numBranches;
  });
  return covered;
}

// The partitions in whose own trees p is a node as well.
PartitionSet CoveredAround(const treeInstance& tr, nodeptr p) {
  if (isTip(p->number, tr.mxtips)) return tr.coveredPartitions[p->number];
  // A partition needs data behind both other branches of p; with data behind one alone, p would
  // only be a point along a branch of its tree.
  return CoveredBehind(tr, p->next->back) & CoveredBehind(tr, p->next->next->back);
}

}  // namespace

BranchCoverage CoverageOf(const treeInstance& tr, nodeptr p) {
  if (tr.coveredPartitions.empty()) return {};
  const PartitionSet here = CoveredBehind(tr, p), there = CoveredBehind(tr, p->back);
  return {.whole = CoveredAround(tr, p) & CoveredAround(tr, p->back),
          .both = here & there,
          .either = here | there};
}

double getBranch(const treeInstance& tr, std::span<const double> z,
                 std::initializer_list<PartitionSet> choices) {
  // With a single set of branch lengths the choices don't matter.
  if (!tr.multiBranch) return Length(z[0], tr.fracchange);
  const auto* const chosen = std::ranges::find_if(choices, &PartitionSet::any);
  // When every choice is empty, all partitions count.
  const PartitionSet partitions = chosen != choices.end() ? *chosen : PartitionSet().set();
  double share = 0.0, length = 0.0;
  for (int i = 0; i < tr.numBranches; ++i) {
    if (!partitions[i]) continue;
    share += tr.partitionContributions[i];
    length += tr.partitionContributions[i] * Length(z[i], tr.fracchanges[i]);
  }
  // Dividing by the share used makes a mean of the chosen partitions alone: contributions 0.3 and
  // 0.1 with lengths 0.2 and 0.6 give 0.12 / 0.4 = 0.3.
  return length / share;
}

double getBranchLength(const treeInstance& tr, int perGene, nodeptr p) {
  assert(perGene != NO_BRANCHES);
  if (!tr.multiBranch || perGene == ALL_BRANCH_SETS) {
    const BranchCoverage coverage = CoverageOf(tr, p);
    return getBranch(tr, std::span(p->z, tr.numBranches), {coverage.whole, coverage.both});
  }
  // A single partition's length is taken as it is, whether or not it has data there.
  return Length(p->z[perGene], tr.fracchanges[perGene]);
}

double treeLength(const treeInstance& tr, int set) {
  double length = 0.0;
  for (const nodeptr p : PostOrder(tr.start->back)) length += getBranchLength(tr, set, p);
  return length;
}

}  // namespace tarpan
