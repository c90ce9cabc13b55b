/*
 * Runs pairs and databreaks commands on a small matrix of mixed types and compares the marks in
 * charInfo with the printed text. The tests send several commands in a row, because what one
 * command leaves for the next is the point: pairs are replaced, breaks add up, and a refused
 * number clears the marks. The fixture reads the data before each test and turns the marks into
 * lists that are easy to compare.
 */
#include "kestrel/data/site_commands.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Characters 1 to 4 are nucleotides, 5 and 6 are standard.
class SitesTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"a ACGT01", "b ACGT01", "c ACGT01"},
                                "datatype=mixed(rna:1-4,standard:5-6)")),
              NO_ERROR)
        << printed;
  }
  // One number per character in order, 0 for those without a pair.
  static std::vector<int> Pairs() {
    std::vector<int> pairs;
    for (const CharInfo& info : characters.charInfo) pairs.push_back(info.pairNumber);
    return pairs;
  }
  // The characters that a break follows, counted from 1.
  static std::vector<int> Breaks() {
    std::vector<int> breaks;
    for (int i = 0; i < characters.numChar; ++i) {
      if (characters.charInfo[i].breakAfter) breaks.push_back(i + 1);
    }
    return breaks;
  }
};

TEST_F(SitesTest, PairsReplaceFormerOnes) {
  ASSERT_EQ(Execute("pairs 1:4, 3:2;"), NO_ERROR) << printed;
  EXPECT_EQ(printed,
            "   Defining character pairings:\n\n"
            "      Pair --  First Second \n"
            "         1 --      1      4\n"
            "         2 --      3      2\n"
            "\n"
            "   Successfully defined character pairings\n");
  // Both halves of a pair carry its number, so the order within "3:2" shows in the printed table
  // but not here.
  EXPECT_THAT(Pairs(), ElementsAre(1, 2, 2, 1, 0, 0));
  ASSERT_EQ(Execute("pairs 1:2;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("   Character pairs have been previously defined \n"
                                 "   Now overwriting old pairings\n"));
  // The zeros at 3 and 4 show that the former pairs went, and not merely those that the new
  // command names.
  EXPECT_THAT(Pairs(), ElementsAre(1, 1, 0, 0, 0, 0));
}

TEST_F(SitesTest, WrongPairsLeaveNone) {
  const std::vector<int> none(6);
  // The second 1 finds the number that the first one has just received.
  EXPECT_EQ(Execute("pairs 1:1;"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("\n   Character number 1 has already been included in a pairing\n"));
  EXPECT_EQ(Pairs(), none);
  // The first pair is complete when 7 is refused, and it must vanish as well.
  EXPECT_EQ(Execute("pairs 1:2, 7:3;"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("\n   Character number 7 is out of range (should be between 1 and 6)\n"));
  EXPECT_EQ(Pairs(), none);
  // Character 5 is in range and unpaired, so only its type is wrong.
  EXPECT_EQ(Execute("pairs 1:5;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("\n  Pairings may only include nucleotide data\n"
                                 "  Character 5 is a \"standard\" character\n"));
  EXPECT_EQ(Pairs(), none);
  // The parser refuses half a pair; the next command starts anew.
  EXPECT_EQ(Execute("pairs 1:2, 3;"), ERROR);
  // Characters 1 and 2 still carry pair 1 from the refused command, and 3 carries pair 2. Without
  // the clearing at the start, character 1 would count as taken.
  EXPECT_EQ(Execute("pairs 1:3;"), NO_ERROR) << printed;
  EXPECT_THAT(Pairs(), ElementsAre(1, 0, 1, 0, 0, 0));
}

TEST_F(SitesTest, BreaksAddUpUntilOneIsWrong) {
  ASSERT_EQ(Execute("databreaks 4;"), NO_ERROR) << printed;
  EXPECT_EQ(printed,
            "   One data break found after character 4 \n"
            "   Successfully defined one break in data\n");
  // The 4 comes from the command before, and the numbers print in rising order although 6 was
  // given first.
  ASSERT_EQ(Execute("databreaks 6 2;"), NO_ERROR) << printed;
  EXPECT_EQ(printed,
            "   Character number 6 is the last character. Kestrel will define the\n"
            "   break, even though it doesn't make too much sense.\n"
            "   3 data breaks found after characters: 2 4 6 \n"
            "   Successfully defined 3 breaks in data\n");
  EXPECT_THAT(Breaks(), ElementsAre(2, 4, 6));
  // The refused 0 removes the three breaks that two accepted commands had set.
  EXPECT_EQ(Execute("databreaks 0;"), ERROR);
  EXPECT_EQ(printed, "   Character number 0 is out of range (should be between 1 and 6)\n");
  EXPECT_THAT(Breaks(), ElementsAre());
}

}  // namespace
}  // namespace kestrel
