/*
 * Checks the ranking of regrafts against the definition of the balanced tree length. SetUp builds
 * a random tree of nine tips and a random distance table, then fills the averages from both. The
 * main test makes each ranked move, compares the change of the length with the promised gain, and
 * restores the tree; the other one limits the count and the depth.
 */
#include "sorrel/toolbox/search/regraft_ranking.hpp"

#include <algorithm>
#include <functional>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

using Table = std::vector<std::vector<double>>;

// Adds the distances of a tip to all tips behind `d`, each weighted by how often the way splits.
double WeightedSum(const Phylo_Node* a, const Phylo_Node* d, const std::vector<double>& distances,
                   double weight) {
  if (d->is_tip) return weight * distances[d->num];
  double sum = 0.0;
  for (const Phylo_Node* const next : d->v) {
    if (next != a) sum += WeightedSum(d, next, distances, weight / 2.0);
  }
  return sum;
}

// The balanced length of a tree, straight from its definition.
double LengthOf(const Phylo_Tree& tree, const Table& distances) {
  double sum = 0.0;
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    const Phylo_Node& node = tree.nodes[tip];
    // A path halves the weight at each inner node, and each pair is met from both ends. Two tips
    // with one node between them get 0.25 twice, so their distance counts 0.5.
    sum += WeightedSum(&node, node.v[0], distances[tip], 0.5);
  }
  return sum;
}

class RegraftRankingTest : public testing::Test {
 protected:
  static constexpr int kTips = 9;
  void SetUp() override {
    SeedRandom(7);
    testing::internal::CaptureStdout();
    Random_Tree(*tree);
    testing::internal::GetCapturedStdout();
    for (int i = 0; i < kTips; ++i) {
      // The table is symmetric but need not fit any tree; the gain has to be right all the same.
      for (int j = 0; j < i; ++j) distances[i][j] = distances[j][i] = Uni();
    }
    averages = SubtreeDistances(distances);
    averages.Refresh(*tree);
  }
  std::unique_ptr<Phylo_Tree> tree = Make_Tree(kTips);
  Table distances = Table(kTips, std::vector<double>(kTips));
  SubtreeDistances averages{{}};
};

TEST_F(RegraftRankingTest, KnowsTheChangeOfTheBalancedLength) {
  const double before = LengthOf(*tree, distances);
  int tested = 0;
  for (Phylo_Edge& edge : tree->edges) {
    for (Phylo_Node* const v : {edge.left, edge.rght}) {
      if (v->is_tip) continue;
      const auto ranking = Calc_Tree_Length(&edge, v, averages, 100, 100);
      EXPECT_TRUE(std::ranges::is_sorted(ranking, std::greater(), &Regraft_Candidate::length_gain));
      for (const Regraft_Candidate& move : ranking) {
        EXPECT_EQ(move.path.back(), move.far_node);
        const std::array<Phylo_Node*, 3> neighbours = v->v;
        const Pruned pruned = Prune_Subtree(v, move.subtree_root);
        Graft_Subtree(move.target_edge, v, pruned.residual);
        EXPECT_NEAR(move.length_gain, before - LengthOf(*tree, distances), 1e-12);
        Prune_Subtree(v, move.subtree_root);
        // The old neighbours go back into their slots, because the remaining moves of the ranking
        // were computed for the unchanged tree.
        GraftBack(pruned, v, neighbours);
        ++tested;
      }
    }
  }
  // Each subtree can go to every edge outside but its own and the two next to it.
  EXPECT_GT(tested, 2 * kTips * (kTips - 3));
}

TEST_F(RegraftRankingTest, KeepsTheBestAndNearest) {
  Phylo_Edge* const edge = tree->nodes[0].b[0];
  const auto all = Calc_Tree_Length(edge, edge->left, averages, 100, 100);
  const auto best = Calc_Tree_Length(edge, edge->left, averages, 100, 3);
  ASSERT_EQ(best.size(), 3U);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(best[i].target_edge, all[i].target_edge);
  for (const Regraft_Candidate& move : Calc_Tree_Length(edge, edge->left, averages, 2, 100)) {
    // Two steps put two near nodes on the path, and the far node comes last.
    EXPECT_LE(move.path.size(), 3U);
  }
}

}  // namespace
}  // namespace sorrel
