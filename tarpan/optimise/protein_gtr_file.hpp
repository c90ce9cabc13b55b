#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the matrix and the frequencies of each protein partition whose rates are estimated, in the
// form that a user's protein model file has. `improvement` is that of the last round of the fit.
void printAAmatrix(const treeInstance& tr, double improvement);

// For the start of a run: the files are named after the partitions. Ends the run when two
// partitions would write different matrices to one file.
void CheckProteinGtrNames(const treeInstance& tr);

}  // namespace tarpan
