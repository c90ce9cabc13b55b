/*
 * Checks the class probabilities and the likelihood they lead to on a tree of four taxa. Three
 * sequences are almost the same and the fourth is very different, so its edge should be fast and
 * the others slow. SetClasses must run first, as it prepares the model and the sides of the edges.
 */
#include "sorrel/toolbox/likelihood/branch_rates.hpp"

#include <numeric>

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class BranchRatesTest : public testing::Test {
 protected:
  void SetClasses(int classes) {
    model.n_br_rate_classes = classes;
    model.br_rate_values.resize(classes);
    model.br_rate_probs.resize(classes);
    model.br_rate_shape = 1.0;
    // The resized vectors hold zeros for new classes until this call fills in the rates and
    // probabilities.
    Set_Model_Parameters(model);
    Lk(*tree, kBothSides);
  }
  Analysis analysis = MakeAnalysis({{"a", "AAAAACCCCCGGGGGTTTTT", {}},
                                    {"b", "AAAAACCCCCGGGGGTTTTT", {}},
                                    {"c", "AAAAACCCCCGGGGGTTTTC", {}},
                                    {"d", "CATGACTACTGACGATCTTC", {}}},
                                   kJC69, 1);
  Subst_Model& model = *analysis.options->model;
  std::unique_ptr<Phylo_Tree> tree = TreeFor(analysis, "((a:0.3,b:0.3):0.1,c:0.1,d:0.3)");
};

TEST_F(BranchRatesTest, TellFastFromSlowEdges) {
  SetClasses(4);
  const double likelihood = tree->c_lnL;
  const std::vector<double> ofA = Post_Prob_Rates_At_Given_Edge(tree->nodes[0].b[0], *tree);
  const std::vector<double> ofD = Post_Prob_Rates_At_Given_Edge(tree->nodes[3].b[0], *tree);
  EXPECT_NEAR(std::accumulate(ofA.begin(), ofA.end(), 0.0), 1.0, 1e-12);
  // Class 0 is the slowest and class 3 the fastest.
  EXPECT_GT(ofA[0], 0.5);
  EXPECT_GT(ofD[3], 0.5);
  EXPECT_GT(Lk_With_MAP_Branch_Rates(*tree), likelihood);
  // The call above left its own value in c_lnL. A new calculation gives the old one only if the
  // lengths were restored.
  Lk(*tree);
  EXPECT_DOUBLE_EQ(tree->c_lnL, likelihood);
}

TEST_F(BranchRatesTest, ChangeNothingWithOneClass) {
  SetClasses(1);
  const double likelihood = tree->c_lnL;
  // A single class gets the whole probability, whatever the likelihood.
  EXPECT_EQ(Post_Prob_Rates_At_Given_Edge(&tree->edges[2], *tree), std::vector<double>{1.0});
  EXPECT_DOUBLE_EQ(Lk_With_MAP_Branch_Rates(*tree), likelihood);
}

}  // namespace
}  // namespace sorrel
