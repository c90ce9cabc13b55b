/*
 * Checks the simulation against what the model predicts, the labels of the covarion extension, and
 * the random rates of lineages. The fixture offers a four-tip tree with unequal edges and a GTR
 * model with two rate classes. The comparisons of random shares have tolerances of several
 * standard errors.
 */
#include "sorrel/toolbox/likelihood/sequence_simulation.hpp"

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/models/model_switches.hpp"

namespace sorrel {
namespace {

class EvolveTest : public testing::Test {
 protected:
  // A fixed seed keeps the tests with tolerances repeatable.
  void SetUp() override { SeedRandom(8); }
  Analysis analysis = MakeAnalysis(
      {{"a", "ACGT", {}}, {"b", "ACGT", {}}, {"c", "ACGT", {}}, {"d", "ACGT", {}}}, kGTR, 2);
  // `model` and `tree` are built from `analysis`, so they must be declared after it.
  Subst_Model& model = *analysis.options->model;
  std::unique_ptr<Phylo_Tree> tree = TreeFor(analysis, "((a:0.2,b:0):0.3,c:0.1,d:9)");
};

// The characters of a pair of tips follow the frequencies and the transitions over their distance.
TEST_F(EvolveTest, FollowsTheModel) {
  constexpr int kSites = 40000;
  model.gtr_rates_unscaled = {1.5, 4.0, 0.7, 1.1, 5.0, 0.9};
  model.freqs = {0.1, 0.2, 0.3, 0.4};
  const auto data = Make_Cseq(1, kSites, {"a", "b", "c", "d"});
  Evolve(*data, model, *tree);
  ASSERT_EQ(data->n_patterns, kSites);
  EXPECT_EQ(data->site_to_pattern.back(), kSites - 1);
  for (int state = 0; state < 4; ++state) {
    EXPECT_NEAR(data->base_freqs[state], model.freqs[state], 0.01);
  }

  std::vector<double> expected(16);
  std::vector<double> matrix(16);
  for (int c = 0; c < 2; ++c) {
    // From a to c the path is 0.2 + 0.3 + 0.1 = 0.6. The two classes are equally likely, hence the
    // division by 2 below.
    PMat(0.6 * model.gamma_rates[c], model, matrix);
    for (int i = 0; i < 16; ++i) expected[i] += model.freqs[i / 4] * matrix[i] / 2;
  }
  const std::string letters = "ACGT";
  std::vector<double> shares(16);
  int invariant = 0;
  for (int site = 0; site < kSites; ++site) {
    const char a = data->seqs[0].state[site];
    const char c = data->seqs[2].state[site];
    // The pair G, T goes to cell 2 * 4 + 3 = 11.
    shares[letters.find(a) * 4 + letters.find(c)] += 1.0 / kSites;
    const bool same = a == c && a == data->seqs[1].state[site] && a == data->seqs[3].state[site];
    EXPECT_EQ(data->invar[site], same ? 1 << letters.find(a) : 0);
    invariant += same;
  }
  // With 40000 sites the standard error of a share is at most 0.0025, a quarter of the tolerance.
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(shares[i], expected[i], 0.01) << i;
  EXPECT_NEAR(data->obs_pinvar, static_cast<double>(invariant) / kSites, 1e-12);
}

TEST_F(EvolveTest, LabelsTheHiddenClasses) {
  model.m4mod = Covarion_Ext{2, 4, {0.5, 1.5}, 1.0, 1.0, {0.25, 0.25, 0.25, 0.25}, {0.0, 1.0}};
  Switch_From_Mod_To_M4mod(model);
  for (Phylo_Edge& edge : tree->edges) {
    edge.pmat.assign(2 * 64, 0.0);
    // Writes an 8 by 8 identity matrix for each of the two classes. For i = 10 the cell is 64 + 2
    // * 9 = 82, the third diagonal element of the second matrix.
    for (int i = 0; i < 16; ++i) edge.pmat[i / 8 * 64 + i % 8 * 9] = 1.0;  // nothing changes
  }
  const auto data = Make_Cseq(3, 3, {"a", "b", "c", "d"});
  Evolve(*data, model, *tree);
  // One label for each of the three sites; FASTER means the hidden class with the multiplier 1.5.
  EXPECT_EQ(tree->edges[0].labels, (std::vector<std::string>{"FASTER", "FASTER", "FASTER"}));
  EXPECT_EQ(data->seqs[0].state, data->seqs[3].state);
}

TEST_F(EvolveTest, CanVaryTheRatesOfLineages) {
  Phylo_Node* const root = &tree->nodes[0];
  const std::vector<double> rates{1.0, 0.5, 4.0};
  // With a `stick_prob` of 1, all edges are to keep class 2 and its rate 4.
  Random_Lineage_Rates(root, root->v[0], root->b[0], 1.0, rates, 2, *tree);
  for (const Phylo_Edge& edge : tree->edges) {
    EXPECT_EQ(edge.labels, std::vector<std::string>{"FAST"});
  }
  // The edge of tip a had the length 0.2, and 0.2 * 4 = 0.8.
  EXPECT_DOUBLE_EQ(root->b[0]->len, 0.8);

  // Without memory, only the first edge can't have any class but 0.
  int slow = 0;
  for (int i = 0; i < 400; ++i) {
    const double before = root->b[0]->len;
    Random_Lineage_Rates(root, root->v[0], root->b[0], 0.0, rates, 0, *tree);
    EXPECT_NE(root->b[0]->labels.back(), "MEDIUM");
    slow += root->b[0]->labels.back() == "SLOW";
    EXPECT_DOUBLE_EQ(root->b[0]->len, before * (root->b[0]->labels.back() == "SLOW" ? 0.5 : 4.0));
    // Lengths are multiplied in place, so without this the checked edge would drift over the 400
    // rounds.
    root->b[0]->len = before;
  }
  // Classes 1 and 2 are equally likely, which gives 200 with a standard deviation of 10.
  EXPECT_NEAR(slow, 200, 40);
}

}  // namespace
}  // namespace sorrel
