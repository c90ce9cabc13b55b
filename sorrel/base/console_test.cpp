/*
 * Checks that the console functions return or throw, but don't block, when nobody attends.
 */
#include "sorrel/base/console.hpp"

#include <array>

#include <gtest/gtest.h>
#include <unistd.h>

namespace sorrel {
namespace {

// Standard input is a pipe that stays open and silent.
class UnattendedConsoleTest : public testing::Test {
 protected:
  UnattendedConsoleTest() {
    EXPECT_EQ(pipe(pipe_.data()), 0);
    dup2(pipe_[0], STDIN_FILENO);
    console.isAttended = false;
  }
  ~UnattendedConsoleTest() override {
    console = {};
    dup2(input_, STDIN_FILENO);
    for (const int end : {input_, pipe_[0], pipe_[1]}) close(end);
  }
  // Saved before the constructor's body puts the pipe in its place, so that the destructor can
  // restore it.
  int input_ = dup(STDIN_FILENO);
  std::array<int, 2> pipe_{};
};

TEST_F(UnattendedConsoleTest, NeverWaits) {
  EXPECT_FALSE(WaitForKey());
  EXPECT_THROW(Refuse("no"), RunEnd);
  EXPECT_EQ(ReportRunEnd(RunEnd(RunEnd::Kind::kWaitForKey, "no")), 1);
  // The open write end means no end of file, so this throws once HasInput has waited its second.
  EXPECT_THROW(Getstring_Stdin(), RunEnd);
}

TEST_F(UnattendedConsoleTest, TakesAnAnswerThatWasProvided) {
  ASSERT_EQ(write(pipe_[1], "rates.txt\n", 10), 10);
  EXPECT_EQ(Getstring_Stdin(), "rates.txt");
}

}  // namespace
}  // namespace sorrel
