/*
 * Checks the searches against a reference optimum or against nearby values. The bracketing and the
 * golden section must find the kappa that Optimize_Single_Param_Generic finds. The clock and
 * branch-rate searches run on a four-taxon tree and must leave their parameter at a value that
 * others do not beat.
 */
#include "sorrel/toolbox/search/parameter_searches.hpp"

#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/likelihood/branch_rates.hpp"

namespace sorrel {
namespace {

TEST(ParameterSearchesTest, AgreeOnTheBestValue) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 6, .sites = 300}));
  const auto tree = RandomTreeFor(analysis);
  double& kappa = analysis.options->model->kappa;
  Lk(*tree);
  Optimize_Single_Param_Generic(*tree, kappa, 0.1, 100.0, 1e-6);
  const double best = kappa;
  const double likelihood = tree->c_lnL;

  const Bracket bracket = Generic_Brak(kappa, 30.0, 20.0, 0.1, 100.0, *tree);
  EXPECT_LE(bracket.fb, std::min(bracket.fa, bracket.fc));
  // The bracket may run downwards, as its starting points do here, so a can be the larger end.
  EXPECT_LT(std::min(bracket.a, bracket.c), best);
  EXPECT_GT(std::max(bracket.a, bracket.c), best);

  double found = 0.0;
  const double loss =
      RRparam_GTR_Golden(bracket.a, bracket.b, bracket.c, 1e-6, found, *tree, kappa, 1000);
  EXPECT_NEAR(found, best, 1e-2);
  // RRparam_GTR_Golden returns the negative log-likelihood, hence the sign.
  EXPECT_NEAR(-loss, likelihood, 1e-4);
}

// Four taxa give tips 0 to 3, the internal nodes 4 and 5, and five edges.
class ClockSearchTest : public testing::Test {
 protected:
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 4, .sites = 200}), kJC69, 1);
  std::unique_ptr<Phylo_Tree> tree =
      TreeFor(analysis, "((taxon0:0.1,taxon1:0.1):0.2,taxon2:0.1,taxon3:0.1)");
};

TEST_F(ClockSearchTest, FindsTheAgeOfANode) {
  tree->clock = std::make_unique<Clock_Record>();
  tree->clock->edge_rate.assign(5, 1.0);
  // The tips have age 0, node 4 has age 1.0 and node 5 starts at 0.9, below its ancestor.
  tree->clock->node_age = {0, 0, 0, 0, 1.0, 0.9, 0};
  Lk(*tree, kBothSides);
  double& age = tree->clock->node_age[5];
  Phylo_Node* const anc = &tree->nodes[4];
  const double likelihood =
      Node_Time_Brent(1e-6, 0.9, 1.0, 1e-7, anc, &tree->nodes[5], *tree, 1000);
  const double best = age;
  // With all rates at 1 a length is a difference of ages: the tip edge is as long as the age of
  // node 5, and the inner edge is what remains up to 1.0.
  EXPECT_NEAR(tree->nodes[0].b[0]->len, best, 1e-12);
  EXPECT_NEAR(tree->edges[0].len, 1.0 - best, 1e-12);
  for (const double other : {0.9 * best, std::min(1.1 * best, 1.0)}) {
    // A limit of one iteration skips the trials, so this only evaluates the likelihood at `other`.
    // The cap at 1.0 keeps the node from being older than its ancestor.
    EXPECT_LE(Node_Time_Brent(0.0, other, 1.0, 1.0, anc, &tree->nodes[5], *tree, 1), likelihood);
  }
}

TEST_F(ClockSearchTest, FindsTheSpreadOfBranchRates) {
  Subst_Model& model = *analysis.options->model;
  model.n_br_rate_classes = 3;
  // The vectors must hold one entry for each of the three classes.
  model.br_rate_values.resize(3);
  model.br_rate_probs.resize(3);
  testing::internal::CaptureStdout();
  const double likelihood = Branch_Rate_Shape_Brent(0.05, 1.0, 50.0, 1e-4, *tree, 100);
  const std::string output = testing::internal::GetCapturedStdout();
  EXPECT_EQ(output.find("init_lnL = "), 0U);
  EXPECT_NE(output.find("\n. iter=1/10000 param val="), std::string::npos);
  // The search ends on its best shape, so evaluating again without a change gives the same
  // likelihood.
  EXPECT_NEAR(Lk_With_MAP_Branch_Rates(*tree), likelihood, 1e-9);
  model.br_rate_shape = 1.0;
  EXPECT_LE(Lk_With_MAP_Branch_Rates(*tree), likelihood);
}

}  // namespace
}  // namespace sorrel
