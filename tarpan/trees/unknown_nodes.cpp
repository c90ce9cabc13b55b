#include "tarpan/trees/unknown_nodes.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/branch_lengths.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

constexpr double kUnknown = -1.0;

// The mean length of a branch in the partitions that know both its ends.
double KnownLength(const treeInstance& tr, nodeptr p) {
  const PartitionSet whole = CoverageOf(tr, p).whole;
  return whole.any() ? getBranch(tr, std::span(p->z, tr.numBranches), {whole}) : kUnknown;
}

// The share of each branch in a way. Those that no partition knows are as long as the others.
std::vector<double> SharesOf(std::vector<double> lengths) {
  double sum = 0.0;
  int known = 0;
  for (const double length : lengths) {
    if (length == kUnknown) continue;
    sum += length;
    ++known;
  }
  const double mean = known > 0 ? sum / known : 1.0;
  std::ranges::replace(lengths, kUnknown, mean);
  for (double& length : lengths) length /= mean * static_cast<double>(lengths.size());
  return lengths;
}

// Shares out the length of a way among its branches.
void ShareLength(treeInstance& tr, int set, const std::vector<nodeptr>& way) {
  double whole = 0.0;
  std::vector<double> lengths;
  for (const nodeptr p : way) {
    whole -= std::log(p->z[set]);
    lengths.push_back(KnownLength(tr, p));
  }
  const std::vector<double> shares = SharesOf(lengths);
  if (whole * std::ranges::max(shares) > -std::log(zmin)) return;  // more than a branch can hold
  for (std::size_t i = 0; i < way.size(); ++i) {
    way[i]->z[set] = way[i]->back->z[set] = std::min(std::exp(-whole * shares[i]), zmax);
  }
}

void PlaceNodes(treeInstance& tr, int set, int tipWithData) {
  const std::vector<nodeptr> nodes = PostOrder(tr.nodep[tipWithData]->back);
  std::vector<nodeptr> next(2 * tr.mxtips);  // by number: the child that the way goes on to
  std::vector<bool> covered(2 * tr.mxtips);
  for (const nodeptr p : nodes) {
    if (isTip(p->number, tr.mxtips)) {
      covered[p->number] = tr.coveredPartitions[p->number][set];
      continue;
    }
    const nodeptr left = p->next->back, right = p->next->next->back;
    covered[p->number] = covered[left->number] || covered[right->number];
    if (covered[left->number] != covered[right->number])
      next[p->number] = covered[left->number] ? left : right;
  }
  std::vector<bool> isDone(2 * tr.mxtips);
  for (auto top = nodes.rbegin(); top != nodes.rend(); ++top) {
    if (!covered[(*top)->number] || isDone[(*top)->number]) continue;
    std::vector<nodeptr> way;
    for (nodeptr p = *top; p != nullptr; p = next[p->number]) {
      way.push_back(p);
      isDone[p->number] = true;
    }
    if (way.size() > 1) ShareLength(tr, set, way);
  }
}

}  // namespace

void PlaceUnknownNodes(treeInstance& tr) {
  if (!tr.multiBranch) return;
  for (int set = 0; set < tr.numBranches; ++set) {
    for (int tip = 1; tip <= tr.mxtips; ++tip) {
      if (tr.nodep[tip]->back == nullptr || !tr.coveredPartitions[tip][set]) continue;
      PlaceNodes(tr, set, tip);
      break;
    }
  }
}

}  // namespace tarpan
