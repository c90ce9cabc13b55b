#include "tarpan/trees/random_tree.hpp"

#include <cstdlib>
#include <set>

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

TEST(RandomTreeTest, ReachesEveryTopology) {
  std::srand(1);
  std::set<std::string> topologies;  // of t1 to t5, seen from t1
  TestTree tree(5);
  for (int seed = 1; seed < 400; ++seed) {
    tree.MakeRandom(seed);
    // Written in a way that doesn't depend on the order of siblings.
    const auto text = [&](const auto& self, nodeptr p) -> std::string {
      if (p->number <= 5) return std::to_string(p->number);
      const std::string left = self(self, p->next->back), right = self(self, p->next->next->back);
      return "(" + std::min(left, right) + std::max(left, right) + ")";
    };
    topologies.insert(text(text, tree.tr.nodep[1]->back));
  }
  EXPECT_EQ(topologies.size(), 15U);
}

TEST(RandomTreeTest, WantsASeed) {
  TestTree tree(5);
  testing::internal::CaptureStdout();
  EXPECT_THROW(tree.MakeRandom(0), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::HasSubstr("random number seed with \"-p\""));
}

}  // namespace
}  // namespace tarpan
