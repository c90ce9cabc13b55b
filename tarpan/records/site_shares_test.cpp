/*
 * Deals two partitions out to three threads and checks what each thread's share then holds. The
 * runner calls the job for thread 0, 1 and 2 in turn on the calling thread, so the result is the
 * same on each run. The tree gets just the fields that the test sets by hand before
 * threadFixModelIndices builds the shares.
 */
#include "tarpan/records/site_shares.hpp"

#include <gmock/gmock.h>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;

class SeveralShares : public OneThread {  // does the work of three threads, one after the other
 public:
  int Threads() const override { return 3; }
  void Run(const Job& job) override {
    for (int thread = 0; thread < Threads(); ++thread) job(thread);
  }
};

TEST(SiteSharesTest, DealOutThePatternsOfEveryPartitionInTurn) {
  SeveralShares threads;
  treeInstance tr(threads);
  tr.mxtips = 2;
  tr.innerVectorCount = 2;
  tr.partitionData.resize(2);
  tr.partitionData[0].lower = 0;
  tr.partitionData[0].upper = 2;
  tr.partitionData[1].lower = 2;
  tr.partitionData[1].upper = 7;
  tr.cdta.endsite = 7;
  // Pattern i weighs 10 + i, so an expected weight names its pattern: 13 and 16 are patterns 3 and
  // 6.
  tr.cdta.patternWeight = {10, 11, 12, 13, 14, 15, 16};
  tr.cdta.tipPatterns = {{}, {1, 2, 4, 8, 15, 1, 2}, {8, 8, 8, 8, 8, 15, 15}};
  threadFixModelIndices(tr);

  EXPECT_THAT(tr.shares[0].partitions[0].weights, ElementsAre(10));
  EXPECT_THAT(tr.shares[1].partitions[0].weights, ElementsAre(11));
  EXPECT_EQ(tr.shares[2].partitions[0].width, 0);
  EXPECT_THAT(tr.shares[0].partitions[1].weights, ElementsAre(13, 16));
  EXPECT_THAT(tr.shares[1].partitions[1].weights, ElementsAre(14));
  EXPECT_THAT(tr.shares[2].partitions[1].weights, ElementsAre(12, 15));

  const PartitionSites& sites = tr.shares[2].partitions[1];  // patterns 2 and 5
  EXPECT_THAT(sites.tipCodes, ElementsAre(4, 1, 8, 15));
  EXPECT_EQ(sites.gapBits[1], 0U);
  // Tip 2 has codes 8 and 15 here; only site 1 is undetermined, which sets bit 1.
  EXPECT_EQ(sites.gapBits[2], 2U);
}

}  // namespace
}  // namespace tarpan
