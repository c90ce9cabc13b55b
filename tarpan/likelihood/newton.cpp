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

// Computes the derivatives of the sets that `executeModel` leaves, and sums them over the threads.
std::vector<BranchDerivatives> ComputeDerivatives(treeInstance& tr, bool isFirst) {
  masterBarrier(tr, [&](SiteShare& share) {
    if (isFirst) makenewzIterative(tr, share);
    execCore(tr, share);
  });
  std::vector<BranchDerivatives> sums(static_cast<std::size_t>(tr.numBranches));
  for (const SiteShare& share : tr.shares) {
    for (int set = 0; set < tr.numBranches; ++set) {
      sums[set].first += share.firstDerivatives[set];
      sums[set].second += share.secondDerivatives[set];
    }
  }
  return sums;
}

// Optimises the branch that begins the lists of `tr.td`, all sets of branch lengths in lock step.
// Sets whose partition `executeModel` leaves out keep their value.
std::vector<double> topLevelMakenewz(treeInstance& tr, std::span<const double> z0, int maxiter) {
  std::vector<BranchSearch> searches;
  for (int set = 0; set < tr.numBranches; ++set) searches.emplace_back(z0[set], maxiter);
  const std::vector<std::uint8_t> wanted = tr.executeModel;
  const auto isActive = [&](int set) {
    return !searches[set].IsDone() && (!tr.multiBranch || wanted[set]);
  };

  for (bool isFirst = true;; isFirst = false) {
    bool any = false;
    for (int set = 0; set < tr.numBranches; ++set) {
      any = any || isActive(set);
      tr.coreBranchValues[set] = std::log(searches[set].Value());
      if (tr.multiBranch) tr.executeModel[set] = isActive(set);
    }
    if (!any) break;
    const std::vector<BranchDerivatives> sums = ComputeDerivatives(tr, isFirst);
    for (int set = 0; set < tr.numBranches; ++set) {
      if (isActive(set)) searches[set].Take(sums[set].first, sums[set].second);
    }
  }
  std::fill(tr.executeModel.begin(), tr.executeModel.end(), 1);

  std::vector<double> result(z0.begin(), z0.end());
  for (int set = 0; set < tr.numBranches; ++set) {
    if (searches[set].IsDone()) result[set] = searches[set].Value();
  }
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
  tr.td[0].entries[0] = {TIP_TIP, taxon1, taxon2, 0};
  tr.td[0].count = 1;
  return topLevelMakenewz(tr, z0, maxiter);
}

}  // namespace tarpan
