#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// How well the data determine the lengths of a tree: matrices with a row and a column for each
// edge, by number.

// The inverse of the second derivatives of the log-likelihood, which at its maximum is the negative
// of the covariances. Empty, after a message, when there is none. The tree stays as it is.
std::vector<double> Hessian(Phylo_Tree& tree);

// The covariances of the best lengths over 1000 samples of the sites. Every variance is at least
// 1 / sites^2. The tree keeps the lengths of the last sample and prints no progress any more.
std::vector<double> Covariance_Matrix(Phylo_Tree& tree);

}  // namespace sorrel
