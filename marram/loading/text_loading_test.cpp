/*
 * Feeds small dumps and a PHD file to the two readers and compares the resulting calls, traces and
 * messages. The dump tests derive their variants from kDump by replacing pieces of text, so
 * changing that string can change what a variant tests.
 */
#include "marram/loading/text_loading.hpp"

#include <cstring>
#include <sstream>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace marram {
namespace {

using testing::ElementsAre;

// Holds the awkward cases together: an octal and a hexadecimal number, a trace one point short, a
// tag that begins like DATA.10, and lowercase bases after the capitals.
const std::string kDump =
    "RUND.1\t2026\nFWO_.1 (char) GATC\nDATA.9\t1 010 0x10\nDATA.10\t2 2 2\nDATA.11\t3 3 3\n"
    "DATA.12\t4 4\nDATA.105\t9 9 9\nPBAS.2\tGAnn\nPLOC.2\t10\t20\t30";

TEST(ReadTraceTest, ReadsADumpWithAnyLineEndsAndRemarks) {
  std::string dos = kDump;
  // The step of 2 passes the inserted pair; otherwise the same line end would be found again.
  for (std::size_t i = 0; (i = dos.find('\n', i)) != std::string::npos; i += 2) {
    dos.replace(i, 1, "\r\n");
  }
  std::string remark = kDump;
  remark.replace(remark.find("PBAS.2"), 6, "PBAS.2 (char)");
  std::string colons = kDump;
  for (const char* tag : {"PBAS.2", "PLOC.2", "DATA.10"}) {
    colons.insert(colons.find(tag) + std::strlen(tag), ":");
  }
  for (const std::string& text : {kDump, kDump + '\n', dos, remark, colons}) {
    std::istringstream dump(text);
    Chromatogram chromatogram;
    ASSERT_TRUE(read_trace(dump, chromatogram));
    EXPECT_EQ(chromatogram.baseT, "GATC");
    EXPECT_THAT(chromatogram.order, ElementsAre(1, 3, 0, 2));
    EXPECT_THAT(chromatogram.trace[0], ElementsAre(1, 8, 16));
    // The third point is the zero that fills up the short trace.
    EXPECT_THAT(chromatogram.trace[3], ElementsAre(4, 4, 0));
    EXPECT_EQ(calledSequence(chromatogram), "GA");
    EXPECT_EQ(chromatogram.CALL[1].location, 20);
  }
}

TEST(ReadTraceTest, RefusesADumpThatCannotBeTrusted) {
  struct Case {
    std::string from, to, message;
  };
  // Each case changes the first match in kDump. Renaming DATA.11 leaves three traces, 70000
  // exceeds 16 bits, and removing "4 4" leaves a trace without points.
  for (const auto& [from, to, message] :
       {Case{"FWO_.1", "FWO_.2", "No filter wheel order\n"},
        Case{"GATC", "GATT", "No filter wheel order\n"},
        Case{"DATA.11", "DATA.13", "some data missing\n"},
        Case{"3 3 3", "3 x 3", "some data missing\n"},
        Case{"3 3 3", "3 70000 3", "some data missing\n"}, Case{"4 4", "", "no data\n"},
        Case{"20\t30", "-20\t30", "some data missing\n"}}) {
    std::string text = kDump;
    text.replace(text.find(from), from.size(), to);
    std::istringstream dump(text);
    Chromatogram chromatogram;
    testing::internal::CaptureStdout();
    EXPECT_FALSE(read_trace(dump, chromatogram)) << to;
    EXPECT_EQ(testing::internal::GetCapturedStdout(), message) << to;
  }
}

using PhredCallsTest = common::ProgramTest;

TEST_F(PhredCallsTest, ReadsTheCallsOfAPhdFile) {
  // The lines "a 1 1" and "c 9 9" look like calls but stand outside the DNA section, so two calls
  // remain.
  Write("x.phd.1",
        "BEGIN_SEQUENCE x\na 1 1\nBEGIN_DNA\ng 12.5 7\nn 0 19\nnonsense\nEND_DNA\nc 9 9\n");
  const auto calls = readPhredCalls(Folder() / "x.phd.1");
  ASSERT_EQ(calls.size(), 2U);
  EXPECT_EQ(calls[0].base, 'G');
  EXPECT_EQ(calls[0].stageQuality, 12.5F);
  EXPECT_EQ(calls[1].location, 19);
  testing::internal::CaptureStdout();
  EXPECT_TRUE(readPhredCalls("/missing").empty());
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "Cannot open /missing\n");
}

}  // namespace
}  // namespace marram
