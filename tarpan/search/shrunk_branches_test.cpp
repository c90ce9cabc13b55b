/*
 * Builds a tree of four taxa whose middle can settle in a good or a poor place, depending on the
 * lengths the fit starts from. The move has to leave the good place alone and find the way out of
 * the poor one.
 */
#include "tarpan/search/shrunk_branches.hpp"

#include <cstddef>
#include <vector>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/site_shares.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

// Taxa 1 and 2 are similar, 3 and 4 are equal, and the tree is ((1,3),(2,4)). Its middle fits best
// near the equal ones.
TEST(ShrunkBranchesTest, LetTheMiddleOfATreeMoveToOtherTaxa) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(
      threads, {.taxa = 4, .patterns = 200, .gaps = 0.0, .minBranch = 0.3, .maxBranch = 0.3});
  auto& patterns = tr.cdta.tipPatterns;
  for (std::size_t i = 0; i < patterns[1].size(); ++i) {
    // Taxon 2 keeps its own data only at every eighth pattern, from 0 on.
    if (i % 8 != 0) patterns[2][i] = patterns[1][i];
  }
  patterns[4] = patterns[3];
  threadFixModelIndices(tr);
  // Sets all five lengths anew, so each call is independent of what was fitted before. Values near
  // 1 are short branches: the middle starts close to the pair that gets 0.95.
  const auto fit = [&](double similar, double equal) {
    const nodeptr p = tr.nodep[5], q = tr.nodep[6];
    hookup(p, q, std::vector{0.99});
    hookup(p->next, tr.nodep[1], std::vector{similar});
    hookup(p->next->next, tr.nodep[3], std::vector{equal});
    hookup(q->next, tr.nodep[2], std::vector{similar});
    hookup(q->next->next, tr.nodep[4], std::vector{equal});
    evaluateGenericInitrav(tr, tr.start);
    treeEvaluate(tr, 1.0);
    return tr.likelihood;
  };
  const double highest = fit(0.3, 0.95);
  EXPECT_FALSE(MoveShrunkNodes(tr));
  // Makes sure that the poor start really gets stuck; otherwise the next check would show nothing.
  ASSERT_LT(fit(0.95, 0.3), highest - 50.0);
  EXPECT_TRUE(MoveShrunkNodes(tr));
  EXPECT_NEAR(tr.likelihood, highest, 0.1);
  const double after = tr.likelihood;
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), after, 1e-6);
}

}  // namespace
}  // namespace tarpan
