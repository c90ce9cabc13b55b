/*
 * Runs calibrate commands through the command language and checks both the stored priors and the
 * printed messages. The fixture supplies four taxa and three constraints, two of which can't be
 * calibrated. One test follows priors being set, replaced and removed; the parameterized one
 * checks that a refused command leaves no prior behind.
 */
#include "kestrel/data/calibrate_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::EndsWith;

class CalibrateTest : public KestrelTest {
 protected:
  void SetUp() override {
    // n is negative and so can't be calibrated, and the constraint t4 shares its name with a
    // taxon, which makes that name ambiguous.
    ASSERT_EQ(Execute(DataBlock({"t1 A", "t2 C", "t3 G", "t4 T"}) +
                      "constraint c = 1 2; constraint n negative = 2 3; constraint t4 = 2 3;"),
              NO_ERROR)
        << printed;
  }
};

TEST_F(CalibrateTest, GivesTaxaAndHardConstraintsAPrior) {
  // Three calibrations in one command, with a taxon in the other case and with shortened keywords.
  // 1e200 puts a number of 201 digits before the point into the name.
  ASSERT_EQ(Execute("calibrate T1 = fix(1e200) t2 = uniform(1.5, 2) c=offset(5,0.25);"), NO_ERROR)
      << printed;
  // These references stay bound to the same records, so the checks after the second round of
  // commands read the new contents through them.
  const Calibration& fixed = taxa.tipCalibration[0];
  EXPECT_EQ(fixed.prior, CALIB_FIXED);
  EXPECT_EQ(fixed.age, 1e200);
  const Calibration& uniform = taxa.tipCalibration[1];
  EXPECT_EQ(uniform.prior, CALIB_UNIFORM);
  EXPECT_EQ(uniform.min, 1.5);
  EXPECT_EQ(uniform.max, 2.0);
  const Calibration& offset = constraints.nodeCalibration[0];
  EXPECT_EQ(offset.prior, CALIB_OFFSETEXPONENTIAL);
  EXPECT_EQ(offset.offset, 5.0);
  EXPECT_EQ(offset.lambda, 0.25);
  // Only the end is compared, which leaves out the very long message for T1.
  EXPECT_THAT(printed, EndsWith("   Setting age of taxon 't2' to Uniform(1.50,2.00)\n"
                                "   Setting age of constraint node 'c' to "
                                "Offsetexponential(5.00,0.25)\n"));

  ASSERT_EQ(Execute("calibrate t2 = fixed(3); calibrate c = unconstrained;"), NO_ERROR) << printed;
  // Removing a prior reports the reset but no new age.
  EXPECT_EQ(printed,
            "   Resetting previous calibration for t2\n"
            "   Setting age of taxon 't2' to Fixed(3.00)\n"
            "   Resetting previous calibration for c\n");
  EXPECT_EQ(uniform.prior, CALIB_FIXED);
  // The record is replaced as a whole: the maximum of 2 from the uniform prior must not survive in
  // the fixed one.
  EXPECT_EQ(uniform.max, -1.0);
  EXPECT_EQ(offset.prior, CALIB_UNCONSTRAINED);
}

struct RefusedCase {
  // The message stands without its indent and line end, which the test adds.
  std::string name, command, message;
};
class RefusedCalibrationTest : public CalibrateTest,
                               public testing::WithParamInterface<RefusedCase> {};

TEST_P(RefusedCalibrationTest, LeavesNoPrior) {
  // Gives c a prior first, so that the refused command has something to clear.
  ASSERT_EQ(Execute("calibrate c = fixed(3);"), NO_ERROR) << printed;
  EXPECT_EQ(Execute("calibrate " + GetParam().command), ERROR);
  EXPECT_THAT(printed, EndsWith("   " + GetParam().message + "\n"));
  // Commands for n and t4 are refused while the name is looked up, before any reset, so they say
  // nothing about c.
  if (GetParam().command[0] == 'c') {
    EXPECT_EQ(constraints.nodeCalibration[0].prior, CALIB_UNCONSTRAINED);
    EXPECT_EQ(constraints.nodeCalibration[0].name, "Unconstrained");
  }
}
// In "Unfinished" the number 4 leaves only the closing bracket as the next token, so the semicolon
// is what gets refused. The lambda of 100000 shows that the upper bound itself is excluded.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedCalibrationTest,
    testing::Values(
        RefusedCase{"Order", "c = uniform(20, 10);", "Maximum age must be larger than minimum age"},
        RefusedCase{"SmallLambda", "c = offsetexponential(5, 1e-7);",
                    "Offset exponential lambda parameter must be larger than 0.000001"},
        RefusedCase{"LargeLambda", "c = offsetexponential(5, 100000);",
                    "Offset exponential lambda parameter must be smaller than 100000.000000"},
        RefusedCase{"Keyword", "c = normal(1, 2);", "Invalid calibration prior argument "},
        RefusedCase{"Unfinished", "c = fixed(4;", "Expecting  )"},
        RefusedCase{"NegativeConstraint", "n = fixed(1);",
                    "No taxon or hard constraint named n found. Note that only hard constraint can "
                    "be calibrated."},
        RefusedCase{"TwoNodes", "t4 = fixed(1);",
                    "Both a taxon and a constraint named t4 encountered -- please rename one"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
