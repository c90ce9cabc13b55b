#include "tarpan/trees/branch_lengths.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

double Length(double z, double scale) {
  assert(scale != -1.0);
  return -std::log(std::max(z, zmin)) * scale;
}

}  // namespace

double getBranch(const treeInstance& tr, std::span<const double> z) {
  if (!tr.multiBranch) return Length(z[0], tr.fracchange);
  double length = 0.0;
  for (int i = 0; i < tr.numBranches; ++i) {
    length += tr.partitionContributions[i] * Length(z[i], tr.fracchanges[i]);
  }
  return length;
}

double getBranchLength(const treeInstance& tr, int perGene, nodeptr p) {
  assert(perGene != NO_BRANCHES);
  if (!tr.multiBranch || perGene == ALL_BRANCH_SETS) {
    return getBranch(tr, std::span(p->z, tr.numBranches));
  }
  return Length(p->z[perGene], tr.fracchanges[perGene]);
}

double treeLength(const treeInstance& tr, int set) {
  double length = 0.0;
  for (const nodeptr p : PostOrder(tr.start->back)) length += getBranchLength(tr, set, p);
  return length;
}

}  // namespace tarpan
