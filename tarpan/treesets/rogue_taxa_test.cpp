/*
 * Compares the search for dropsets on random trees with a slow count that follows the definition,
 * then runs the whole analysis on small sets of trees. The slow count keeps the sides of splits as
 * plain sets of taxa, so it relies on neither hashes nor marked bits. Both results become maps
 * from taxa to the number of pairs, which makes the order of the dropsets irrelevant.
 */
#include "tarpan/treesets/rogue_taxa.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "tarpan/treesets/dropsets.hpp"
#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;
using Taxa = std::set<int>;

Taxa Without(const Taxa& a, const Taxa& b) {
  Taxa rest;
  std::ranges::set_difference(a, b, std::inserter(rest, rest.end()));
  return rest;
}

// For each dropset that is worth it, the number of pairs, straight from the definition.
std::map<Taxa, int> ExpectedDropsets(const TreeSet& set, const Taxa& all, const Taxa& dropped,
                                     int threshold) {
  const Taxa left = Without(all, dropped);
  std::map<Taxa, std::set<int>> holders;  // trees by the side with the lowest taxon
  for (int tree = 0; tree < set.Size(); ++tree) {
    for (const int split : set.trees[tree]) {
      const auto taxa = set.splits.Taxa(split);
      Taxa side = Without(Taxa(taxa.begin(), taxa.end()), dropped);
      // The side with the lowest taxon that is left stands for the split, so the same split from
      // two trees ends up under one key.
      if (!side.contains(*left.begin())) side = Without(left, side);
      // A split needs two taxa on both sides to say anything about the tree. Holders are sets, so
      // a tree counts once even if two of its splits have become one.
      if (side.size() >= 2 && side.size() + 2 <= left.size()) holders[side].insert(tree);
    }
  }
  std::map<Taxa, int> dropsets;
  const auto limit = static_cast<std::size_t>(threshold);
  for (auto a = holders.begin(); a != holders.end(); ++a) {
    for (auto b = std::next(a); b != holders.end(); ++b) {
      std::set<int> trees = a->second;
      trees.insert(b->second.begin(), b->second.end());
      // Both splits must be infrequent alone but frequent together. With a limit of 5, two splits
      // in 3 trees each qualify only if no tree holds both.
      if (a->second.size() > limit || b->second.size() > limit || trees.size() <= limit) continue;
      Taxa different;
      std::ranges::set_symmetric_difference(a->first, b->first,
                                            std::inserter(different, different.end()));
      // Two splits become one when the taxa in which their sides differ go, or when all others go
      // and each side equals the opposite one. The smaller set counts, and both do in a tie: of 8
      // taxa, 3 beat 5, but 4 and 4 are two dropsets.
      const Taxa others = Without(left, different);
      if (different.size() <= others.size()) ++dropsets[different];
      if (others.size() <= different.size()) ++dropsets[others];
    }
  }
  std::erase_if(dropsets, [](const auto& dropset) {
    return dropset.second <= static_cast<int>(dropset.first.size());
  });
  return dropsets;
}

TEST(DropsetTest, AreThoseOfTheDefinition) {
  constexpr int kTaxa = 8;
  TestTree tree(kTaxa);
  Taxa all;
  for (int taxon = 1; taxon <= kTaxa; ++taxon) all.insert(taxon);
  // Without taxon 1 the lowest one left is 2, which tests that nothing relies on taxon 1 being
  // there.
  for (const Taxa& dropped : {Taxa{}, Taxa{1}, Taxa{3, 8}}) {
    std::vector<std::uint8_t> isDropped(kTaxa + 1);
    for (const int taxon : dropped) isDropped[taxon] = true;
    TreeSet set;
    for (int seed = 1; seed <= 40; ++seed) {
      tree.MakeRandom(seed);
      set.Add(tree.tr);
    }
    constexpr int kThreshold = 5;
    const RestrictedSplits splits(set, isDropped);
    std::map<Taxa, int> found;
    for (const Dropset& dropset : FindDropsets(tree.threads, splits, kThreshold)) {
      const std::vector<int> taxa = ListTaxa(splits, dropset, isDropped);
      EXPECT_EQ(static_cast<int>(taxa.size()), dropset.taxonCount);
      // emplace fails on taxa that are there already, so all pairs with the same dropset must have
      // been counted in one entry.
      EXPECT_TRUE(found.emplace(Taxa(taxa.begin(), taxa.end()), dropset.pairCount).second);
    }
    EXPECT_EQ(found, ExpectedDropsets(set, all, dropped, kThreshold));
    // Makes sure that the comparison wasn't one of empty or nearly empty maps.
    EXPECT_GT(found.size(), 5U);
  }
}

// R sits at one end of the tree or at the other, so it splits the votes for all that lies between.
TEST_F(TreeFilesTest, RogueTaxaAreCutOutOfTheTrees) {
  TestTree tree({"A", "B", "C", "D", "E", "F", "R"});
  // With 4 trees a split must occur in more than 2, and each one here occurs in just 2. Without R
  // three pairs of them merge and occur in all 4, a gain of 3 for one taxon.
  EXPECT_THAT(Run(tree, computeRogueTaxa,
                  "((A,R),B,(C,(D,(E,F))));((R,A),B,(C,(D,(E,F))));"
                  "(A,B,(C,(D,(E,(F,R)))));(A,B,(C,(D,(E,(F,R)))));"),
              testing::AllOf(HasSubstr("dropping taxa: R,\n"),
                             HasSubstr("> ALL dropped taxa: 7 R,\n\nDropping 1 taxa\n")));
  std::istringstream file(Result("prunedTrees"));
  bipartitionHashTable splits;
  TestTree pruned({"A", "B", "C", "D", "E", "F"});
  for (std::string line; std::getline(file, line);) {
    pruned.Read(line);
    splits.Insert(pruned.tr);
  }
  // The pruned trees are all the same, with AB, ABC and EF as their splits, the most that 6 taxa
  // allow.
  EXPECT_EQ(splits.entryCount(), 3);
}

TEST_F(TreeFilesTest, WithoutRogueTaxaNoTreesAreWritten) {
  TestTree tree({"A", "B", "C", "D", "E"});
  // The trees are equal, so each split is in both already and no dropset can gain anything.
  EXPECT_THAT(Run(tree, computeRogueTaxa, "((A,B),C,(D,E));((A,B),C,(D,E));"),
              HasSubstr("> ALL dropped taxa: \n\nDropping 0 taxa\n"));
  EXPECT_EQ(Result("prunedTrees"), "");
  EXPECT_THAT(RunRefused(tree, computeRogueTaxa, "((A,B),C,(D,E));"), HasSubstr("several trees"));
}

}  // namespace
}  // namespace tarpan
