#pragma once

#include "common/testing/matrix_exponential.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Models and likelihoods as a textbook writes them: slow, with sizes at run time, and without any
// of the program's own numerics.

using common::Matrix;
using common::TextbookExponential;

// The rate matrix with a mean rate of 1 for the parameters that the model holds.
Matrix TextbookRates(const Subst_Model& model);

// The log-likelihood of the tree with its lengths, rate classes and invariable sites.
double TextbookLikelihood(const Phylo_Tree& tree);

}  // namespace sorrel
