/*
 * Checks how GetRate picks and multiplies values by division, and which messages SetProteinQMatrix
 * gives when it refuses its input.
 */
#include "kestrel/likelihood/rate_matrices.hpp"

#include <gmock/gmock.h>

#include "kestrel/likelihood/testing/model_test.hpp"

namespace kestrel {
namespace {

class GetRateTest : public ModelTest {
 protected:
  GetRateTest() : ModelTest(3) {}
};

TEST_F(GetRateTest, MultipliesTheRatesOfTheDivision) {
  AddParam(PARAM_RATEMULT, {0.5, 2.0}, {1, 1, 1, 1}, {0, 2});
  EXPECT_EQ(GetRate(modelSettings[0], State()), 0.5);
  EXPECT_EQ(GetRate(modelSettings[2], State()), 2.0);
  // Division 2 is second in this list as well, so its rate is 2.0 * 3.0.
  AddParam(PARAM_GENETREERATE, {0.25, 3.0}, {}, {1, 2});
  EXPECT_EQ(GetRate(modelSettings[2], State()), 6.0);
  AddParam(PARAM_RATEMULT, {1.0}, {}, {0, 1, 2});  // fixed, one value for all
  EXPECT_EQ(GetRate(modelSettings[1], State()), 0.25);
}

using ProteinMatrixTest = ModelTest;

TEST_F(ProteinMatrixTest, RefusesWhatIsNoAminoAcidModel) {
  DoubleMatrix q(20);
  DoubleMatrix tooSmall(4);
  // Must be neither a built-in matrix nor the equal or GTR model. The second call never gets as
  // far as the model, as the size is tested first.
  modelSettings[0].aaModelId = 12;
  testing::internal::CaptureStdout();
  EXPECT_EQ(SetProteinQMatrix(q, modelSettings[0], State(), 1.0), ERROR);
  EXPECT_EQ(SetProteinQMatrix(tooSmall, modelSettings[0], State(), 1.0), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   ERROR: Don't understand which amino acid model is needed\n"
            "   ERROR: There should be 20 or 40 states for the aa model\n");
}

}  // namespace
}  // namespace kestrel
