/*
 * Checks the supports drawn on a small tree, in both output files, and the refusal of a file with
 * two trees to draw on.
 */
#include "tarpan/treesets/supports.hpp"

#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class SupportsTest : public TreeFilesTest {
 protected:
  // Writes the tree to draw on and returns an analysis with the arguments that Run passes. The
  // path is held by value, as the lambda outlives this call.
  auto DrawOn(const std::string& best) {
    Write("best", best);
    return
        [path = Path("best")](treeInstance& tr, const std::string& trees, const analysisDef& adef) {
          calcBipartitions(tr, adef, path, trees);
        };
  }
  TestTree tree_{{"A", "B", "C", "D", "E"}};
};

TEST_F(SupportsTest, CountTheTreesWithEachBranch) {
  // A and B are together in one tree of three, 33 percent, and D and E in all. The two branches at
  // the root of the input become one, of length 3 + 0.5 = 3.5.
  Run(tree_, DrawOn("((A:1,B:2):3,(C:4,(D:5,E:6):7):0.5);"),
      "((A,B),C,(D,E));((A,C),B,(D,E));(B,(A,C),(D,E));");
  EXPECT_EQ(Result("bipartitions"),
            "(((A:1.00000000000000000000,B:2.00000000000000000000)33:3.50000000000000000000,"
            "C:4.00000000000000000000)100:7.00000000000000000000,"
            "D:5.00000000000000000000,E:6.00000000000000000000);\n");
  EXPECT_THAT(Result("bipartitionsBranchLabels"), HasSubstr(":3.50000000000000000000[33]"));
}

TEST_F(SupportsTest, WantASingleTreeToDrawOn) {
  EXPECT_THAT(RunRefused(tree_, DrawOn("((A:1,B:1):1,C:1,(D:1,E:1):1);(A:1,B:1,C:1);"), "(A,B,C);"),
              HasSubstr("must hold exactly one tree, but there are 2"));
}

}  // namespace
}  // namespace tarpan
