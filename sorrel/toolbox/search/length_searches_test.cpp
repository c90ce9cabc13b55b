/*
 * Compares the other length searches with a tight Br_Len_Brent run on every edge of a random tree.
 */
#include "sorrel/toolbox/search/length_searches.hpp"

#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

TEST(LengthSearchesTest, AgreeOnTheBestLength) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 6, .sites = 300}));
  const auto tree = RandomTreeFor(analysis);
  Lk(*tree, kBothSides);
  for (Phylo_Edge& edge : tree->edges) {
    const double start = edge.len;
    const double best = Br_Len_Brent(kMaxLength, start, kMinLength, 1e-9, &edge, *tree, 500, false);
    const double length = edge.len;

    // Br_Len_Brent_Default brackets from a tenth to ten times its start, so a start within a
    // factor of five keeps the best length well inside.
    edge.len = std::clamp(start, 0.2 * length, 5.0 * length) + 1e-4;
    EXPECT_NEAR(Br_Len_Brent_Default(&edge, *tree), best, 1e-3);

    testing::internal::CaptureStdout();
    const Bracket bracket = Br_Len_Brak(start, 1.5 * start, &edge, *tree);
    const std::string output = testing::internal::GetCapturedStdout();
    EXPECT_EQ(output.empty() || output.find("fb=") == 0, true);
    EXPECT_LE(bracket.fb, std::min(bracket.fa, bracket.fc));
    // The bracketing leaves its last trial in the edge, so b goes in before the check.
    edge.len = bracket.b;
    EXPECT_NEAR(Lk_At_Given_Edge(&edge, *tree), -bracket.fb, 1e-9);

    double found = 0.0;
    EXPECT_NEAR(Br_Len_Golden(1e-8, 0.3, 5.0, 1e-6, found, &edge, *tree), best, 1e-4);
    EXPECT_NEAR(found, length, 1e-3);
    // The partial likelihoods come from the single Lk call above the loop and fit only the
    // original lengths.
    edge.len = start;
  }
}

}  // namespace
}  // namespace sorrel
