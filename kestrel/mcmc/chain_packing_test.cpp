/*
 * Packs the second chain and unpacks it over the first, within one process and for several models.
 * Afterwards both must have the same prior probability and equal trees, and the rebuilt trees must
 * be consistent in themselves.
 */
#include "kestrel/mcmc/chain_packing.hpp"

#include <gtest/gtest.h>

#include "kestrel/model/state_prior.hpp"
#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

struct ModelCase {
  std::string name, settings;
};
class ChainPackingTest : public KestrelTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(ChainPackingTest, AChainArrivesWhole) {
  ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGT", "c ACGT", "d ACGT", "e ACGT", "f ACGT"}) +
                    GetParam().settings + "\nshowparams;"),
            NO_ERROR)
      << printed;
  // If the chains started out equal, the comparison after the transfer would prove nothing.
  ASSERT_NE(LogPrior(CurrentState(0)), LogPrior(CurrentState(1)));
  UnpackState(PackState(1), 0);
  EXPECT_EQ(LogPrior(CurrentState(0)), LogPrior(CurrentState(1)));
  for (const Param& param : params) {
    if (param.treeIndex < 0) continue;
    EXPECT_TRUE(IsTreeConsistent(param, {0, 0})) << param.name;
    const BinaryTree& tree = GetTree(param, 0, 0);
    const BinaryTree& original = GetTree(param, 1, 0);
    // The loop below indexes both passes with one counter, so a difference in length has to end
    // the test here.
    ASSERT_EQ(tree.allDownPass.size(), original.allDownPass.size());
    for (std::size_t i = 0; i < tree.allDownPass.size(); ++i) {
      EXPECT_EQ(tree.allDownPass[i]->label, original.allDownPass[i]->label);
      // Compares pointers: both trees must refer to the very same calibration.
      EXPECT_EQ(tree.allDownPass[i]->calib, original.allDownPass[i]->calib);
    }
  }
}
// DatedClock calibrates the constraint pair as well as the tip c, and so needs both ways in which
// TakeTree finds a calibration. RateChanges adds lists of events on the branches, and Unrooted has
// a tree without a clock.
INSTANTIATE_TEST_SUITE_P(
    Models, ChainPackingTest,
    testing::Values(
        ModelCase{
            "Unrooted",
            "begin trees;\ntree t=(((a:1,b:2):1,c:3):1,d:4,(e:5,f:6):7);\nend;\nstartvals Tau(1,2)=t V(1,2)=t;"},
        ModelCase{"DatedClock",
                  "constraint pair=a b;\ncalibrate pair=uniform(1,2) c=fixed(0.5);\n"
                  "prset topologypr=constraints(pair) brlenspr=clock:uniform "
                  "nodeagepr=calibrated treeagepr=gamma(3,1) clockvarpr=igr;"},
        ModelCase{"RateChanges", "prset brlenspr=clock:coalescence clockvarpr=cpp;"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
