/*
 * Tests how DNA sequences are read, changed, backed up and restored, and how the coder working on
 * them displays its gaps. ReadCounted turns a text into sequences for the tests, and Answers
 * stands in for the user by swapping the buffer behind std::cin. Printed text is captured and
 * compared as a whole, so prompts and missing line ends count too.
 */
#include "seqtools/indelcoder/dna.hpp"

#include <iostream>
#include <sstream>

#include <gtest/gtest.h>

#include "seqtools/indelcoder/simple_method.hpp"

namespace indelcoder {
namespace {

// Standard input holds the given answers for the time of a test.
class Answers {
 public:
  // text_ has to be declared before usual_, since members are built in the order of their
  // declaration and the buffer of text_ is installed while usual_ is set. rdbuf returns the buffer
  // it replaces, which the destructor puts back.
  explicit Answers(const std::string& text) : text_(text), usual_(std::cin.rdbuf(text_.rdbuf())) {}
  ~Answers() { std::cin.rdbuf(usual_); }
  Answers(const Answers&) = delete;
  Answers& operator=(const Answers&) = delete;

 private:
  std::istringstream text_;
  std::streambuf* usual_;
};

DNA ReadCounted(const std::string& text) {
  std::istringstream file(text);
  DNA dna;
  EXPECT_TRUE(dna.GetSequenceInfo_FASTA(file));
  return dna;
}

TEST(DnaTest, ReadsFilesWithACount) {
  // The count of 2 ends the reading, so the third sequence must not show up in the output.
  const DNA dna = ReadCounted("2 4\n>one ACGT\n> two AC-T\n>three ACGT\n");
  EXPECT_EQ(dna.GetMaxBases(), 4);
  std::ostringstream all;
  dna.FPrintTotal(all);
  EXPECT_EQ(all.str(), "one\nACGT\ntwo\nAC-T\n");
  testing::internal::CaptureStdout();
  dna.DisplayTotal();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Species #0: one\nSequence: ACGT\nSpecies #1: two\nSequence: AC-T\n");

  std::istringstream headless(">one ACGT\n");
  EXPECT_FALSE(DNA().GetSequenceInfo_FASTA(headless));
}

TEST(DnaTest, ChangesStayInsideTheSequences) {
  DNA dna = ReadCounted("1 4 >one ACGT");
  EXPECT_TRUE(dna.ChangeBase(0, 3, '!'));
  EXPECT_TRUE(dna.ChangeBase(0, 3, 'A'));
  EXPECT_EQ(dna.CheckBase(0, 3), 'A');
  EXPECT_FALSE(dna.ChangeBase(0, 4, 'A'));
  EXPECT_FALSE(dna.ChangeBase(1, 0, 'A'));
  EXPECT_EQ(dna.CheckBase(0, -1), '!');
}

TEST(DnaTest, ABackupComesBackWhenTheUserAgrees) {
  DNA dna = ReadCounted("1 4 >one ACGT");
  testing::internal::CaptureStdout();
  EXPECT_FALSE(dna.RestoreDNA(false));
  dna.BackupDNA();
  dna.ChangeBase(0, 0, 'T');
  // One word for each of the two questions below. The refused restore must keep the backup for the
  // second one.
  const Answers answers("no yes");
  EXPECT_FALSE(dna.RestoreDNA(true));
  EXPECT_EQ(dna.CheckBase(0, 0), 'T');
  EXPECT_TRUE(dna.RestoreDNA(true));
  EXPECT_EQ(dna.CheckBase(0, 0), 'A');
  const std::string question =
      "Warning!  If you restore the original DNA, the modified DNA will be lost!\n"
      "Do you wish to continue (Y/N)? ";
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "There is no backup to restore from." + question + "Data was not restored." + question);
}

TEST(SimpleMethodTest, ShowsItsGapsUntilReset) {
  DNA dna = ReadCounted("2 4 >one A-GT >two A-GT");
  dna.RemoveLeadTrail();
  Simple_Method method(MatrixFormat::kMixed);
  EXPECT_TRUE(method.IsNull());
  method.Setup(&dna);
  method.Analysis();
  testing::internal::CaptureStdout();
  // One word is enough: both sequences share the gap in column 1, so there is one entry to wait
  // behind, and none after the reset.
  const Answers answers("x");
  method.Testing_Display();
  method.Reset(&dna);
  method.Testing_Display();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "GapList Display Function.GapStart: 1, GapEnd: 1\n"
            "StrandList Display Function.Seq_Num: 0\nSeq_Num: 1\nHit Enter to continue."
            "GapList Display Function.The List is empty.");
  EXPECT_TRUE(method.IsNull());
  EXPECT_TRUE(dna.IsEmpty());
}

}  // namespace
}  // namespace indelcoder
