/*
 * Checks where messages go, how numbers look and how answers are understood. The fixture feeds
 * WantTo from a file in the test's folder and captures what it prints.
 */
#include "kestrel/base/printing.hpp"

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "kestrel/base/settings.hpp"

namespace kestrel {
namespace {

class PrintingTest : public common::ProgramTest {
 protected:
  // The settings belong to the whole program, so the defaults are put back for the next test.
  ~PrintingTest() override { settings = {}; }

  // The answer to a question, and all that was printed, when `input` is typed.
  std::pair<bool, std::string> Answer(const std::string& input) {
    Write("input", input);
    // WantTo reads stdin itself, so the stream is reopened on the file with the answers.
    EXPECT_NE(std::freopen((Folder() / "input").c_str(), "r", stdin), nullptr);
    testing::internal::CaptureStdout();
    const bool wanted = WantTo("Go on");
    return {wanted, testing::internal::GetCapturedStdout()};
  }
};

TEST_F(PrintingTest, WritesMessagesToScreenAndLog) {
  settings.logFileFp = File(std::fopen((Folder() / "log.out").c_str(), "w"));
  settings.logToFile = YES;
  settings.spacer = "   ";
  testing::internal::CaptureStdout();
  KestrelPrint("%d%%\n", 5);
  EXPECT_EQ(Refuse("Invalid argument %s\n", "x"), ERROR);
  // From here the screen gets nothing more, while the log still gets the third message.
  settings.echoKS = NO;
  PrintMessage("Only logged\n");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "5%\n      Invalid argument x\n");
  EXPECT_EQ(Read("log.out"), "5%\n      Invalid argument x\n      Only logged\n");
}

TEST_F(PrintingTest, PrintsNumbersAsSet) {
  settings.precision = 4;
  EXPECT_EQ(KsPrintNum(3.14159265), "3.1416e+00");
  settings.scientific = NO;
  EXPECT_EQ(KsPrintNum(3.14159265), "3.1416");
  settings.precision = 15;
  // The double nearest to 1e60 lies just below it and has 60 digits before the point; the point
  // and 15 decimals make 76.
  EXPECT_EQ(KsPrintNum(1e60).size(), 76u);
}

TEST_F(PrintingTest, UnderstandsYesAndNo) {
  EXPECT_EQ(Answer("maybe\nY\n"),
            std::pair(true, std::string("   Go on? (yes/no):    Enter yes or no: ")));
  EXPECT_FALSE(Answer("n\n").first);
  EXPECT_EQ(Answer(""),
            std::pair(false, std::string("   Go on? (yes/no):    Failed to retrieve answer; will "
                                         "take that as a no\n")));
  // The yes comes eleventh, when WantTo has already given up.
  EXPECT_FALSE(Answer("1\n2\n3\n4\n5\n6\n7\n8\n9\n10\nyes\n").first);
}

}  // namespace
}  // namespace kestrel
