/*
 * Checks the comparison on sets small enough to count by hand, through the printed summary and the
 * file of frequency pairs.
 */
#include "tarpan/treesets/split_comparison.hpp"

#include <set>
#include <sstream>

#include "tarpan/records/run_files.hpp"
#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

TEST_F(TreeFilesTest, SplitsAreComparedByTheirFrequencies) {
  TestTree tree({"A", "B", "C", "D", "E"});
  Write("others", "((A,B),C,(D,E));((A,B),D,(C,E));");
  runFiles.tree_file = Path("others");
  // The first file has AB once, AC three times and DE four times, 8 in all. The other has AB
  // twice, DE and CE once, 4 in all.
  EXPECT_THAT(
      Run(tree, compareBips, "((A,B),C,(D,E));((A,C),B,(D,E));((A,C),B,(D,E));((A,C),B,(D,E));"),
      testing::AllOf(HasSubstr("8 4\n"), HasSubstr("Total Bipartitions: 4\n")));
  std::istringstream file(Result("bipartitionFrequencies"));
  // Sorted, since the order of the lines comes from the table's buckets and is not part of what is
  // tested.
  std::multiset<std::string> lines;
  for (std::string line; std::getline(file, line);) lines.insert(line);
  EXPECT_THAT(lines, testing::ElementsAre("0.000000 0.500000", "0.250000 1.000000",
                                          "0.750000 0.000000", "1.000000 0.500000"));

  // The same trees on both sides.
  EXPECT_THAT(Run(tree, compareBips, "((A,B),C,(D,E));((A,B),D,(C,E));"),
              HasSubstr("Pearson: 1.000000 "));
}

}  // namespace
}  // namespace tarpan
