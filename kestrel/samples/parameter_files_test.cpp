/*
 * Tests the reading of parameter files with short texts, each written to a file of its own as one
 * run. Valid input is judged by the headers and columns that ReadParamSamples returns, faulty
 * input by a part of the message. The table of faulty files gives each its own burn-in, since some
 * faults depend on it.
 */
#include "kestrel/samples/parameter_files.hpp"

#include <string>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ParameterFilesTest : public KestrelTest {
 protected:
  // Makes the burn-in a number of rows, so that a test says exactly how many are left out.
  void SetUp() override { chainParams.relBurnin = NO; }

  Status Read(const std::vector<std::string>& texts) {
    std::vector<std::string> names;
    for (const std::string& text : texts) {
      // The size is taken before the name is added, so the files are x0.p, x1.p and so on, as the
      // expected messages have them.
      names.push_back("x" + std::to_string(names.size()) + ".p");
      Write(names.back(), text);
    }
    testing::internal::CaptureStdout();
    const Status status = ReadParamSamples(names, Burnin::kAsSet, samples);
    messages = testing::internal::GetCapturedStdout();
    return status;
  }

  ParameterSamples samples;
  std::string messages;
};

// The second block has one column more than the first, and also "\r\n" line ends, a blank line, a
// number without a leading zero and a last line without an end.
constexpr const char* kTwoBlocks =
    "[ID: 1234567890]\nGen\tLnL\n0\t-9.0\n"
    "[ID: 1234567891]\r\nGen\tLnL\tpi(A)\r\n0\t-5.5e+01\t0.25\r\n\r\n10\t-4.5\t.5\r\n20\t-4\t1";

TEST_F(ParameterFilesTest, ReadsTheLastBlockBehindTheBurnin) {
  chainParams.burnin = 1;
  ASSERT_EQ(Read({kTwoBlocks}), NO_ERROR) << messages;
  EXPECT_THAT(samples.headers, ElementsAre("Gen", "LnL", "pi(A)"));
  // The block has generations 0, 10 and 20; a burn-in of 1 removes the first.
  EXPECT_THAT(samples.Column(0, 0), ElementsAre(10.0, 20.0));
  EXPECT_THAT(samples.Column(1, 0), ElementsAre(-4.5, -4.0));
  EXPECT_EQ(samples.headerLine, 5);
}

TEST_F(ParameterFilesTest, KeepsTheRunsOfAColumnTogether) {
  ASSERT_EQ(Read({"Gen LnL\n0 1\n1 2\n", "Gen LnL\n0 3\n1 4\n"}), NO_ERROR) << messages;
  // Each inner list is one run, in the order of the files.
  EXPECT_THAT(samples.Runs(1), ElementsAre(ElementsAre(1.0, 2.0), ElementsAre(3.0, 4.0)));
}

// The name becomes part of the test's name, so it must be unique and consist of letters, digits or
// underscores.
struct BadFile {
  std::string name;
  std::vector<std::string> texts;
  int burnin;
  std::string message;
};
class BadParameterFileTest : public ParameterFilesTest,
                             public testing::WithParamInterface<BadFile> {};

TEST_P(BadParameterFileTest, IsRefused) {
  chainParams.burnin = GetParam().burnin;
  EXPECT_EQ(Read(GetParam().texts), ERROR);
  EXPECT_THAT(messages, HasSubstr(GetParam().message));
}
// The two burn-in cases lie on either side of a limit: with one row, 2 exceeds the number of rows,
// while 1 passes that check but leaves nothing. In LastRowHasAWord, "1 nan" becomes the header and
// takes the row "0 1" with it.
INSTANTIATE_TEST_SUITE_P(
    Files, BadParameterFileTest,
    testing::Values(
        BadFile{"NoRows", {"Gen\tLnL\n"}, 0, "No parameters were found in file"},
        BadFile{"LastRowHasAWord", {"Gen LnL\n0 1\n1 nan\n"}, 0, "No parameters were found"},
        BadFile{"OpenComment", {"Gen LnL\n0 1\n[ 1 2\n"}, 0, "Unterminated comment"},
        BadFile{
            "BurninTooLong", {"Gen LnL\n0 1\n"}, 2, "Try setting burnin to a number less than 1"},
        BadFile{"BurninLeavesNothing", {"Gen LnL\n0 1\n"}, 1, "columns in file 1 is equal to zero"},
        BadFile{"ShortRow",
                {"Gen LnL\n0 1\n1\n"},
                0,
                "Number of columns is not even (2 in first line and 1 in 3 line of file x0.p)"},
        BadFile{"MoreNames", {"Gen LnL pi\n0 1\n"}, 0, "Expected 2 headers but found 3 headers"},
        BadFile{"OtherNames",
                {"Gen LnL\n0 1\n", "Gen lnL\n0 1\n"},
                0,
                "Expected header 'LnL' for column 2 but the header for this column was 'lnL'"},
        BadFile{"OtherLength",
                {"Gen LnL\n0 1\n", "Gen LnL\n0 1\n1 1\n"},
                0,
                "First file had 1 rows and 2 columns while file x1.p had 2 rows and 2 columns"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
