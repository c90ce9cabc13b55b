/*
 * Runs log commands and compares the file with what was printed. The exact comparisons also fix
 * the order of messages and file changes, since a message reaches the file only while a log is
 * open.
 */
#include "kestrel/program/log_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

using LogTest = KestrelTest;

TEST_F(LogTest, CopiesTheScreen) {
  ASSERT_EQ(Execute("log start filename=run.log replace;\nset precision=5;\n"), NO_ERROR);
  EXPECT_EQ(Read("run.log"), printed);
  EXPECT_EQ(printed, "   Logging screen output to file \"run.log\"\n   Setting Precision to 5\n");

  ASSERT_EQ(Execute("log start append;"), NO_ERROR);
  EXPECT_EQ(printed,
            "   Logging to file is already on\n   Logging screen output to file \"run.log\"\n");
  ASSERT_EQ(Execute("log stop; set precision=6;"), NO_ERROR);
  EXPECT_EQ(printed, "   Terminating log output\n   Setting Precision to 6\n");
  // "Already on" is in the file because it was printed before the old log closed. "Terminating log
  // output" is missing because it comes after the closing.
  EXPECT_EQ(Read("run.log"),
            "   Logging screen output to file \"run.log\"\n   Setting Precision to 5\n"
            "   Logging to file is already on\n   Logging screen output to file \"run.log\"\n");

  ASSERT_EQ(Execute("log stop;"), NO_ERROR);
  EXPECT_EQ(printed, "   Logging to file is already off\n   Terminating log output\n");
  ASSERT_EQ(Execute("log start stop;"), NO_ERROR);
  // Each option changes the request, so neither says "already", and no file is opened.
  EXPECT_EQ(printed, "   Terminating log output\n");
}

TEST_F(LogTest, StaysOffWhenItCannotStart) {
  EXPECT_EQ(Execute("log start filename=missing/run.log;"), ERROR);
  EXPECT_EQ(printed, "   Could not open file \"missing/run.log\"\n   Error in command \"Log\"\n");
  EXPECT_EQ(Execute("log start speed=1;"), ERROR);
  EXPECT_EQ(printed, "   Could not find parameter \"speed\"\n");
  EXPECT_EQ(Execute("log start filename=" + std::string(100, 'x') + ";"), ERROR);
  EXPECT_FALSE(settings.logToFile);
}

TEST_F(LogTest, TellsOfAFullDisk) {
  // This device opens normally but refuses the data. The text waits in a buffer, so the loss shows
  // only when the log is closed.
  ASSERT_EQ(Execute("log start filename=/dev/full;"), NO_ERROR);
  EXPECT_EQ(Execute("log stop;"), ERROR);
  EXPECT_EQ(printed,
            "   Could not write log file \"/dev/full\"\n   Terminating log output\n"
            "   Error in command \"Log\"\n");
}

}  // namespace
}  // namespace kestrel
