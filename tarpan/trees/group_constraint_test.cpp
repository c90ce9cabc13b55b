/*
 * Checks MayPass against a direct test of the groups. On random trees that keep one constraint, it
 * cuts out subtrees, puts them on branches further and further away and compares the answer with
 * KeepsGroups. The tree is changed in place and mended after each try, so the hashes taken at the
 * start stay true for the subtrees ahead.
 */
#include "tarpan/trees/group_constraint.hpp"

#include <random>
#include <set>

#include <gtest/gtest.h>

#include "tarpan/base/files.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/grouping_reader.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/testing/test_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// The constraint below has these taxa and groups.
const std::set<int> kConstrained = {1, 2, 3, 5, 6, 7, 9};
const std::vector<std::set<int>> kGroups = {{1, 5, 9}, {2, 3, 7}, {3, 7}};
constexpr const char* kConstraint = "((t1,t5,t9),(t2,(t7,t3)),t6);";

// Moves the subtree at p->back to all branches behind `side`, and compares what may be with what
// keeps the groups.
class AllMoves {
 public:
  AllMoves(treeInstance& tr, nodeptr p) : tr_(tr), p_(p), taxa_(ConstrainedTaxa(tr)) {}

  // `near` holds the taxa left behind so far. The walk turns at `side` into one of two subtrees
  // and leaves the other aside, whose hash then joins `near` for the next step. A refusal is
  // handed down through `mayPass`, so the moves beyond it are tried as well and must break a group
  // too.
  void Try(nodeptr side, TaxaHash near, bool mayPass) {
    if (isTip(side->number, tr_.mxtips)) return;
    const nodeptr q = side->next->back;
    const nodeptr r = side->next->next->back;
    for (const auto& [ahead, passed] : {std::pair{q, r}, std::pair{r, q}}) {
      const bool allowed =
          mayPass && MayPass(tr_, TaxaOf(p_->back), near, TaxaOf(passed), TaxaOf(ahead));
      // The insertion breaks the branch between `ahead` and this neighbour, so it's kept for
      // joining the two again.
      const nodeptr back = ahead->back;
      insertRandom(tr_, p_, ahead);
      EXPECT_EQ(KeepsGroups(tr_, kConstrained, kGroups), allowed);
      hookupDefault(ahead, back, 1);
      (allowed ? allowedMoves : refusedMoves)++;
      Try(ahead, near ^ TaxaOf(passed), allowed);
    }
  }
  TaxaHash TaxaOf(nodeptr p) const { return taxa_[p - tr_.storage.nodes.data()]; }

  int allowedMoves = 0, refusedMoves = 0;

 private:
  treeInstance& tr_;
  nodeptr p_;
  std::vector<TaxaHash> taxa_;
};

TEST(GroupConstraintTest, AllowsTheMovesThatKeepAllGroups) {
  int allowedMoves = 0, refusedMoves = 0;
  for (int seed = 1; seed <= 20; ++seed) {
    TestTree tree(10);
    treeInstance& tr = tree.tr;
    std::string text = kConstraint;
    std::mt19937 random(seed);
    treeReadLenMULT(File(fmemopen(text.data(), text.size(), "r")).get(), tr, random);
    for (const int free : {4, 8, 10}) {
      const std::vector<nodeptr> branches = markBranches(tr.start->back, tr.mxtips);
      insertRandom(tr, buildNewTip(tr, tr.nodep[free]), branches[random() % branches.size()]);
    }
    ASSERT_TRUE(KeepsGroups(tr, kConstrained, kGroups));
    for (int node = tr.mxtips + 1; node < 2 * tr.mxtips - 1; ++node) {
      for (const nodeptr p : {tr.nodep[node], tr.nodep[node]->next, tr.nodep[node]->next->next}) {
        AllMoves moves(tr, p);
        const nodeptr q = p->next->back;
        const nodeptr r = p->next->next->back;
        // Closes the gap as if p and its subtree were gone; the moves start from this branch.
        hookupDefault(q, r, 1);
        moves.Try(q, moves.TaxaOf(r), true);
        moves.Try(r, moves.TaxaOf(q), true);
        hookupDefault(p->next, q, 1);
        hookupDefault(p->next->next, r, 1);
        allowedMoves += moves.allowedMoves;
        refusedMoves += moves.refusedMoves;
      }
    }
  }
  EXPECT_GT(allowedMoves, 1000);
  EXPECT_GT(refusedMoves, 1000);
}

}  // namespace
}  // namespace tarpan
