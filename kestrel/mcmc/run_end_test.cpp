/*
 * Feeds typed answers to RunEnd and checks numGen, isOver and the printed text. The fixture's Run
 * puts a file in the place of stdin and, like the run loop, calls the service only when it is due.
 * Changes to numGen carry over from one call to the next within a test.
 */
#include "kestrel/mcmc/run_end.hpp"

#include <cstdio>
#include <limits>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class RunEndTest : public common::ProgramTest {
 protected:
  // Both are global and would otherwise reach the next test.
  ~RunEndTest() override {
    settings = {};
    chainParams = {};
  }

  // What a service does in the generation when `input` is typed.
  void Run(int generation, const std::string& input) {
    Write("input", input);
    ASSERT_NE(std::freopen((Folder() / "input").c_str(), "r", stdin), nullptr);
    RunEnd end(run_);
    testing::internal::CaptureStdout();
    if (end.IsDue(generation)) {
      EXPECT_EQ(end.Run(generation), NO_ERROR);
    }
    printed_ = testing::internal::GetCapturedStdout();
  }

  ActiveRun run_;
  std::string printed_;
};

TEST_F(RunEndTest, GoesOnAsLongAsTheUserWants) {
  chainParams.numGen = 100;
  // Generation 99 isn't the last, so the waiting answer is never read.
  Run(99, "yes\n5\n");
  EXPECT_EQ(printed_, "");
  // Refuses -5 and "many", then takes 50 despite the blank before it: 100 + 50 = 150.
  Run(100, "yes\n-5\nmany\n 50\n");
  EXPECT_EQ(chainParams.numGen, 150);
  EXPECT_THAT(printed_, HasSubstr("      Additional number of generations: "
                                  "      Number must be greater than or equal to 0: "));
  Run(150, "no\n");
  Run(150, "yes\n");  // then the input ends
  EXPECT_EQ(chainParams.numGen, 150);
  settings.autoClose = YES;
  Run(150, "yes\n50\n");
  EXPECT_EQ(chainParams.numGen, 150);
}

TEST_F(RunEndTest, RefusesMoreGenerationsThanItCanCount) {
  constexpr int kMost = std::numeric_limits<int>::max();
  chainParams.numGen = kMost - 10;
  // Just 10 more fit into an int, so the first two numbers are refused and the third reaches the
  // limit exactly.
  Run(chainParams.numGen, "yes\n3000000000\n11\n10\n");
  EXPECT_EQ(chainParams.numGen, kMost);
  EXPECT_THAT(printed_, EndsWith("      Number must be smaller than or equal to 10: \n"));
}

TEST_F(RunEndTest, TheStopRuleNeedsNoAnswer) {
  run_.hasReachedStopVal = YES;
  Run(50, "");
  // Without the stop rule, the reached value has no effect.
  EXPECT_FALSE(run_.isOver);
  chainParams.stopRule = YES;
  Run(50, "");
  EXPECT_TRUE(run_.isOver);
  EXPECT_EQ(printed_, "\n   Analysis stopped because convergence diagnostic hit stop value.\n");
}

}  // namespace
}  // namespace kestrel
