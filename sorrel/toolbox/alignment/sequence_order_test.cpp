/*
 * Checks both ways of reordering by joining the one-letter names into a string, which shows the
 * order at a glance. The random test is seeded, so its draws can be repeated.
 */
#include "sorrel/toolbox/alignment/sequence_order.hpp"

#include <set>

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

std::string NamesOf(const std::vector<Seq_Record>& records) {
  std::string names;
  for (const Seq_Record& record : records) names += record.name;
  return names;
}

TEST(OrderTreeSeqTest, FollowsTheTips) {
  Phylo_Tree tree;
  tree.n_taxa = 4;
  tree.nodes = std::vector<Phylo_Node>(6);
  // Each tip gets a name of one character.
  for (int tip = 0; tip < 4; ++tip) tree.nodes[tip].name = "dbac"[tip];
  std::vector<Seq_Record> records{{"a", "A", {}}, {"b", "B", {}}, {"c", "C", {}}, {"d", "D", {}}};
  Order_Tree_Seq(tree, records);
  EXPECT_EQ(NamesOf(records), "dbac");
  // The characters must move along with the name.
  EXPECT_EQ(records[0].state, "D");
}

TEST(RandomizeSequenceOrderTest, ReachesEveryOrder) {
  SeedRandom(1);
  const auto data = Make_Cseq(1, 1, {"a", "b", "c"});
  std::set<std::string> orders;
  // Each round starts from the order the last one left, and all six orders must turn up within 200
  // rounds.
  for (int i = 0; i < 200; ++i) {
    Randomize_Sequence_Order(*data);
    orders.insert(NamesOf(data->seqs));
  }
  EXPECT_EQ(orders, (std::set<std::string>{"abc", "acb", "bac", "bca", "cab", "cba"}));
}

}  // namespace
}  // namespace sorrel
