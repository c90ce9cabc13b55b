/*
 * Checks, on a block of three slots with rows of five values, that views of different slots and
 * copies don't overlap and that rearranging slots carries their values along.
 */
#include "kestrel/records/params.hpp"

#include <array>

#include <gtest/gtest.h>

#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

class ParamsTest : public testing::Test {
 protected:
  // Element 0 stays outside the parameter: its value is element 1, its sub-values 2 to 4.
  ParamsTest() {
    chainStates.paramValues.Allocate(3, 5);
    shape_.valuesAt = 1;
    shape_.nValues = 1;
    shape_.nSubValues = 3;
  }
  // chainStates is global, so it is emptied for the next test.
  ~ParamsTest() override { chainStates = {}; }

  Param shape_;
};

TEST_F(ParamsTest, EveryChainAndStateHasValuesOfItsOwn) {
  for (int chain = 0; chain < 3; ++chain) {
    for (int state = 0; state < 2; ++state) {
      GetParamVals(shape_, chain, state)[0] = 10 * chain + state;
      GetParamSubVals(shape_, chain, state)[2] = 100 + 10 * chain + state;
    }
  }
  EXPECT_EQ(GetParamVals(shape_, 2, 1)[0], 21);
  EXPECT_EQ(GetParamVals(shape_, 1, 0)[0], 10);
  EXPECT_EQ(GetParamSubVals(shape_, 1, 1)[2], 111);
  // The last sub-value: 1 + 1 + 2 = 4.
  EXPECT_EQ(chainStates.paramValues.Row(1, 1)[4], 111);
}

TEST_F(ParamsTest, ChainsKeepTheirRowsWhenTheirNumberChanges) {
  GetParamVals(shape_, 2, 1)[0] = 7.5;
  // Old slot 2 moves to slot 3, and slot 2 itself comes back zeroed.
  chainStates.paramValues.Rearrange(std::array{0, -1, -1, 2});
  EXPECT_EQ(GetParamVals(shape_, 3, 1)[0], 7.5);
  EXPECT_EQ(GetParamVals(shape_, 2, 1)[0], 0.0);
}

}  // namespace
}  // namespace kestrel
