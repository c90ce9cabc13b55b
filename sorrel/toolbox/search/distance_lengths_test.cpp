/*
 * Checks the estimated lengths on three taxa, where they can match the distances exactly.
 */
#include "sorrel/toolbox/search/distance_lengths.hpp"

#include <gtest/gtest.h>

#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {
namespace {

TEST(AddBioNJBranchLengthsTest, FitsTheDistancesOfThreeTaxa) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 3, .sites = 300}));
  const auto tree = Read_Tree("(taxon2,taxon0,taxon1)");
  testing::internal::CaptureStdout();
  Add_BioNJ_Branch_Lengths(*tree, *analysis.data, *analysis.options->model);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n. Computing branch length estimates...\n");
  // The distances are computed again after the call, so that they follow the new order of the
  // sequences.
  const auto matrix = ML_Dist(*analysis.data, *analysis.options->model);
  EXPECT_EQ(matrix->names[0], "taxon2");
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < i; ++j) {
      // Three lengths meet three pairwise sums, so nothing is left over and the tolerance can be
      // tight.
      EXPECT_NEAR(tree->nodes[i].b[0]->len + tree->nodes[j].b[0]->len, matrix->dist[i][j], 1e-9);
    }
  }
}

}  // namespace
}  // namespace sorrel
