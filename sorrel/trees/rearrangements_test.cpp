/*
 * Applies random rearrangements to small random trees and checks that nodes, edges and side slots
 * still agree. ExpectSoundTree is the shared check; its `ordered` flag also demands that side
 * slots lead to the higher neighbour first. The fixture seeds the generator before it builds the
 * tree, so the moves repeat from run to run.
 */
#include "sorrel/trees/rearrangements.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/newick_writer.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

void ExpectSides(const Phylo_Edge& edge, const Phylo_Node* node, int slot,
                 const std::array<int, 2>& sides, bool ordered) {
  EXPECT_EQ(node->b[slot], &edge);
  EXPECT_EQ(node->v[slot], Across(edge, node));
  // Together with the next check this shows that the slots are 0, 1 and 2; slot 1 with sides 1 and
  // 1 would also add up to 3.
  EXPECT_EQ(slot + sides[0] + sides[1], 3);
  EXPECT_NE(sides[0], sides[1]);
  if (ordered && !node->is_tip) {
    EXPECT_GT(node->v[sides[0]]->num, node->v[sides[1]]->num);
  }
}

// Checks everything that the other layers rely on.
void ExpectSoundTree(const Phylo_Tree& tree, bool ordered) {
  for (const Phylo_Edge& edge : tree.edges) {
    EXPECT_FALSE(edge.left->is_tip);
    ExpectSides(edge, edge.left, edge.dir_at_left, edge.left_dirs, ordered);
    ExpectSides(edge, edge.rght, edge.dir_at_rght, edge.rght_dirs, ordered);
  }
}

std::unique_ptr<Phylo_Tree> RandomTree(int tips) {
  std::unique_ptr<Phylo_Tree> tree = Make_Tree(tips);
  for (Phylo_Node& node : tree->nodes) {
    node.name = "t" + std::to_string(node.num);
    node.nbr_len = {Uni(), Uni(), Uni()};
  }
  testing::internal::CaptureStdout();
  Random_Tree(*tree);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n. Randomising the tree...\n");
  return tree;
}

class RearrangementsTest : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    SeedRandom(GetParam());
    tree = RandomTree(GetParam());
  }
  std::unique_ptr<Phylo_Tree> tree;
};

TEST_P(RearrangementsTest, KeepATreeSound) {
  ExpectSoundTree(*tree, true);
  for (int move = 0; move < 200; ++move) {
    Phylo_Edge& edge = tree->edges[RandomIndex(2 * GetParam() - 3)];
    if (edge.rght->is_tip) continue;
    Phylo_Node* const a = edge.left->v[edge.left_dirs[RandomIndex(2)]];
    Phylo_Node* const d = edge.rght->v[edge.rght_dirs[RandomIndex(2)]];
    const std::string before = Write_Tree(*tree);
    Swap(a, edge.left, edge.rght, d, *tree);
    ExpectSoundTree(*tree, true);
    EXPECT_NE(Write_Tree(*tree), before);
    // `d` now hangs on the left end and `a` on the right one, so this undoes the move. The call
    // after the check repeats it, and the next round starts from a changed tree.
    Swap(d, edge.left, edge.rght, a, *tree);
    EXPECT_EQ(Write_Tree(*tree), before);
    Swap(a, edge.left, edge.rght, d, *tree);
  }
}

TEST_P(RearrangementsTest, PutAPrunedSubtreeBack) {
  for (int move = 0; move < 200; ++move) {
    Phylo_Node* const node = &tree->nodes[GetParam() + RandomIndex(GetParam() - 2)];
    const int slot = RandomIndex(3);
    Phylo_Node* const root = node->v[slot];
    // Prune_Subtree ends the run if both remaining neighbours are tips.
    if (node->v[(slot + 1) % 3]->is_tip && node->v[(slot + 2) % 3]->is_tip) continue;
    Get_Tree_Size(*tree);
    const double size = tree->tree_size;

    const auto [joined, residual] = Prune_Subtree(node, root);
    // Every other edge that is still reached from the joined one is a place to go to.
    std::vector<Phylo_Edge*> targets{joined};
    // The list grows while it is read, so it is walked by index. The pruned part isn't found,
    // because its edges no longer hang on the remaining nodes.
    for (std::size_t i = 0; i < targets.size(); ++i) {
      for (Phylo_Node* const end : {targets[i]->left, targets[i]->rght}) {
        for (Phylo_Edge* const next : end->b) {
          if (next != nullptr && std::ranges::find(targets, next) == targets.end()) {
            targets.push_back(next);
          }
        }
      }
    }
    Graft_Subtree(targets[RandomIndex(static_cast<int>(targets.size()))], node, residual);
    ExpectSoundTree(*tree, false);
    Get_Tree_Size(*tree);
    // Pruning adds two lengths and grafting splits one into halves, so the sum stays the same but
    // for rounding.
    EXPECT_NEAR(tree->tree_size, size, 1e-9);
  }
}

TEST_P(RearrangementsTest, LeaveTheDirectionsOfTheOldTree) {
  Fill_Dir_Table(*tree);
  for (const Phylo_Node& from : tree->nodes) {
    for (const Phylo_Node& to : tree->nodes) {
      if (&from == &to) continue;
      // Going on in the given direction always arrives.
      const Phylo_Node* node = &from;
      for (int steps = 0; node != &to; ++steps) {
        // A path in a tree of n tips has fewer than 2n steps, so a table that leads in a circle
        // fails here instead of looping forever.
        ASSERT_LT(steps, 2 * GetParam());
        node = node->v[tree->dir_table.Slot(node->num, to.num)];
      }
    }
  }
}
// Each value is both the seed and the number of tips. Four tips make the smallest tree with an
// internal edge, which Swap needs.
INSTANTIATE_TEST_SUITE_P(Tips, RearrangementsTest, testing::Values(4, 5, 12));

TEST(PruneSubtreeTest, RefusesToLeaveTwoTips) {
  const auto tree = Read_Tree("(a,b,c)");
  // Node 3 is the only internal node here; without tip 0, just tips 1 and 2 would remain.
  EXPECT_THROW(Prune_Subtree(&tree->nodes[3], &tree->nodes[0]), RunEnd);
}

TEST(CopyTreeTest, GivesAnIndependentTree) {
  SeedRandom(1);
  const auto tree = RandomTree(9);
  const auto copy = Make_Tree(9);
  Copy_Tree(*tree, *copy);
  const std::string text = Write_Tree(*tree);
  tree->edges[3].len = 9.0;
  EXPECT_EQ(Write_Tree(*copy), text);
  // The check compares addresses, so it also fails if a copied link still points into the source
  // tree.
  ExpectSoundTree(*copy, true);
}

}  // namespace
}  // namespace sorrel
