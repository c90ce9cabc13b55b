/*
 * Runs common command line tools through RunProgram to check arguments, output, folder and status.
 * The tools have to be on the PATH.
 */
#include "common/outside_program.hpp"

#include <gtest/gtest.h>

namespace common {
namespace {

// printf repeats its format for each argument, so the empty one shows as the second '|' at the
// end.
TEST(RunProgramTest, HandsOverArgumentsAsTheyStandAndKeepsTheOutput) {
  const ProgramEnd end =
      RunProgram({"printf", "%s|", "a b", "$(echo c); 'd'", ""}, ProgramOutput::kKept);
  EXPECT_TRUE(end.Succeeded());
  EXPECT_EQ(end.output, "a b|$(echo c); 'd'||");
}

TEST(RunProgramTest, RunsInTheGivenFolder) {
  EXPECT_EQ(RunProgram({"pwd"}, ProgramOutput::kKept, "/").output, "/\n");
}

TEST(RunProgramTest, TellsAFailureFromAMissingProgram) {
  const ProgramEnd failed = RunProgram({"sh", "-c", "exit 3"});
  EXPECT_TRUE(failed.started);
  EXPECT_EQ(failed.status, 3);
  // The shell ends itself by signal 9, which has no exit status of its own.
  EXPECT_EQ(RunProgram({"sh", "-c", "kill -9 $$"}).status, 128 + 9);
  EXPECT_FALSE(RunProgram({"no-program-has-this-name"}, ProgramOutput::kKept).started);
}

}  // namespace
}  // namespace common
