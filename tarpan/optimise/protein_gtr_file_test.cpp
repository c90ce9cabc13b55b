/*
 * Runs the writer and the name check on two small protein partitions, p1 and p2, and looks at the
 * files, the console text and the thrown RunEnd. The fixture points the global runFiles at the
 * test's own folder and clears it afterwards, so that no test sees the paths of another.
 */
#include "tarpan/optimise/protein_gtr_file.hpp"

#include <sstream>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class ProteinGtrFileTest : public common::ProgramTest {
 protected:
  void SetUp() override {
    runFiles = {};
    runFiles.workdir = Folder().string() + '/';
    runFiles.run_id = "x";
  }
  void TearDown() override { runFiles = {}; }

  treeInstance MakeProteins(int protModel) {
    treeInstance tr = MakeSmallData(threads_, {{AA_DATA, {"ARND"}}, {AA_DATA, {"CQEG"}}});
    // Has to come before initModel, which sets the partitions up for the model that they name.
    for (partitionInfo& partition : tr.partitionData) partition.protModels = protModel;
    initModel(tr, {});
    return tr;
  }

 private:
  OneThread threads_;
};

TEST_F(ProteinGtrFileTest, HoldsTheSymmetricMatrixAndTheFrequencies) {
  const treeInstance tr = MakeProteins(GTR);
  testing::internal::CaptureStdout();
  printAAmatrix(tr, 12.5);
  // The text is checked for p2 and the file for p1, so both partitions must have been handled.
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("\nPrinted linked AA GTR matrix that achieved an overall improvement of "
                        "12.500000 log likelihood units for partition p2 to file "));
  std::istringstream file(Read("Tarpan_proteinGTRmodel.x_Partition_p1"));
  std::vector<double> values;
  for (double value = 0.0; file >> value;) values.push_back(value);
  // 20 rows of 20 and one row of 20 frequencies. An assertion, because the indices below reach up
  // to 400.
  ASSERT_EQ(values.size(), 420U);
  EXPECT_EQ(values[1], tr.partitionData[0].substitutionRates[0]);
  // Row 19, column 18 lies below the diagonal, so this is the mirrored copy of the last of the 190
  // rates.
  EXPECT_EQ(values[19 * 20 + 18], 1.0);  // V to Y
  EXPECT_EQ(values[5 * 20 + 2], values[2 * 20 + 5]);
  EXPECT_EQ(values[21], 0.0);
  EXPECT_EQ(values[400], tr.partitionData[0].frequencies[0]);
}

TEST_F(ProteinGtrFileTest, IsOnlyForEstimatedMatrices) {
  printAAmatrix(MakeProteins(WAG), 1.0);
  EXPECT_FALSE(Exists("Tarpan_proteinGTRmodel.x_Partition_p1"));
}

TEST_F(ProteinGtrFileTest, CantServeTwoMatrices) {
  treeInstance tr = MakeProteins(GTR_UNLINKED);
  // Must pass while the names differ; so the exception below comes from the new name alone.
  CheckProteinGtrNames(tr);
  tr.partitionData[1].partitionName = "p1";
  EXPECT_THROW(CheckProteinGtrNames(tr), RunEnd);
  for (partitionInfo& partition : tr.partitionData) partition.protModels = GTR;
  testing::internal::CaptureStdout();
  CheckProteinGtrNames(tr);  // it is the same matrix
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("several protein partitions have the name p1."));
}

}  // namespace
}  // namespace tarpan
