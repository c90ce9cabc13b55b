/*
 * Finds the best length of one branch by Newton steps, with a separate search for each set of
 * branch lengths. Callers first describe the branch in `tr.td`; the loop then alternates between
 * publishing trial values, letting the threads compute derivatives, and feeding the sums to the
 * searches. `executeModel` says which partitions take part, and is back to all ones at the end.
 */
#include "tarpan/likelihood/newton.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "tarpan/kernels/frame.hpp"
#include "tarpan/likelihood/branch_search.hpp"
#include "tarpan/likelihood/derivatives.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// The search for one set of branch lengths.
struct SetSearch {
  int set;
  BranchSearch search;
};

// Computes the derivatives of the sets that `executeModel` leaves, sums them over the threads, and
// hands them to the searches.
void TakeDerivatives(treeInstance& tr, std::vector<SetSearch>& searches, bool isFirst) {
  masterBarrier(tr, [&](SiteShare& share) {
    // Needed once per branch: later steps change only `coreBranchValues` and go straight to
    // execCore.
    if (isFirst) makenewzIterative(tr, share);
    execCore(tr, share);
  });
  for (auto& [set, search] : searches) {
    BranchDerivatives sum;
    for (const SiteShare& share : tr.shares) {
      sum.first += share.firstDerivatives[set];
      sum.second += share.secondDerivatives[set];
    }
    search.Take(sum.first, sum.second);
  }
}

// Optimises the branch that begins the lists of `tr.td`, all sets of branch lengths in lock step.
// Sets whose partition `executeModel` leaves out keep their value.
std::vector<double> topLevelMakenewz(treeInstance& tr, std::span<const double> z0, int maxiter) {
  std::vector<double> result(z0.begin(), z0.end());
  std::vector<SetSearch> searches;
  for (int set = 0; set < tr.numBranches; ++set) {
    // With own lengths, set and partition have the same number: {1, 0, 1} starts searches for 0
    // and 2, and set 1 returns its z0.
    if (!tr.multiBranch || tr.executeModel[set]) searches.push_back({set, {z0[set], maxiter}});
  }

  for (bool isFirst = true;; isFirst = false) {
    // The predicate also saves the value, as the search is gone afterwards.
    std::erase_if(searches, [&](const SetSearch& one) {
      if (one.search.IsDone()) result[one.set] = one.search.Value();
      return one.search.IsDone();
    });
    if (searches.empty()) break;
    // Finished partitions drop out, so the remaining steps cost only what the open searches need.
    if (tr.multiBranch) std::fill(tr.executeModel.begin(), tr.executeModel.end(), 0);
    for (const auto& [set, search] : searches) {
      tr.coreBranchValues[set] = std::log(search.Value());
      if (tr.multiBranch) tr.executeModel[set] = 1;
    }
    TakeDerivatives(tr, searches, isFirst);
  }
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 1);
  return result;
}

}  // namespace

std::vector<double> makenewzGeneric(treeInstance& tr, nodeptr p, nodeptr q,
                                    std::span<const double> z0, int maxiter, bool mask) {
  if (mask && tr.multiBranch) {
    for (int set = 0; set < tr.numBranches; ++set) {
      tr.executeModel[set] = !tr.partitionConverged[set];
    }
  }
  if (!tr.multiGene) {
    ListBranch(p, q, tr);
  } else {
    // In gene trees p and q are neighbours for one gene only, so exactly one partition may be
    // active.
    assert(mask && std::count(tr.executeModel.begin(), tr.executeModel.end(), 1) == 1);
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      if (tr.executeModel[model]) ListBranchMulti(p, q, tr, model);
    }
  }
  return topLevelMakenewz(tr, z0, maxiter);
}

std::vector<double> makenewzGenericDistance(treeInstance& tr, int maxiter,
                                            std::span<const double> z0, int taxon1, int taxon2) {
  assert(taxon1 != taxon2 && isTip(taxon1, tr.mxtips) && isTip(taxon2, tr.mxtips));
  // Tips need no update, so the list holds just the branch itself.
  tr.td[0].entries[0] = {TIP_TIP, taxon1, taxon2, 0};
  tr.td[0].count = 1;
  return topLevelMakenewz(tr, z0, maxiter);
}

}  // namespace tarpan
