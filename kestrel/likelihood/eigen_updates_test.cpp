/*
 * Checks that UpDateCijk gives its sink all parts or none, and that a division with no parts
 * passes even if its data type has no rate matrices. The sink just counts its calls in given_,
 * which adds up over the updates of a test.
 */
#include "kestrel/likelihood/eigen_updates.hpp"

#include <limits>

#include <gmock/gmock.h>

#include "kestrel/likelihood/testing/model_test.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

class UpDateCijkTest : public ModelTest {
 protected:
  UpDateCijkTest() {
    modelSettings[0].dataType = DNA;
    modelSettings[0].numModelStates = 8;
    modelSettings[0].numCijkParts = 2;
    AddParam(PARAM_STATEFREQ, {}, {0.25, 0.25, 0.25, 0.25});
    AddParam(PARAM_SWITCHRATES, {1.0, 1.0});
  }
  Status Update() {
    return UpDateCijk(modelSettings[0], State(),
                      [this](int /*part*/, const EigenSystem& /*system*/) { ++given_; });
  }

  int given_ = 0;
};

TEST_F(UpDateCijkTest, GivesNothingWhenOneMatrixCannotBeDecomposed) {
  AddParam(PARAM_SHAPE, {0.5}, {0.1, 1.9});
  EXPECT_EQ(Update(), NO_ERROR);
  EXPECT_EQ(given_, 2);
  // The first rate is still good and only the second matrix fails, so an unchanged count shows
  // that the first part was held back too.
  AddParam(PARAM_SHAPE, {0.5}, {0.1, std::numeric_limits<KesFlt>::quiet_NaN()});
  EXPECT_EQ(Update(), ERROR);
  EXPECT_EQ(given_, 2);
}

TEST_F(UpDateCijkTest, LeavesDivisionsWithoutEigenSystemsAlone) {
  modelSettings[0].dataType = CONTINUOUS;
  modelSettings[0].numCijkParts = 0;
  EXPECT_EQ(Update(), NO_ERROR);
  modelSettings[0].numCijkParts = 1;
  EXPECT_EQ(Update(), ERROR);
  EXPECT_EQ(given_, 0);
}

}  // namespace
}  // namespace kestrel
