#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Both are the part of one thread, for the branch that begins the lists of `tr.td`.

// Brings the vectors up to date and prepares the derivatives at this branch.
void makenewzIterative(const treeInstance& tr, SiteShare& share);

// Leaves the derivatives of the log likelihood by the logarithm of the branch value, at
// `coreBranchValues`, in the share.
void execCore(const treeInstance& tr, SiteShare& share);

}  // namespace tarpan
