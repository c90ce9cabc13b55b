/*
 * Checks the refusals and warnings for partitions and outgroups. Refuse shows up here as a thrown
 * RunEnd, and its message is read from the captured standard output.
 */
#include "tarpan/run/data_checks.hpp"

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

partitionInfo MakeProteinPartition(const std::string& name, int table) {
  partitionInfo partition;
  partition.dataType = AA_DATA;
  partition.protModels = table;
  partition.partitionName = name;
  return partition;
}

TEST(CheckPartitionsTest, RefusesFixedProteinTablesBesideFreeOnes) {
  TestTree tree(4);
  // The third partition isn't protein and must stay out of the list, so "exiting" has to follow
  // directly after partition b.
  tree.tr.partitionData = {MakeProteinPartition("a", GTR), MakeProteinPartition("b", WAG),
                           partitionInfo{}};
  testing::internal::CaptureStdout();
  EXPECT_THROW(CheckPartitions(tree.tr), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("The following partitions do not use GTR:\nPartition b\nexiting ...\n"));
}

TEST(CheckPartitionsTest, WarnsWhenFreeProteinRatesAreNotFitted) {
  TestTree tree(4);
  tree.tr.partitionData = {MakeProteinPartition("a", GTR), MakeProteinPartition("b", GTR_UNLINKED)};
  testing::internal::CaptureStdout();
  // Must return normally: a mixture of the two free kinds is allowed.
  CheckPartitions(tree.tr);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("will keep their start values"));
}

TEST(FindOutgroupsTest, WantsTheExactNames) {
  TestTree tree({"A", "B", "C", "D"});
  tree.tr.outgroupNames = {"D", "B"};
  FindOutgroups(tree.tr);
  // Taxa are numbered from 1, and the result follows the order of the names, not that of the taxa:
  // D is 4 and B is 2.
  EXPECT_THAT(tree.tr.outgroupNumbers, ElementsAre(4, 2));
  // Differs from a taxon by case only, which is enough to be refused.
  tree.tr.outgroupNames = {"b"};
  testing::internal::CaptureStdout();
  EXPECT_THROW(FindOutgroups(tree.tr), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("outgroup name \"b\" you"));
}

}  // namespace
}  // namespace tarpan
