#pragma once

#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The best values of the branch between the neighbours p and q, one for each set of branch lengths,
// after at most `maxiter` Newton steps from z0. The tree keeps its values. With `mask`, sets that
// have converged (`partitionConverged`) are left out and return their z0.
std::vector<double> makenewzGeneric(treeInstance& tr, nodeptr p, nodeptr q,
                                    std::span<const double> z0, int maxiter, bool mask);

// The same for two tips alone, joined by one branch.
std::vector<double> makenewzGenericDistance(treeInstance& tr, int maxiter,
                                            std::span<const double> z0, int taxon1, int taxon2);

}  // namespace tarpan
