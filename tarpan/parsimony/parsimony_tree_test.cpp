/*
 * Checks the packed, threaded parsimony search against a plain one that scores whole trees by
 * recursion. PlainParsimony adds taxa in the same random order and moves subtrees under the same
 * limits, so both must end with the same tree, not just with equal scores. For that the order in
 * which branches are tried and the choice among equals matter as much as the counts. Two more
 * tests look at the score of a given tree and at the choice of patterns.
 */
#include "tarpan/parsimony/parsimony_tree.hpp"

#include <algorithm>
#include <functional>
#include <limits>

#include <gmock/gmock.h>

#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/parsimony/scores.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/testing/small_data.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;

// The same trees by the plainest means: every tree that is looked at is scored column by column.
class PlainParsimony {
 public:
  PlainParsimony(treeInstance& tr, const analysisDef& adef)
      : tr_(tr), adef_(adef), variation_(determineUninformativeSites(tr)) {}

  // No changes lie behind a tip, so with a tip as start the first term is 0 and the second one
  // counts the whole tree.
  int Score() const { return ChangesBehind(tr_.start) + ChangesBehind(tr_.start->back, true); }

  void Build() {
    const std::vector<int> taxa = makePermutation(tr_.mxtips, tr_, adef_);
    tr_.nextnode = tr_.mxtips + 1;
    tr_.start = tr_.nodep[std::min({taxa[1], taxa[2], taxa[3]})];
    hookupDefault(tr_.nodep[taxa[1]], tr_.nodep[taxa[2]], tr_.numBranches);
    insertRandom(tr_, buildNewTip(tr_, tr_.nodep[taxa[3]]), tr_.nodep[taxa[1]]);
    for (int i = 4; i <= tr_.mxtips; ++i) {
      const nodeptr p = buildNewTip(tr_, tr_.nodep[taxa[i]]);
      // Scores of smaller trees can't be compared with those that include this taxon, so each
      // taxon starts afresh. After the last one best_ is the score of the full tree, which the
      // moves have to beat.
      best_ = std::numeric_limits<int>::max();
      AddSomewhere(p, tr_.start->back);
      insertRandom(tr_, p, branch_);
    }
    // The + 1 makes sure of a first round. The rounds end with one that leaves best_ as it was.
    for (int before = best_ + 1; best_ < before;) {
      before = best_;
      nodeRectifier(tr_);
      for (int i = 1; i < 2 * tr_.mxtips - 1; ++i) Rearrange(tr_.nodep[i]);
    }
  }

 private:
  int ChangesBehind(nodeptr p, bool withStart = false) const {
    int changes = 0;
    for (int pattern = 0; pattern < tr_.cdta.endsite; ++pattern) {
      // The packed blocks lack these patterns too, so the scores stay comparable.
      if (variation_[pattern] == 0) continue;
      int columnChanges = 0;
      const std::uint32_t states = States(p, pattern, columnChanges);
      // The branch to start is the last one to join: it costs a change when its two ends share no
      // state.
      columnChanges += withStart && (states & States(tr_.start, pattern, columnChanges)) == 0;
      changes += columnChanges * tr_.cdta.patternWeight[pattern];
    }
    return changes;
  }
  std::uint32_t States(nodeptr p, int pattern, int& changes) const {
    if (isTip(p->number, tr_.mxtips)) {
      const int partition = tr_.cdta.patternPartition[pattern];
      return getBitVector(
          tr_.partitionData[partition].dataType)[tr_.cdta.tipPatterns[p->number][pattern]];
    }
    const std::uint32_t left = States(p->next->back, pattern, changes);
    const std::uint32_t right = States(p->next->next->back, pattern, changes);
    // Fitch's rule: A and C give {A, C} and one change, and a further A then narrows this to {A}
    // for free.
    if ((left & right) != 0) return left & right;
    ++changes;
    return left | right;
  }

  // Puts p into the branch of q, scores the tree and closes the branch again. The links of p
  // itself aren't restored, so callers that need its old place have to put it back.
  bool Test(nodeptr p, nodeptr q) {
    const nodeptr r = q->back;
    insertRandom(tr_, p, q);
    const int score = Score();
    hookupDefault(q, r, tr_.numBranches);
    // Among equal scores the first branch stays. A change to > would pick other trees than the
    // search under test.
    if (score >= best_) return false;
    best_ = score;
    branch_ = q;
    return true;
  }
  void AddSomewhere(nodeptr p, nodeptr q) {
    // A subtree that needs no changes is not searched any further, but the branch that leads to it
    // is still tried.
    const bool isEntered = !isTip(q->number, tr_.mxtips) && ChangesBehind(q) > 0;
    Test(p, q);
    if (!isEntered) return;
    AddSomewhere(p, q->next->back);
    AddSomewhere(p, q->next->next->back);
  }

  void TryFrom(nodeptr p, nodeptr q, int distance, int minDistance) {
    if (distance >= minDistance && Test(p, q)) pruned_ = p;
    // The same reach as in MoveSubtrees: with 10 taxa up to 7 branches away, with 23 or more up to
    // 20.
    if (isTip(q->number, tr_.mxtips) || distance == std::min(20, tr_.mxtips - 3)) return;
    TryFrom(p, q->next->back, distance + 1, minDistance);
    TryFrom(p, q->next->next->back, distance + 1, minDistance);
  }
  void TrySubtree(nodeptr p, int minDistance) {
    if (isTip(p->number, tr_.mxtips)) return;
    // Noted before any trial, since inserting p elsewhere overwrites the links that lead to them.
    const nodeptr q = p->next->back;
    const nodeptr r = p->next->next->back;
    hookupDefault(q, r, tr_.numBranches);
    for (const nodeptr side : {q, r}) {
      if (isTip(side->number, tr_.mxtips)) continue;
      // The search starts behind the side, as the joined branch between q and r is where the
      // subtree came from.
      TryFrom(p, side->next->back, 1, minDistance);
      TryFrom(p, side->next->next->back, 1, minDistance);
    }
    hookupDefault(p->next, q, tr_.numBranches);
    hookupDefault(p->next->next, r, tr_.numBranches);
  }
  void Rearrange(nodeptr p) {
    // Three taxa have only one tree.
    if (tr_.mxtips < 4) return;
    pruned_ = nullptr;
    TrySubtree(p, 1);
    // best_ carries over, so a move of this subtree has to be better than the best one of the
    // other.
    TrySubtree(p->back, 2);
    if (!pruned_) return;
    // The trials have left the tree as it was, so the best move is made here once more, for good.
    hookupDefault(pruned_->next->back, pruned_->next->next->back, tr_.numBranches);
    insertRandom(tr_, pruned_, branch_);
  }

  treeInstance& tr_;
  const analysisDef& adef_;
  std::vector<int> variation_;
  int best_ = 0;
  nodeptr branch_ = nullptr, pruned_ = nullptr;
};

std::string TextOf(const treeInstance& tr) { return Tree2String(tr, tr.start->back); }

TEST(ParsimonyTreeTest, FindsTheTreeOfThePlainSearch) {
  WorkerThreads threads(3);
  // Covers 3 to 14 taxa. Data set 13, for example, has 4 taxa, mixed data types, 12 patterns and
  // few gaps.
  for (int i = 0; i < 60; ++i) {
    const ExampleSettings settings = {
        .taxa = 3 + i % 12,
        .dataTypes = i % 2 == 0 ? std::vector{DNA_DATA}
                                : std::vector{AA_DATA, BINARY_DATA, GENERIC_32, SECONDARY_DATA_6},
        .patterns = i % 3 == 0 ? 300 : 12,
        .gaps = i % 5 == 0 ? 0.5 : 0.1,
        .seed = static_cast<unsigned>(i)};
    analysisDef adef;
    adef.parsimonySeed = 12345 + i;
    treeInstance plain = MakeExampleTree(threads, settings);
    plain.parsimonySeed = adef.parsimonySeed;
    PlainParsimony(plain, adef).Build();

    treeInstance tr = MakeExampleTree(threads, settings);
    tr.parsimonySeed = adef.parsimonySeed;
    makeParsimonyTree(tr, adef);
    ASSERT_EQ(TextOf(tr), TextOf(plain)) << "data set " << i;
  }
}

TEST(ParsimonyTreeTest, CountsChangesAsFitchDoes) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(
      threads, {.taxa = 30, .dataTypes = {DNA_DATA, AA_DATA, DNA_DATA}, .patterns = 400});
  // Weights of 0 and those with several ones in binary: 2 becomes 14, which takes three columns of
  // weights 8, 4 and 2.
  for (int& weight : tr.cdta.patternWeight) weight = weight == 1 ? 0 : weight * 7;
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  ComputeAllSets(tr, blocks);
  analysisDef adef;
  EXPECT_EQ(evaluateParsimony(tr, blocks), PlainParsimony(tr, adef).Score());
}

// By column: A three times has no variation, A C G has no code twice, A A C counts 1, R A has no
// code twice, and R R A counts 1, since an ambiguous code is a code of its own. Gaps don't count.
TEST(InformativeSitesTest, WantTwoCodesAndOneOfThemTwice) {
  OneThread threads;
  const treeInstance tr =
      MakeSmallData(threads, {{.rows = {"AAARR", "ACAAR", "AGC-A", "-----", "-----"}}});
  EXPECT_THAT(determineUninformativeSites(tr), ElementsAre(0, 0, 1, 0, 1));
}

}  // namespace
}  // namespace tarpan
