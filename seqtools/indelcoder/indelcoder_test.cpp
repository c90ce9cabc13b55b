/*
 * Runs the coder on small alignments and compares its terminal output, exit status and NEXUS file
 * with what is expected. The fixture writes each alignment to in.pir and passes the two file names
 * through standard input. Fixed cases pin the layout and the messages. A random alignment is coded
 * a second time by GapsOf and ExpectedCode, straight from the definition of the characters, and
 * compared with the program's rows.
 */
#include <algorithm>
#include <filesystem>
#include <random>
#include <set>
#include <sstream>
#include <tuple>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace indelcoder {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

const std::string kInputPrompt = "Please enter the name of the file containing the sequences: ";
const std::string kOutputPrompt = "Enter a name for the output file: ";

class IndelcoderTest : public common::ProgramTest {
 protected:
  // Clearing the terminal leaves a word in the output.
  void SetUp() override {
    // main runs clear only after the file is written, so this word at the end of the output marks
    // a completed run.
    Write("clear", "#!/bin/sh\necho cleared\n");
    std::filesystem::permissions(Folder() / "clear", std::filesystem::perms::owner_all);
  }

  common::Outcome Code(const std::string& alignment, const std::string& program = "indelcoder",
                       const std::string& output = "out.nex") const {
    Write("in.pir", alignment);
    return Run({program}, "in.pir\n" + output + "\n", {"PATH=" + Folder().string() + ":/bin"});
  }
};

// The shared gap 6-7 lies inside gamma's 4-8; alpha starts, gamma ends unaligned.
const std::string kAlignment =
    ">DL;alpha\n--CGT--TACGT\n*\n"
    ">DL;beta\nACCGT\n--TACGT *\n"
    ">DL;a_name_of_more_than_thirty_characters\nACC-----AC--\n*\n";

std::string ExpectedFile(const std::string& format) {
  // A name of 30 characters and five blanks put the first base at offset 35; 34 blanks and the
  // bracket bring the ruler there too.
  const std::string margin(34, ' ');
  // 12 bases and 2 gaps make 14 characters. The gap 4-8 starts before 6-7 and so becomes character
  // 13.
  return "#NEXUS\nBEGIN DATA;\n\tDIMENSIONS NTAX=3 NCHAR=14;\n" + format + "MATRIX\n\n" +  //
         margin + "[00000000000000]\n" +                                                   //
         margin + "[00000000000000]\n" +                                                   //
         margin + "[00000000011111]\n" +                                                   //
         margin + "[12345678901234]\n\n" +
         "alpha                              ??CGT--TACGT01\n\n"
         "beta                               ACCGT--TACGT01\n\n"
         "a_name_of_more_than_thirty_cha     ACC-----AC??1-\n\n"
         ";\nEND;\n\n"
         "[ Indel Character     Sequence Region ]\n"
         "[ ---------------     --------------- ]\n"
         "[                                     ]\n"
         "[ 13             4-8         ]\n"
         "[ 14             6-7         ]\n";
}

TEST_F(IndelcoderTest, WritesTheMatrixInBothDeclarations) {
  const common::Outcome run = Code(kAlignment);
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.output, kInputPrompt + kOutputPrompt + "cleared\n");
  EXPECT_EQ(Read("out.nex"), ExpectedFile("\tFORMAT MISSING=? GAP=- INTERLEAVE=No "
                                          "DATATYPE=mixed(dna:1-12,standard:13-14);\n"));
  EXPECT_EQ(Code("\xEF\xBB\xBF" + kAlignment, "indelcoder-dna").status, 0);
  EXPECT_EQ(Read("out.nex"), ExpectedFile("\tFORMAT MISSING=? GAP=- INTERLEAVE=No DATATYPE=DNA "
                                          "SYMBOL=\"01\";\n\tOPTIONS GAPMODE=MISSING;\n"));
}

TEST_F(IndelcoderTest, WithoutGapsThereIsNoIndelCharacter) {
  // 1001 columns reach the thousands line of the ruler, which shows 0 for the columns up to 999
  // and 1 for 1000 and 1001.
  EXPECT_EQ(Code(">DL;a\n" + std::string(1001, 'A') + "\n*\n").status, 0);
  const std::string file = Read("out.nex");
  EXPECT_THAT(file, HasSubstr("NCHAR=1001;"));
  EXPECT_THAT(file, HasSubstr(" DATATYPE=DNA;\n"));
  EXPECT_THAT(file, HasSubstr("[" + std::string(999, '0') + "11]\n"));
  EXPECT_THAT(file, EndsWith("[                                     ]\n"));
}

using Gap = std::pair<std::size_t, std::size_t>;  // its first and last column

// The gaps inside a row, whose unaligned ends hold '?'.
std::vector<Gap> GapsOf(const std::string& row) {
  std::vector<Gap> gaps;
  for (std::size_t first = row.find('-'); first != std::string::npos;) {
    // A gap inside a row is followed by a base or by '?', so the search finds an end. In A--T that
    // is 3, and the gap is 1-2.
    const std::size_t end = row.find_first_not_of('-', first);
    gaps.emplace_back(first, end - 1);
    first = row.find('-', end);
  }
  return gaps;
}

char ExpectedCode(const std::string& row, const Gap& gap) {
  // '?' stands only at the ends of a row, so the two outer columns of the gap tell whether an
  // unaligned end reaches into it.
  if (row[gap.first] == '?' || row[gap.second] == '?') return '-';
  const std::vector<Gap> own = GapsOf(row);
  if (std::ranges::find(own, gap) != own.end()) return '1';
  // Nothing but '-' here, without this being the row's own gap, means that a longer one covers it.
  // For the gap 2-3, the row A----A gives '-' and AA-AAA gives '0'.
  const std::string stretch = row.substr(gap.first, gap.second - gap.first + 1);
  return stretch.find_first_not_of('-') == std::string::npos ? '-' : '0';
}

TEST_F(IndelcoderTest, CodesEveryGapOfARandomAlignmentByItsDefinition) {
  constexpr std::size_t kColumns = 60;
  // The standard fixes the numbers of mt19937 for a given seed, so each run tests the same
  // alignment.
  std::mt19937 random(7);
  std::string alignment;
  for (int i = 0; i < 40; ++i) {
    std::string row(kColumns, 'A');
    for (char& base : row) base = random() % 5 < 3 ? '-' : 'A';
    // The rows may share one name, because names are refused only when they differ behind the cut.
    alignment += ">DL;s\n" + row + "\n*\n";
  }
  ASSERT_EQ(Code(alignment).status, 0);

  std::istringstream file(Read("out.nex"));
  std::vector<std::string> rows;
  std::vector<Gap> gaps;
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with("s ")) rows.push_back(line.substr(35));
    std::istringstream region(line);  // "[ CHARACTER  FIRST-LAST ]"
    char bracket = ' ';
    char dash = ' ';
    std::size_t character = 0;
    Gap gap;
    // Only the lines of the region table have this shape; the ruler and the rows fail to parse.
    // The table counts columns from 1, GapsOf from 0.
    if (region >> bracket >> character >> gap.first >> dash >> gap.second && dash == '-') {
      gaps.emplace_back(gap.first - 1, gap.second - 1);
    }
  }
  ASSERT_EQ(rows.size(), 40u);
  std::set<Gap> expectedGaps;
  for (const std::string& row : rows) {
    const std::string bases = row.substr(0, kColumns);
    for (const Gap& gap : GapsOf(bases)) expectedGaps.insert(gap);
    std::string codes;
    for (const Gap& gap : gaps) codes += ExpectedCode(bases, gap);
    EXPECT_EQ(row.substr(kColumns), codes) << bases;
  }
  EXPECT_EQ(std::set<Gap>(gaps.begin(), gaps.end()), expectedGaps);
  // A gap listed twice would vanish in the set, so the counts are compared as well.
  EXPECT_EQ(gaps.size(), expectedGaps.size());
  EXPECT_TRUE(std::ranges::is_sorted(gaps, {}, &Gap::first));
}

struct DamageCase {
  std::string name, alignment, output, errors;
};
class IndelcoderDamageTest : public IndelcoderTest,
                             public testing::WithParamInterface<DamageCase> {};

TEST_P(IndelcoderDamageTest, StopsWithAMessage) {
  const common::Outcome run = Code(GetParam().alignment);
  EXPECT_EQ(run.status, 1);
  // None of these cases gets as far as the question for the output file.
  EXPECT_EQ(run.output, kInputPrompt + GetParam().output);
  EXPECT_EQ(run.errors, GetParam().errors);
  EXPECT_FALSE(Exists("out.nex"));
}
// The star must be a word of its own, hence the same message with none at all and with one stuck
// to the residues. The two long names differ only in their 32nd character, behind the 30 that are
// written.
INSTANTIATE_TEST_SUITE_P(
    Files, IndelcoderDamageTest,
    testing::Values(
        DamageCase{"Empty", "", "", "Reading File: No data available\n"},
        DamageCase{"OtherFormat", "12 900\nACGT", "Bad File.\n", ""},
        DamageCase{"CutOff", ">DL;a\nACGT\n", "", "Reading File.\n: No data available\n"},
        DamageCase{"StarBehindTheSequence", ">DL;a\nACGT*\n", "",
                   "Reading File.\n: No data available\n"},
        DamageCase{"TextBetweenEntries", ">DL;a\nACGT\n*\nb\nACGT\n*\n", "!Bad File.\n", ""},
        DamageCase{"NoName", ">a\nACGT\n*\n", "Bad File.\n", ""},
        DamageCase{"NoSequence", ">DL;a\n*\n", "Bad File.\n", ""},
        DamageCase{"UnequalLengths", ">DL;a\nACGT\n*\n>DL;b\nACG\n*\n",
                   "The sequences are not aligned: b has 3 residues instead of 4.\n", ""},
        DamageCase{"NamesAlikeWhereTheyAreCut",
                   ">DL;a_name_of_thirty_characters_and1\nAC\n*\n"
                   ">DL;a_name_of_thirty_characters_and2\nAC\n*\n",
                   "a_name_of_thirty_characters_and1 and a_name_of_thirty_characters_and2 have the "
                   "same first 30 characters, and no more are written.\n",
                   ""}),
    [](const auto& test) { return test.param.name; });

TEST_F(IndelcoderTest, ReportsFilesThatCannotBeOpenedOrWritten) {
  EXPECT_EQ(Run({"indelcoder"}, "missing\n").output, kInputPrompt + "File could not be opened.");
  EXPECT_EQ(Run({"indelcoder"}, "missing\n").status, 1);

  // A missing folder makes the opening fail, whereas /dev/full opens and then refuses the data, so
  // the two calls reach different messages.
  const common::Outcome unopened = Code(kAlignment, "indelcoder", "missing/out");
  EXPECT_EQ(unopened.status, 1);
  EXPECT_EQ(unopened.errors, "No such file or directory\n");

  const common::Outcome full = Code(kAlignment, "indelcoder", "/dev/full");
  EXPECT_EQ(full.status, 1);
  EXPECT_EQ(full.output, kInputPrompt + kOutputPrompt + "File Could Not Be Written To.");
}

TEST_F(IndelcoderTest, KeepsTheAlignmentWhenTheOutputHasItsName) {
  // The second spelling names the same file, so comparing the texts of the names wouldn't be
  // enough.
  for (const std::string output : {"in.pir", "./in.pir"}) {
    const common::Outcome run = Code(kAlignment, "indelcoder", output);
    EXPECT_EQ(run.status, 1);
    EXPECT_EQ(run.output,
              kInputPrompt + kOutputPrompt + "The output would replace the sequences.\n");
    EXPECT_EQ(Read("in.pir"), kAlignment);
  }
}

}  // namespace
}  // namespace indelcoder
