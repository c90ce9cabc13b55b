/*
 * Runs the program on text given as standard input and compares its report and exit status. The
 * cases cover letters of both kinds, remarks, foreign characters, empty input, input longer than a
 * block and a full output device.
 */
#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace quokka {
namespace {

using testing::HasSubstr;

class QuokkaTest : public common::ProgramTest {};

TEST_F(QuokkaTest, ReportsCountsAndShares) {
  // Thirteen letters count: eight in ACGTacgu, then n, r and y, and the last AC, which has no line
  // end behind it.
  const std::string input =
      ">header ACGT\n"
      "ACGTacgu ; ACGT\n"
      "\n"
      "nry-EFILPQXZ123*\xff\n"
      ";comment\n"
      "AC";
  const common::Outcome run = Run({"QUOKKA"}, input);
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.output,
            "QUOKKA       Version  3/01/03\n\n\n"
            "Purines:\n"
            "Gg          2 (0.154)\n"
            "Aa          3 (0.231)\n"
            "Pyrimidines:\n"
            "Tt          1 (0.077)\n"
            "Uu          1 (0.077)\n"
            "Cc          3 (0.231)\n"
            "Ambiguous:\n"
            "Vv          0 (0.000)\n"
            "Mm          0 (0.000)\n"
            "Ss          0 (0.000)\n"
            "Nn          1 (0.077)\n"
            "Yy          1 (0.077)\n"
            "Ww          0 (0.000)\n"
            "Dd          0 (0.000)\n"
            "Hh          0 (0.000)\n"
            "Kk          0 (0.000)\n"
            "Rr          1 (0.077)\n"
            "Bb          0 (0.000)\n"
            "Total =    13\n");
}

TEST_F(QuokkaTest, CountsNothingInEmptyInput) {
  const common::Outcome run = Run({"QUOKKA"});
  EXPECT_EQ(run.status, 0);
  EXPECT_THAT(run.output, HasSubstr("Total =     0\n"));
}

// The input is read in blocks, which end anywhere.
TEST_F(QuokkaTest, CountsLongLinesAndRemarksWhole) {
  // The program reads blocks of 65536 bytes, so the remark at offsets 100000 to 200000 runs across
  // the block ends at 131072 and 196608.
  const std::string remark(100'000, 'A');
  const common::Outcome run = Run({"QUOKKA"}, remark + ";" + remark + "\n" + remark + "C");
  EXPECT_THAT(run.output, HasSubstr("Aa     200000 (1.000)\n"));
  EXPECT_THAT(run.output, HasSubstr("Total = 200001\n"));
}

TEST_F(QuokkaTest, AFullDiskIsAFailure) {
  // sh takes the path behind its command as $0 and sends the report to a device that refuses the
  // data.
  EXPECT_EQ(Run({"sh", "-c", "\"$0\" > /dev/full", PROGRAM_FOLDER "/QUOKKA"}, "ACGT").status, 1);
}

}  // namespace
}  // namespace quokka
