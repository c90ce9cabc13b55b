/*
 * Compares the walk's scores with full evaluations of trees that really contain the subtree. A tip
 * is cut off, the gap is closed, and both sides of the closed branch are walked while places and
 * scores are recorded. Only afterwards is the tip linked into each place, since that recomputes
 * the vectors on which a walk relies.
 */
#include "tarpan/likelihood/insertion_walk.hpp"

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

struct WalkCase {
  std::string name;
  ExampleSettings settings;
  bool useFastScaling = true, saveMemory = false;
};

// Cuts off the subtree at p->back and compares its scores with those of the trees that have it.
class InsertionWalkTest : public testing::TestWithParam<WalkCase> {
 protected:
  void SetUp() override {
    tr_.useFastScaling = GetParam().useFastScaling;
    tr_.saveMemory = GetParam().saveMemory;
    evaluateGenericInitrav(tr_, tr_.start);
  }

  std::vector<double> Values(nodeptr p) const { return {p->z, p->z + tr_.numBranches}; }

  // Puts p between q and its neighbour, scores from scratch and closes the branch again, so the
  // next place starts from the same cut tree.
  double ScoreOfLinkedTree(nodeptr p, nodeptr q) {
    const nodeptr r = q->back;
    // Copied before linking, because hookup overwrites the values in the records.
    const std::vector<double> whole = Values(q), half = HalveBranch(whole);
    hookup(p->next, q, half);
    hookup(p->next->next, r, half);
    const double score = evaluateGenericInitrav(tr_, tr_.start);
    hookup(q, r, whole);
    return score;
  }

  void WalkBehind(InsertionWalk& walk, nodeptr p, nodeptr upper, int distance) {
    if (isTip(upper->number, tr_.mxtips)) return;
    for (const nodeptr q : {upper->next->back, upper->next->next->back}) {
      walk.GoTo(q, distance);
      // Distances 2, 5, 8 and so on are visited without a score, so the next Score has to catch up
      // on two near sides at once.
      if (distance % 3 != 2) {
        places_.push_back(q);
        scores_.push_back(walk.Score());
      }
      WalkBehind(walk, p, q, distance + 1);
    }
  }

  WorkerThreads threads_{2};
  treeInstance tr_ = MakeExampleTree(threads_, GetParam().settings);
  std::vector<nodeptr> places_;
  std::vector<double> scores_;
};

TEST_P(InsertionWalkTest, GivesTheScoresOfTheTreesWithTheSubtree) {
  // Stops at a record whose neighbour is a tip, which makes that tip the subtree.
  nodeptr p = tr_.nodep[tr_.mxtips + 1]->next;  // the first of the inner records
  while (!isTip(p->back->number, tr_.mxtips)) ++p;
  const nodeptr p1 = p->next->back, p2 = p->next->next->back;
  hookup(p1, p2, Values(p1));
  // Turns the vectors towards the closed branch, where both walks begin.
  evaluateGeneric(tr_, p1);
  for (const nodeptr start : {p1, p2}) {
    InsertionWalk walk(tr_, start, p->back);
    WalkBehind(walk, p, start, 1);
  }
  // Keeps the comparison below from passing on an empty or tiny list.
  ASSERT_GT(places_.size(), 3U);
  for (std::size_t i = 0; i < places_.size(); ++i) {
    EXPECT_NEAR(scores_[i], ScoreOfLinkedTree(p, places_[i]), 1e-9 * std::abs(scores_[i])) << i;
  }
}

// Many taxa with few patterns make site values small enough to need scaling, which checks that the
// scalings of the three sides are added.
INSTANTIATE_TEST_SUITE_P(
    Models, InsertionWalkTest,
    testing::Values(WalkCase{"DnaGamma", {.taxa = 12}},
                    WalkCase{"DnaCat", {.taxa = 12, .rateHetModel = CAT}},
                    WalkCase{"DnaInvariant", {.taxa = 12, .rateHetModel = GAMMA_I}},
                    WalkCase{"Protein", {.taxa = 12, .dataTypes = {AA_DATA}}},
                    WalkCase{"ScaledSites", {.taxa = 400, .patterns = 5}},
                    WalkCase{"ScaledSitesThatAreCounted", {.taxa = 400, .patterns = 5}, false},
                    WalkCase{"GapsAreNotStored", {.taxa = 12, .gaps = 0.6}, true, true},
                    WalkCase{
                        "PartitionsWithTheirOwnLengths",
                        {.taxa = 12, .dataTypes = {DNA_DATA, BINARY_DATA}, .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
