/*
 * Compares the printed output of showmatrix, charstat and taxastat with expected text, blanks
 * included, so a changed column width shows up here. The tests read a small matrix through
 * Execute, and some then write flags straight into the global records to reach states without
 * issuing the commands for them. Long matrices cover the blocks of the matrix display and the
 * pauses of charstat. The last test runs the commands with no matrix at all.
 */
#include "kestrel/data/data_displays.hpp"

#include <cstdio>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class DisplaysTest : public KestrelTest {
 protected:
  // One character of each kind and two values.
  void ReadMixedData() {
    // If this assertion fails, it ends only the helper and not the calling test, whose own checks
    // then fail on the missing data.
    ASSERT_EQ(Execute("begin data; dimensions ntax=3 nchar=7; format gap=- missing=? datatype="
                      "mixed(dna:1,protein:2-3,restriction:4,standard:5,continuous:6-7); matrix\n"
                      "ape A(IV)-? 3 1.5 -2.25\nmarmot NAR0?0 10\ncat TRNB1 1 0\n; end;"),
              NO_ERROR)
        << printed;
  }
};

TEST_F(DisplaysTest, ShowTheMatrix) {
  ReadMixedData();
  ASSERT_EQ(Execute("showmatrix;"), NO_ERROR);
  // The ambiguous (IV) is shown as *, the gap as - and missing entries as N, while the restriction
  // state B of cat comes out as 1. The value 10.00 is one place wider than the others, as values
  // get a fixed lead of blanks and no fixed width.
  EXPECT_EQ(printed,
            "           1\n"
            "   ape     A*-N3  1.50 -2.25\n"
            "   marmot  NAR0N  0.00  10.00\n"
            "   cat     TRN11  1.00  0.00\n\n");

  // With 120 characters the display needs three blocks, and the last one holds the 20 states that
  // substr(100) leaves.
  const std::string states(120, 'A');
  ASSERT_EQ(Execute(DataBlock({"a " + states, "b " + states, "c " + states})), NO_ERROR);
  ASSERT_EQ(Execute("showmatrix;"), NO_ERROR);
  const std::string last = "   c  " + states.substr(100) + "\n\n";
  EXPECT_THAT(printed, testing::EndsWith(last));
  EXPECT_THAT(printed, HasSubstr("\n\n      51\n   a  "));
  EXPECT_THAT(printed, HasSubstr("\n\n      101\n   a  "));
}

TEST_F(DisplaysTest, ShowTheCharacters) {
  ReadMixedData();
  // Indexes count from zero, so this excludes character 4. The pair number below couples
  // characters 2 and 3, and breakAfter draws the line under character 6.
  characters.charInfo[3].isExcluded = YES;
  characters.charInfo[4].ordering = DOLLO;
  characters.charInfo[1].pairNumber = characters.charInfo[2].pairNumber = 1;
  characters.charInfo[5].breakAfter = YES;
  // Divisions are numbered in the order written: 6 and 7 get 1, 5 gets 2, 4 gets 3, 2 and 3 get 4,
  // and 1 gets 5. The second column therefore reads 5 4 4 3 2 1 1. Defining the partition does not
  // select it, so "Default" stays current.
  ASSERT_EQ(Execute("partition five = 5: 6 7, 5, 4, 2-3, 1; charstat;"), NO_ERROR);
  EXPECT_EQ(printed,
            "   Defining partition called five\n"
            "   2 character partitions defined:\n"
            "      Partition 1 (\"Default\") divides the characters into 5 parts\n"
            "      Partition 2 (\"five\") divides the characters into 5 parts\n"
            "      Current partition is \"Default\"\n\n"
            "   Showing character status:\n\n"
            "                                                    Partition(s)\n"
            "      #      Type      In/Out    Ambiguity Order    1  2\n"
            "   -----------------------------------------------------\n"
            "      1 --    DNA   4  Included  MissAmbig Unord    1  5\n"
            "      2 --   Prot  20  Included  MissAmbig Unord    2  4 (coupled with 3)\n"
            "      3 --   Prot  20  Included  MissAmbig Unord    2  4 (coupled with 2)\n"
            "      4 --   Rest   2  Excluded       None Unord    3  3\n"
            "      5 --  Stand   4  Included  MissAmbig Dollo    4  2\n"
            "      6 --   Cont Inf  Included       None Unord    5  1\n"
            "        - - - - - - - - - - - - - - - - - - - -  \n"
            "      7 --   Cont Inf  Included       None Unord    5  1\n");
}

TEST_F(DisplaysTest, PauseOnlyWhenAsked) {
  const std::string states(250, 'A');
  ASSERT_EQ(Execute(DataBlock({"a " + states, "b " + states, "c " + states})), NO_ERROR);
  ASSERT_EQ(Execute("charstat;"), NO_ERROR);
  EXPECT_THAT(printed, testing::StartsWith("   1 character partition defined:\n      Partition 1 "
                                           "(\"Default\") does not divide the characters\n"));
  EXPECT_THAT(printed, testing::Not(HasSubstr("Hit return key")));
  settings.autoClose = NO;
  // With autoClose off, charstat waits for input, so standard input is replaced by a file to keep
  // the test from waiting for a keyboard.
  Write("commands", "quit\n");
  ASSERT_NE(std::freopen("commands", "r", stdin), nullptr);
  ASSERT_EQ(Execute("charstat;"), NO_ERROR);
  // With 250 characters there are pauses after 100 and 200. This looks at the second one, which
  // must be followed by character 201.
  EXPECT_THAT(printed, HasSubstr("   Hit return key to continue  \n    201 --    DNA"));
}

TEST_F(DisplaysTest, ShowTheTaxa) {
  ASSERT_EQ(Execute(DataBlock({"ape A", "marmot A", "cat A", "dog A"})), NO_ERROR);
  taxa.outGroupNum = 1;
  taxa.taxaInfo[2].isDeleted = YES;
  constraints.constraintNames = {"h", "p", "n"};
  constraints.definedConstraintsType = {HARD_CONSTRAINT, PARTIAL_CONSTRAINT, NEGATIVE_CONSTRAINT};
  // The lowest bit is the first taxon: 0b0011 is ape and marmot, 0b0110 is marmot and cat, and
  // 0b1000 is dog. Read downwards, the columns are * * . . for h, + + . - for p and . # # . for n.
  // Only the partial constraint needs a second set.
  constraints.definedConstraint = {{0b0011}, {0b0011}, {0b0110}};
  constraints.definedConstraintTwo = {{}, {0b1000}, {}};
  ASSERT_EQ(Execute("taxastat;"), NO_ERROR);
  // The expected text stops after the first line of the legend, so the remaining legend lines are
  // not compared.
  EXPECT_THAT(printed, testing::StartsWith(
                           "   Showing taxon status:\n\n"
                           "     Number of taxa        = 4 (of which 3 are included)\n"
                           "     Number of constraints = 3\n\n"
                           "      1 -- Trees with 'hard' constraint \"h\" are infinitely\n"
                           "           more probable than those without \n"
                           "      2 -- Trees with 'partial' constraint \"p\" are infinitely\n"
                           "           more probable than those without \n"
                           "      3 -- Trees with 'negative' constraint \"n\" are infinitely\n"
                           "           more probable than those without \n\n"
                           "                                   Constraints\n"
                           "     Taxon           Inclusion     1  2  3\n"
                           "   ----------------------------------------\n"
                           "      1 (ape)     -- Included      *  +  .\n"
                           " ->   2 (marmot)  -- Included      *  +  #\n"
                           "      3 (cat)     -- Deleted       .  .  #\n"
                           "      4 (dog)     -- Included      .  -  .\n\n"
                           "   '.' indicate that the taxon is not present in the constraint. \n"));
}

TEST_F(DisplaysTest, NeedAMatrix) {
  // No data block was read in this test, so all three commands must stop at the matrix check
  // before they print a display.
  for (const char* const command : {"showmatrix;", "charstat;", "taxastat;"}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed, testing::StartsWith("   A character matrix must be defined first\n"));
  }
}

}  // namespace
}  // namespace kestrel
