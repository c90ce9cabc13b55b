/*
 * Tests what is written about a called chromatogram: the plain and the coded sequence files, the
 * phd file and the dump of a stretch of the traces. Each test builds a chromatogram of evenly
 * spaced calls, writes into the test's own folder and compares the files' text. The phd file and
 * the dump are also read back with the program's own readers. Failures are provoked with a folder
 * that doesn't exist.
 */
#include <sstream>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "marram/loading/text_loading.hpp"
#include "marram/output/phd_file.hpp"
#include "marram/output/sequence_files.hpp"
#include "marram/output/trace_picture.hpp"

namespace marram {
namespace {

using testing::HasSubstr;
using testing::MatchesRegex;

// Calls ten points apart. The traces stand in the order G, A, T, C, and G is the strongest.
Chromatogram MakeChromatogram(int callCount) {
  Chromatogram chromatogram;
  chromatogram.baseT = "GATC";
  // The places of A, C, G and T in GATC. The writers go through it to put values that are stored
  // in trace order into the order ACGT.
  chromatogram.order = {1, 3, 0, 2};
  const std::size_t pointCount = 10 * static_cast<std::size_t>(callCount) + 10;
  for (int k = 0; k < kBaseCount; ++k) chromatogram.trace[k].assign(pointCount, 100 - 25 * k);
  // Lower than the 100 of the strongest trace, so that the dump test can see values being cut.
  chromatogram.maxPeakGlobal = 80;
  for (int i = 0; i < callCount; ++i) {
    MrmCall call;
    call.location = 10 * i + 5;
    call.base = i == 1 ? 'N' : 'G';
    // Written as 28, because the writers drop the fraction and don't round.
    call.quality = 28.9F;
    call.gapQuality = 7;
    // In trace order, so G has 0.7, A 0.15, T 0.1 and C 0.05. In the files they appear as 0.15,
    // 0.05, 0.7, 0.1.
    call.probability = {0.7F, 0.15F, 0.1F, 0.05F};
    chromatogram.MY_CALL.push_back(call);
  }
  return chromatogram;
}

class OutputTest : public common::ProgramTest {
 protected:
  // The sequence writers append their endings to this path, while the dump uses it as the whole
  // file name.
  std::string Base() const { return Folder() / "x"; }
  Settings settings_;
};

TEST_F(OutputTest, WritesEightyItemsToALine) {
  settings_.DRAW_GAP_Q = settings_.WRITE_MRM_LOC = true;
  // One call more than fits on a line, so the last item stands alone on the second line.
  EXPECT_TRUE(write_trace(Base(), "read", MakeChromatogram(81), settings_));
  EXPECT_EQ(Read("x.fasta"), ">read Marram 81\nGN" + std::string(78, 'G') + "\nG\n");
  EXPECT_TRUE(Read("x.qscore.fasta").starts_with(">read Marram Qscores 81\n28 28 "));
  EXPECT_TRUE(Read("x.qscore.fasta").ends_with("28 \n28 \n"));
  EXPECT_TRUE(Read("x.gap_qscore.fasta").starts_with(">read Marram Gap Qscores 81\n7 7 "));
  // The 820 is the number of trace points, 10 * 81 + 10, and not the number of calls.
  EXPECT_TRUE(Read("x.mrm.loc.fasta").starts_with(">read 820 Marram peak locations\n5 15 25 "));
  EXPECT_TRUE(write_trace(Base(), "read", MakeChromatogram(80), settings_));
  // After exactly 80 items the line has already ended, and the final line end adds an empty line.
  EXPECT_TRUE(Read("x.fasta").ends_with("G\n\n"));
}

TEST_F(OutputTest, WritesOnlyWhatIsAskedFor) {
  // Also suppresses the file of phred's qualities, although phred's calls themselves are asked
  // for.
  settings_.Q_OUTPUT = false;
  settings_.SAVE_BASE_PROB = settings_.PhredCall = settings_.WRITEABI_Calls = true;
  Chromatogram chromatogram = MakeChromatogram(2);
  chromatogram.CALL = {{12, 'C'}};
  chromatogram.PHD_CALL = chromatogram.MY_CALL;
  EXPECT_TRUE(write_trace(Base(), "r", chromatogram, settings_));
  EXPECT_EQ(Read("x.base_prob"),
            ">r calls 2 by Marram, call and probabilities ACGT\n"
            "G 0.15 0.05 0.70 0.10\nN 0.15 0.05 0.70 0.10\n");
  EXPECT_EQ(Read("x.phd.fasta"), ">r phred\nGN\n");
  EXPECT_EQ(Read("x.phred.loc.fasta"), ">r phred locations\n5 15 \n");
  EXPECT_EQ(Read("x.abi.fasta"), ">r contained in chromatogram\nC\n");
  EXPECT_EQ(Read("x.abi.loc.fasta"), ">r abi locations\n12 \n");
  for (const char* name : {"x.qscore.fasta", "x.phd.fasta.qual", "x.gap_qscore.fasta"}) {
    EXPECT_FALSE(Exists(name)) << name;
  }
}

TEST_F(OutputTest, WritesCodedFiles) {
  settings_.SAVE_BASE_PROB = settings_.DRAW_GAP_Q = true;
  // The distances 5 and 10 become characters 38 and 43, & and +. The share 0.15 gives 13.95, cut
  // to 13, and so character 46, a full stop. The share 0.7 gives 65, which is moved up one more
  // place because it lies behind the header mark, and becomes c.
  EXPECT_TRUE(write_out_ascii_coded(Base(), "r", MakeChromatogram(2), settings_));
  // 5, then 10 points on; shares of 0.15, 0.05, 0.7 and 0.1.
  EXPECT_EQ(Read("x.base_prob"), ">r calls 2 by Marram, call and probabilities ACGT\n&G.%c*+N.%c*");
  // 75, 25, 100 and 50 of 100.
  EXPECT_EQ(Read("x.trace_values"),
            ">r calls 2 by Marram, location, base, trace values ACGT/max(ACGT)\n&Gg8~P+Ng8~P");
  EXPECT_EQ(Read("x.calls_qscores.fasta"), ">r MRM\nGN\n>r_Qscore\n==\n>r_GapQscore\n((");
  // With 80 calls the bases already end in a line end. No second one may follow, or an empty line
  // would stand before the next header.
  EXPECT_TRUE(write_out_ascii_coded(Base(), "r", MakeChromatogram(80), settings_));
  EXPECT_THAT(Read("x.calls_qscores.fasta"), HasSubstr("GG\n>r_Qscore\n=="));
}

TEST(ConvertToCharTest, NeverGivesTheMarkOfAHeader) {
  EXPECT_EQ(convert2char(0), '!');
  // 28 + 33 = 61 is the last code below the header mark at 62. From 29 on, codes are moved up by
  // one, so 92 already gives the last printable character, 126.
  EXPECT_EQ(convert2char(28), '=');
  EXPECT_EQ(convert2char(29), '?');
  EXPECT_EQ(convert2char(92), '~');
  EXPECT_EQ(convert2char(2'000'000'000), '~');
  EXPECT_EQ(convert2char(-3), '!');
}

TEST_F(OutputTest, WritesAPhdFileThatCanBeRead) {
  const std::string path = Folder() / "x.phd.1";
  EXPECT_TRUE(writePHDFile(path, "x.ab1", MakeChromatogram(2)));
  // The time varies, so only its form is checked, with a space allowed in front of a one-digit
  // day. Two calls make 30 points, hence the largest index 29. Bases are written in lower case.
  EXPECT_THAT(Read("x.phd.1"),
              MatchesRegex("BEGIN_SEQUENCE x.ab1\n\nBEGIN_COMMENT\n\nCHROMAT_FILE: x.ab1\n"
                           "ABI_THUMBPRINT: 123456789\nPHRED_VERSION: 010602\nCALL_METHOD: Marram\n"
                           "QUALITY_LEVELS: 99\n"
                           "TIME: [A-Z][a-z][a-z] [A-Z][a-z][a-z] [ 0-9][0-9] [0-9:]* [0-9]*\n"
                           "TRACE_ARRAY_MIN_INDEX: 0\nTRACE_ARRAY_MAX_INDEX: 29\n\n"
                           "END_COMMENT\n\nBEGIN_DNA\ng 28 5\nn 28 15\nEND_DNA\n\nEND_SEQUENCE\n"));
  EXPECT_EQ(readPhredCalls(path).size(), 2U);
}

TEST_F(OutputTest, ReportsFilesThatCannotBeWritten) {
  const std::string base = Folder() / "missing" / "x";
  testing::internal::CaptureStdout();
  EXPECT_FALSE(write_trace(base, "r", MakeChromatogram(2), settings_));
  EXPECT_FALSE(writePHDFile(base, "r", MakeChromatogram(2)));
  EXPECT_FALSE(writeABIDump(base, 0, 2, MakeChromatogram(2)));
  // There is one message for write_trace, because it gives up once the sequence can't be saved.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "cannot open " + base + ".fasta\n\ncannot open " + base + "\n\nwriting output to " +
                base + "\nError in opening " + base + "\n");
}

// The calls of the chromatogram count the stretch, which may reach beyond the own calls.
struct StretchCase {
  std::string name;
  // Indices of calls, with end not included: 1 to 3 takes calls 1 and 2.
  int first, end;
  std::string bases;
  std::size_t points;
};
class DumpStretchTest : public OutputTest, public testing::WithParamInterface<StretchCase> {};

TEST_P(DumpStretchTest, StaysWithinTheTrace) {
  testing::internal::CaptureStdout();
  // The result is false because the picture can't be made, but the dump has been written by then
  // and is checked below.
  EXPECT_FALSE(writeABIDump(Base(), GetParam().first, GetParam().end, MakeChromatogram(4)))
      << "there is no picture program";
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("java Pelorus " + Base() + " -gif " + Base() + " -siz 500 300\n"));
  std::istringstream dump(Read("x"));
  Chromatogram loaded;
  // The checks below need a loaded chromatogram, so the test stops here if reading fails.
  ASSERT_TRUE(read_trace(dump, loaded));
  EXPECT_EQ(loaded.baseT, "GATC");
  EXPECT_EQ(loaded.trace[0], std::vector<int>(GetParam().points, 80)) << "cut at the largest value";
  EXPECT_EQ(calledSequence(loaded), GetParam().bases);
  // Locations in the dump count from its own first point, which is that of its first call.
  EXPECT_EQ(loaded.CALL[0].location, 0);
}

// Four calls stand at 5, 15, 25 and 35 in 50 points. Inside runs from 15 up to the next call at
// 35, which is 20 points. ToTheEnd has no call behind it and runs from 25 to the end of the trace,
// 25 points. Beyond starts behind the last call and falls back on it, which leaves 50 - 35 = 15
// points.
INSTANTIATE_TEST_SUITE_P(Stretches, DumpStretchTest,
                         testing::Values(StretchCase{"Inside", 1, 3, "NG", 20},
                                         StretchCase{"ToTheEnd", 2, 9, "GG", 25},
                                         StretchCase{"Beyond", 8, 9, "G", 15}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace marram
