/*
 * Checks how BlockOf divides chains and that ResetChainIds undoes the effect of swaps. Both tests
 * stay within one process; the first merely sets the number of processes that BlockOf calculates
 * with.
 */
#include "kestrel/mcmc/chain_distribution.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/processes.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

class ChainDistributionTest : public KestrelTest {
 protected:
  // A process count of 3 left behind would make later tests exchange messages with processes that
  // don't exist.
  ~ChainDistributionTest() override { processes = {}; }
};

TEST_F(ChainDistributionTest, BlocksFollowEachOther) {
  chainStates.numGlobalChains = 8;
  processes.num_procs = 3;
  std::vector<std::pair<int, int>> blocks;
  for (int i = 0; i < 3; ++i) blocks.emplace_back(BlockOf(i).first, BlockOf(i).count);
  // 8 chains on 3 processes leave 2 over, so the first two blocks get 3 chains and the last one 2.
  EXPECT_THAT(blocks, testing::ElementsAre(std::pair(0, 3), std::pair(3, 3), std::pair(6, 2)));
}

TEST_F(ChainDistributionTest, ChainsReturnToTheirSlots) {
  chainParams.numRuns = 1;
  chainParams.numChains = 3;
  ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGT", "c ACGT", "d ACGT"}) + "lset rates=gamma;"),
            NO_ERROR);
  const auto shape = [](int slot, int copy) -> KesFlt& {
    return GetParamVals(*modelSettings[0].shape, slot, copy)[0];
  };
  // The chains 2, 0 and 1, each with its number in the current copy.
  chainStates.chainId = {2, 0, 1};
  for (const int slot : {0, 2}) ChainCopies(slot).Begin();
  for (int slot = 0; slot < 3; ++slot) {
    // Looked up after Begin, so that the numbers land in the copy that PackState reads.
    const int copy = chainStates.state[slot];
    shape(slot, copy) = chainStates.chainId[slot];
    GetTreeFromIndex(0, slot, copy).nodes[0].length = chainStates.chainId[slot];
  }
  ResetChainIds();
  EXPECT_THAT(chainStates.chainId, testing::ElementsAre(0, 1, 2));
  EXPECT_THAT(chainStates.state, testing::Each(0));
  for (int chain = 0; chain < 3; ++chain) {
    // The value that marked chain 2 started in slot 0 and must now be in slot 2, in copy 0;
    // likewise for the tree's branch length.
    EXPECT_EQ(shape(chain, 0), chain);
    EXPECT_EQ(GetTreeFromIndex(0, chain, 0).nodes[0].length, chain);
  }
}

}  // namespace
}  // namespace kestrel
