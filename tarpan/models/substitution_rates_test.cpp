/*
 * Checks the start rates for each kind of data. StartRates builds a partition without characters,
 * lets the test choose a model, and then runs the same steps as a real start: symmetries first,
 * rates after.
 */
#include "tarpan/models/substitution_rates.hpp"

#include <functional>

#include <gmock/gmock.h>

#include "tarpan/models/pair_models.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

// The start rates of a partition that needs no characters.
std::vector<double> StartRates(SmallPartition partition,
                               const std::function<void(treeInstance&)>& set) {
  OneThread threads;
  partition.rows = {"", "", ""};
  treeInstance tr = MakeSmallData(threads, {partition});
  set(tr);
  // Comes after `set`, which may choose the pair model, and before initRateMatrix, which reads the
  // symmetry classes.
  setupSecondaryStructureSymmetries(tr);
  initRateMatrix(tr);
  return tr.partitionData[0].substitutionRates;
}

TEST(SubstitutionRatesTest, StartRelativeToTheLastOne) {
  const auto keep = [](treeInstance&) {};
  EXPECT_THAT(StartRates({BINARY_DATA}, keep), ElementsAre(1.0));
  EXPECT_THAT(StartRates({DNA_DATA}, keep), ElementsAre(0.5, 0.5, 0.5, 0.5, 0.5, 1.0));
  const std::vector<double> protein =
      StartRates({AA_DATA}, [](treeInstance& tr) { tr.partitionData[0].protModels = GTR; });
  // The first and the last rate of WAG; dividing by the last gives about 1.75.
  EXPECT_THAT(protein.front(), DoubleEq(55.1571 / 31.473));
  EXPECT_EQ(protein.back(), 1.0);
}

// Five states have ten rates. The first four belong to state 0 and its distances 1 to 4, the next
// three to state 1, and so on.
TEST(SubstitutionRatesTest, GrowWithTheDistanceOfOrderedStates) {
  const SmallPartition partition{GENERIC_32, {}, 5};
  EXPECT_THAT(
      StartRates(partition, [](treeInstance& tr) { tr.multiStateModel = ORDERED_MULTI_STATE; }),
      ElementsAre(1, 2, 3, 4, 1, 2, 3, 1, 2, 1));
  EXPECT_THAT(StartRates(partition, [](treeInstance& tr) { tr.multiStateModel = MK_MULTI_STATE; }),
              testing::Each(1.0));
}

TEST(SubstitutionRatesTest, FollowTheClassesOfPairs) {
  const auto choose = [](int secondaryModel) {
    return [=](treeInstance& tr) { tr.secondaryModel = secondaryModel; };
  };
  // The rates at places 2, 8 and 9 share the class of the last one and so start at 1 with it.
  EXPECT_THAT(StartRates({SECONDARY_DATA_6}, choose(1)),  // S6B
              ElementsAre(.5, .5, 1, .5, .5, .5, .5, .5, 1, 1, .5, .5, .5, .5, 1));
  // Places 1 and 7 are exchanges that this model rules out, so they are 0 instead of 0.5.
  EXPECT_THAT(StartRates({SECONDARY_DATA_6}, choose(3)),  // S6D
              ElementsAre(.5, 0, 1, .5, .5, .5, .5, 0, 1, 1, .5, .5, .5, .5, 1));
  EXPECT_THAT(StartRates({SECONDARY_DATA_6}, choose(0)).front(), 0.5);
}

}  // namespace
}  // namespace tarpan
