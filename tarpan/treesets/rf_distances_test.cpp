/*
 * Runs the distances on small sets of trees with five taxa and compares console output and result
 * file. The cases are plain and weighted distances, labels that can't serve as supports, and input
 * that ends the run with a message.
 */
#include "tarpan/treesets/rf_distances.hpp"

#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;
using testing::Not;

class RfDistancesTest : public TreeFilesTest {
 protected:
  TestTree tree_{{"A", "B", "C", "D", "E"}};
};

TEST_F(RfDistancesTest, CountSplitsOfOneTreeOnly) {
  // Trees 0 and 1 share AB, trees 1 and 2 share CD, and trees 0 and 2 share nothing. Of at most 4
  // that gives 2, 2 and 4, on average 8 / 4 / 3.
  EXPECT_THAT(Run(tree_, computeRF, "((A,B),C,(D,E));((A,B),E,(C,D));((A,E),B,(C,D));"),
              HasSubstr("Average relative RF in this set: 0.666667\n\n"
                        "File containing all 3 pair-wise RF distances written to file "));
  EXPECT_EQ(Result("RF-Distances"), "0 1: 2 0.500000\n0 2: 4 1.000000\n1 2: 2 0.500000\n");
}

// The trees share AB, with support 90 and 70. Only the first has DE (50), only the second CD (20):
// 50 + 20 for these, and 20 for the shared one, once for each tree.
TEST_F(RfDistancesTest, AreWeightedBySupport) {
  EXPECT_THAT(Run(tree_, computeRF, "((A,B)90,C,(D,E)50);((A,B)70,E,(C,D)20);"),
              HasSubstr("Average relative WRF2 in this set: 0.275000\n"));
  EXPECT_EQ(Result("RF-Distances"), "0 1: 2 0.500000, 0.700000 0.175000, 1.100000 0.275000\n");
}

TEST_F(RfDistancesTest, DoWithoutSupportsThatArentWholeNumbers) {
  // The supports of the first tree are stored before 0.95 turns up in the second, and must not
  // lead to weighted columns.
  EXPECT_THAT(Run(tree_, computeRF, "((A,B)90,C,(D,E)50);((A,B)1,E,(C,D)0.95);"),
              testing::AllOf(HasSubstr("WARNING"), Not(HasSubstr("WRF"))));
  EXPECT_EQ(Result("RF-Distances"), "0 1: 2 0.500000\n");
}

TEST_F(RfDistancesTest, RefuseHalfASetOfSupports) {
  EXPECT_THAT(RunRefused(tree_, computeRF, "((A,B)90,C,(D,E)50);((A,B)90,C,(D,E));"),
              HasSubstr("support values on 1 of its 2 inner branches"));
  EXPECT_THAT(RunRefused(tree_, computeRF, "((A,B),C,(D,E));"), HasSubstr("at least two trees"));
}

TEST_F(RfDistancesTest, NameATaxonThatTheFirstTreeLacks) {
  EXPECT_THAT(RunRefused(tree_, computeRF, "((A,B),C,(D,E));((A,C),B,(D,(E,X)));"),
              HasSubstr("Cannot find tree species: X\n"));
}

}  // namespace
}  // namespace tarpan
