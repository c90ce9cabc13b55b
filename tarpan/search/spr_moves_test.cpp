/*
 * Makes subtree moves on five random trees of twelve taxa in each mode, and checks that trying
 * places leaves the tree alone and that the recorded likelihood is the real one. Each move made
 * becomes the base for the next nodes, so an error left behind meets later evaluations.
 */
#include "tarpan/search/spr_moves.hpp"

#include <string>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

struct MoveCase {
  std::string name;
  bool thorough;
  std::vector<int> dataTypes;
  bool multiBranch;
  bool isConstrained = false;
};
// Six taxa stay as they are joined.
void ConstrainSomeTaxa(treeInstance& tr) {
  NoteBackbone(tr);
  // With twelve taxa, 7 to 12 get -1 and 1 to 6 keep what they have. NoteGroups runs after this so
  // that it meets the changed values.
  for (int taxon = 7; taxon <= tr.mxtips; ++taxon) tr.constraintGroup[taxon] = -1;
  NoteGroups(tr);
}

class SprMovesTest : public testing::TestWithParam<MoveCase> {};

// A vector that wasn't brought up to date after a move shows at one of the next branches.
TEST_P(SprMovesTest, EveryBranchSeesTheTreeAsItIs) {
  OneThread threads;
  int moves = 0;
  for (unsigned seed = 1; seed <= 5; ++seed) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 12,
                                                .dataTypes = GetParam().dataTypes,
                                                .patterns = 60,
                                                .multiBranch = GetParam().multiBranch,
                                                .seed = seed});
    std::mt19937 random(seed);
    LinkRandomTree(tr, random);
    if (GetParam().isConstrained) ConstrainSomeTaxa(tr);
    evaluateGenericInitrav(tr, tr.start);
    sprState state;
    state.Thorough = GetParam().thorough;
    // As long as the two are equal, no better move is known.
    state.moveBaseLH = state.bestMoveLH = tr.likelihood;
    for (int i = 1; i <= 2 * tr.mxtips - 2; ++i) {
      const std::uint64_t topology = HashOfTopology(tr);
      const double before = state.moveBaseLH;
      rearrangeBIG(tr, state, tr.nodep[i], 1, 5);
      ASSERT_EQ(HashOfTopology(tr), topology);
      ASSERT_NEAR(evaluateGeneric(tr, tr.nodep[i]), before, 1e-6);
      if (state.bestMoveLH <= before) continue;
      restoreTreeFast(tr, state);
      ASSERT_NE(HashOfTopology(tr), topology);
      // After a fast move this is the score from when it was tried, so the next evaluation
      // compares that score with the real likelihood.
      state.moveBaseLH = state.bestMoveLH = tr.likelihood;
      ++moves;
    }
    EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), state.moveBaseLH, 1e-6);
  }
  // With few moves made, the checks that follow a move would hardly have run.
  EXPECT_GT(moves, 10);
}

INSTANTIATE_TEST_SUITE_P(
    Modes, SprMovesTest,
    testing::Values(MoveCase{"Fast", false, {DNA_DATA}, false},
                    MoveCase{"Thorough", true, {DNA_DATA}, false},
                    MoveCase{"ThoroughUnderAConstraint", true, {DNA_DATA}, false, true},
                    MoveCase{
                        "ThoroughWithLengthsForEachPartition", true, {DNA_DATA, AA_DATA}, true}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
