#include "kestrel/model/analysis_setup.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class SetUpAnalysisTest : public KestrelTest {
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGA", "cat AGGC", "dog ACTT"})), NO_ERROR)
        << printed;
  }
};

TEST_F(SetUpAnalysisTest, FollowsDeletedTaxa) {
  taxa.outGroupNum = 2;
  taxa.taxaInfo[0].isDeleted = YES;
  SetLocalTaxa();
  EXPECT_THAT(localTaxa.localTaxonNames, ElementsAre("bat", "cat", "dog"));
  EXPECT_EQ(localTaxa.localTaxonCalibration[2], &taxa.tipCalibration[3]);
  EXPECT_EQ(localTaxa.localOutGroup, 1);
  taxa.taxaInfo[2].isDeleted = YES;
  SetLocalTaxa();
  EXPECT_EQ(localTaxa.localOutGroup, 0);
}

TEST_F(SetUpAnalysisTest, FailureLeavesNothingOfTheFormerAnalysis) {
  ASSERT_TRUE(analysis.setUpAnalysisSuccess);
  taxa.taxaInfo[0].isDeleted = taxa.taxaInfo[1].isDeleted = taxa.taxaInfo[2].isDeleted = YES;
  testing::internal::CaptureStdout();
  EXPECT_EQ(SetUpAnalysis(settings.globalSeed), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("   There must be at least two included taxa, now there is only one\n"));
  EXPECT_FALSE(analysis.setUpAnalysisSuccess);
  EXPECT_TRUE(params.empty() && moves.empty() && compressedData.compMatrix.empty());
  EXPECT_EQ(numTrees(), 0);
  EXPECT_EQ(modelParams.size(), 1);

  taxa.taxaInfo[0].isDeleted = taxa.taxaInfo[1].isDeleted = NO;
  EXPECT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
}

}  // namespace
}  // namespace kestrel
