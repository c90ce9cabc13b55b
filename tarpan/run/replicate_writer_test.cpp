/*
 * Replicates are handed to a writer out of order, or with units that it didn't know when it was
 * made, and the text of the tree file is compared. What the writer prints to the console is
 * captured to keep the test output short.
 */
#include "tarpan/run/replicate_writer.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

class ReplicateWriterTest : public common::FolderTest {
 protected:
  // The file names are global, so they are reset, or a later test would find paths into this
  // folder.
  ~ReplicateWriterTest() override { runFiles = {}; }
};

TEST_F(ReplicateWriterTest, WritesTheTreesInTheirOrder) {
  runFiles.bootstrapFileName = Path("trees");
  TestTree tree(4);
  tree.adef.rapidBootstrapSeed = 1;
  tree.adef.numberOfRuns = 3;
  tree.Read("((t1,t2),t3,t4);");
  ReplicateWriter writer(tree.tr, tree.adef);
  testing::internal::CaptureStdout();
  const auto add = [&](int number, const std::string& newick) {
    tree.Read(newick);
    writer.Add(number, tree.tr, 0.0, 10);
  };
  // Number 0 is still due, so number 1 has to wait and there isn't even a file yet.
  add(1, "((t1,t3),t2,t4);");
  EXPECT_FALSE(Exists("trees"));
  add(0, "((t1,t2),t3,t4);");
  EXPECT_EQ(writer.Count(), 2);
  EXPECT_FALSE(writer.HasEnough());
  add(2, "((t1,t4),t2,t3);");
  // With three runs the writer has enough once number 2 is written. Number 3 stays in its map, and
  // the file keeps three lines.
  add(3, "((t1,t4),t2,t3);");  // one too many
  testing::internal::GetCapturedStdout();
  EXPECT_TRUE(writer.HasEnough());
  EXPECT_EQ(Read("trees"), "(t4,(t1,t2),t3);\n(t4,(t1,t3),t2);\n(t3,(t1,t4),t2);\n");
}

// The writer is there before the first replicate has a model.
TEST_F(ReplicateWriterTest, TakesLengthsInTheUnitsOfTheReplicate) {
  runFiles.bootstrapFileName = Path("trees");
  TestTree tree(3);
  tree.adef.rapidBootstrapSeed = 1;
  tree.adef.bootstrapBranchLengths = true;
  tree.tr.numBranches = 2;
  tree.tr.multiBranch = true;
  buildNodeRecords(tree.tr);
  // The writer copies the tree with these values. The ones set below reach it only through Add,
  // along with the replicate.
  tree.tr.fracchanges = tree.tr.partitionContributions = {-1.0, -1.0};
  tree.Read("(t1,t2,t3);");
  ReplicateWriter writer(tree.tr, tree.adef);
  for (treeNode& node : tree.tr.storage.nodes) node.z[0] = node.z[1] = std::exp(-0.25);
  tree.tr.fracchanges = {1.0, 3.0};
  tree.tr.partitionContributions = {0.5, 0.5};
  tree.tr.coveredPartitions = {0, 1, 3, 3};
  testing::internal::CaptureStdout();
  writer.Add(0, tree.tr, 0.0, 10);
  testing::internal::GetCapturedStdout();
  EXPECT_EQ(
      Read("trees"),
      "(t3:0.25000000000000000000,t1:0.25000000000000000000,t2:0.25000000000000000000):0.0;\n");
}

}  // namespace
}  // namespace tarpan
