/*
 * Checks how options take their values, which settings they imply and which command lines are
 * refused. Cases that must succeed go through Parse. Refused ones call ParseCommandLine directly
 * and compare what it prints with the exact message.
 */
#include "marram/program/command_line.hpp"

#include <gmock/gmock.h>

namespace marram {
namespace {

// After a failed parse the test goes on with a default Request, where reading the empty optional
// would throw.
Request Parse(const std::vector<std::string>& arguments) {
  const auto request = ParseCommandLine(arguments);
  EXPECT_TRUE(request);
  return request.value_or(Request());
}

TEST(CommandLineTest, TakesTheWholeNextArgumentOrTheRestOfThisOne) {
  EXPECT_EQ(Parse({"-c", "my read.ab1"}).chromatogram, "my read.ab1");
  EXPECT_EQ(Parse({"-cfoo"}).chromatogram, "foo");
  EXPECT_EQ(Parse({"-C", "foo"}).chromatogram, std::nullopt);
  EXPECT_EQ(Parse({"-out", "-c", "x"}).chromatogram, std::nullopt) << "-c is a file name here";
  EXPECT_EQ(Parse({"-loc2000"}).location, 2000);
  EXPECT_EQ(Parse({"-MRMpos", "7"}).ownCall, 7);
  EXPECT_EQ(Parse({"-pos", "8"}).storedCall, 8);
  // Any word that begins with -h asks for help, so -help does too.
  EXPECT_TRUE(Parse({"-v", "-help"}).wantsHelp);
}

TEST(CommandLineTest, SetsWhatOptionsImply) {
  // An argument that matches no option changes nothing, so these are the defaults.
  const Settings plain = Parse({"unknown"}).settings;
  EXPECT_TRUE(plain.MyCall && plain.Q_OUTPUT && plain.CombineWithGapQ);
  EXPECT_FALSE(plain.DUMP_OUTPUT);
  const Request output = Parse({"-mrm", "-out", " a b "});
  EXPECT_EQ(output.outputName, "a b");
  EXPECT_TRUE(output.settings.MyCall && output.settings.DUMP_OUTPUT);
  // The value ends with a slash because -fd refuses a folder name without a separator at its end.
  for (const char* option : {"-fd", "-pd", "-wphd", "-f"}) {
    EXPECT_TRUE(Parse({option, "x/", "-mrm"}).settings.MyCall) << option << " writes the own calls";
  }
  EXPECT_FALSE(Parse({"-mrm", "-g"}).settings.MyCall);
  const Settings gaps = Parse({"-j", "-noq"}).settings;
  EXPECT_TRUE(gaps.DRAW_GAP_Q && !gaps.CombineWithGapQ && !gaps.Q_OUTPUT);
  // -pd comes last and brings back the default name that -wphd had switched off.
  const Settings phd = Parse({"-wphd", "x", "-pd", "dir"}).settings;
  EXPECT_TRUE(phd.WRITE_PHD_FILE && phd.DefaultPHDFileName);
  EXPECT_EQ(Parse({"-s", "acGt"}).settings.search_string, "ACGT");
}

TEST(CommandLineTest, RefusesWhatItCannotFollow) {
  struct Case {
    std::vector<std::string> arguments;
    std::string message;
  };
  const std::string ending = "\nterminate output dir name by '/' or '\\' depending upon OS!\n";
  for (const auto& [arguments, message] :
       {Case{{"-c", "x", "-bg"}, "option -bg needs a value\n"},
        Case{{"-out"}, "option -out needs a value\n"},
        Case{{"-loc", "left"}, "option -loc needs a number\n"}, Case{{"-fd", "dir"}, ending},
        Case{{"-fd", ""}, ending}}) {
    // One capture has to end before the next can start; GetCapturedStdout ends it in each round.
    testing::internal::CaptureStdout();
    EXPECT_FALSE(ParseCommandLine(arguments)) << message;
    EXPECT_EQ(testing::internal::GetCapturedStdout(), message);
  }
  EXPECT_TRUE(Parse({"-fd", "dir\\"}).settings.DUMP_OUTPUT);
}

}  // namespace
}  // namespace marram
