/*
 * Checks by central differences that an expected history, taken at one setting of the tree, has
 * the same slope there as the full likelihood. Each case names a model and picks out one number
 * inside the tree, either an edge length or a model parameter. The history is built once, after
 * both sides have been computed and before that number moves, so it stays fixed while both
 * functions are evaluated around the same point.
 */
#include "sorrel/likelihood/expected_history.hpp"

#include <functional>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// `value` returns a reference into the tree, so a write through it changes what both
// log-likelihoods read.
struct SlopeCase {
  std::string name;
  Model_Code code;
  std::function<double&(Phylo_Tree&)> value;
};
class ExpectedHistoryTest : public testing::TestWithParam<SlopeCase> {};

TEST_P(ExpectedHistoryTest, HasTheSlopesOfTheLikelihood) {
  const auto& [name, code, value] = GetParam();
  const Alphabet_Code alphabet = code == kLG ? kAminoAcids : kNucleotides;
  Analysis analysis = MakeAnalysis(
      Simulate({.taxa = 6, .sites = 90, .alphabet = alphabet, .gaps = 0.05}), code, 4, 0.2);
  analysis.options->model->optim.opt_freqs = alphabet == kNucleotides;
  const auto tree = TreeFor(analysis,
                            "(((taxon0:0.1,taxon1:0.2):0.1,taxon2:0.1):0.05,taxon3:0.1,"
                            "(taxon4:0.1,taxon5:0.3):0.1)");
  // A rearrangement turns the edge between the first two nodes towards the base of the tree.
  Phylo_Node* const tip = &tree->nodes[0];
  Phylo_Node* const first = tip->v[0];
  Phylo_Node* const second = tree->nodes[2].v[0];
  Phylo_Node* const base = tree->nodes[3].v[0];
  Swap(base, second, first, tip, *tree);
  Lk(*tree, kBothSides);
  const ExpectedHistory history(*tree);

  double& changed = value(*tree);
  const double start = changed;
  // The step is relative to the value: a value of 0.1 would be moved to 0.1001 and 0.0999.
  const double step = 1e-3 * start;
  // The value is put back at the end, so that the second slope is taken around the same point as
  // the first. A constant offset in `lnL` cancels in the difference, which matters because the
  // history's value is known only up to a constant.
  const auto slope = [&](const std::function<double()>& lnL) {
    changed = start + step;
    const double above = lnL();
    changed = start - step;
    const double difference = above - lnL();
    changed = start;
    return difference / (2.0 * step);
  };
  const double expected = slope([&] { return Return_Lk(*tree); });
  // The tolerance below is relative, so a slope near zero would leave almost no room for rounding
  // and would test little.
  EXPECT_GT(std::abs(expected), 1e-3);
  EXPECT_NEAR(slope([&] { return history.LnL(); }), expected, 1e-4 * std::abs(expected));
}
INSTANTIATE_TEST_SUITE_P(
    Values, ExpectedHistoryTest,
    testing::Values(
        SlopeCase{"Length", kGTR, [](Phylo_Tree& tree) -> double& { return tree.edges[3].len; }},
        SlopeCase{"Rate", kGTR,
                  [](Phylo_Tree& tree) -> double& { return tree.model->gtr_rates_unscaled[1]; }},
        SlopeCase{"RatioOfTransitions", kTN93,
                  [](Phylo_Tree& tree) -> double& { return tree.model->lambda; }},
        SlopeCase{"Frequency", kHKY85,
                  [](Phylo_Tree& tree) -> double& { return tree.model->freqs_unscaled[2]; }},
        SlopeCase{"Shape", kLG, [](Phylo_Tree& tree) -> double& { return tree.model->alpha; }},
        SlopeCase{"InvariableSites", kF84,
                  [](Phylo_Tree& tree) -> double& { return tree.model->pinvar; }}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace sorrel
