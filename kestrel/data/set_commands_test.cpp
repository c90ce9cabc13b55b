/*
 * Runs whole charset and taxset commands through the parser and compares the stored sets and the
 * printed messages. ReadData first gives a matrix with one charset and one taxset, which therefore
 * have index 0, and the sets that a test defines follow from index 1. Accepted lists and refused
 * commands are tables of cases, each run on fresh data. The last test leaves the matrix out on
 * purpose.
 */
#include "kestrel/data/set_commands.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// The elements of a set, counted from 1.
std::vector<int> Members(const BitSet& set, int elements) {
  std::vector<int> members;
  for (int i = 0; i < elements; ++i) {
    // Bits count from 0 and the expected members from 1.
    if (IsBitSet(i, set)) members.push_back(i + 1);
  }
  return members;
}

class SetsTest : public KestrelTest {
 protected:
  // 40 characters, of which the charset odds holds 1, 3 and 5; taxa a, b, c, 2, with the taxset
  // bc.
  void ReadData() {
    const std::string states(40, 'A');
    // In "bc = 2 3" the 2 is a number and gives the second taxon, b, although the fourth taxon is
    // named 2. The step in "1-5\2" picks 1, 3 and 5.
    ASSERT_EQ(Execute(DataBlock({"a " + states, "b " + states, "c " + states, "2 " + states}) +
                      "charset odds = 1-5\\2; taxset bc = 2 3;"),
              NO_ERROR)
        << printed;
  }
};

// `list` is the text after the equals sign, `members` the expected characters counted from 1, and
// `name` the suffix of the test's name.
struct ListCase {
  std::string name, list;
  std::vector<int> members;
};
class CharsetTest : public SetsTest, public testing::WithParamInterface<ListCase> {};

TEST_P(CharsetTest, HoldsTheCharactersOfTheList) {
  ReadData();
  ASSERT_EQ(Execute("charset s = " + GetParam().list + ";"), NO_ERROR) << printed;
  // The whole output is compared: nothing from ReadData may remain in it, and the list itself must
  // print nothing.
  EXPECT_EQ(printed, "   Defining charset called s\n");
  EXPECT_EQ(Members(characters.charSet[1], 40), GetParam().members);
}
// LastOne takes 35, 37 and 39 from the range up to 40, then 40 for the point, then 34, so nothing
// repeats. Backwards is accepted but empty, since its loop from 5 to 3 never runs. In NameAgain
// the odds 1 and 3 are in the list already, which is allowed for members of a named set, and the
// name matches in capitals too.
INSTANTIATE_TEST_SUITE_P(Lists, CharsetTest,
                         testing::Values(ListCase{"Steps", "1-10\\3", {1, 4, 7, 10}},
                                         ListCase{"LastOne", "35-.'2 . 34", {34, 35, 37, 39, 40}},
                                         ListCase{"Backwards", "5-3", {}},
                                         ListCase{"NameAfterNumber", "2 odds", {1, 2, 3, 5}},
                                         ListCase{"NameAgain", "1-4 ODDS 7", {1, 2, 3, 4, 5, 7}}),
                         [](const auto& test) { return test.param.name; });

// `message` is the expected line without its indent and line end.
struct RefusedSet {
  std::string name, command, message;
};
class RefusedSetTest : public SetsTest, public testing::WithParamInterface<RefusedSet> {};

TEST_P(RefusedSetTest, IsNotStored) {
  ReadData();
  EXPECT_EQ(Execute(GetParam().command), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  // One set of each kind comes from ReadData, so a count of 1 shows that the refused set wasn't
  // added.
  EXPECT_EQ(characters.numCharSets(), 1);
  EXPECT_EQ(taxa.numTaxaSets(), 1);
}
// The steps fail because 1 is below the smallest step, 2, and because 4 alone is no range. In
// "1-4-8" the second dash finds a range that has its end already. BeyondInt prints the text of the
// token, as the number has no int value. LongName has 100 letters, one more than allowed.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedSetTest,
    testing::Values(
        RefusedSet{"StepOfOne", "charset s = 1-10\\1;", "Improperly formatted charset"},
        RefusedSet{"StepWithoutRange", "charset s = 4\\2;", "Improperly formatted charset"},
        RefusedSet{"DoubleRange", "charset s = 1-4-8;", "Improperly formatted charset"},
        RefusedSet{"Repeated", "charset s = 1 2 1;", "Character 1 defined more than once"},
        RefusedSet{"TooHigh", "charset s = 39-41;",
                   "Character number 41 is out of range (should be between 1 and 40)"},
        RefusedSet{"BeyondInt", "taxset s = 99999999999;",
                   "Taxon number 99999999999 is out of range (should be between 1 and 4)"},
        RefusedSet{"UnknownCharset", "charset s = 1 evens;",
                   "Could not find a character set called evens"},
        RefusedSet{"UnknownTaxset", "taxset s = d;", "Could not find a taxset called d"},
        RefusedSet{"CharsetNamedByNumber", "charset 123 = 1;", "Charset name may not be a number"},
        RefusedSet{"UsedCharsetName", "charset Odds = 1;", "Charset name has been used previously"},
        RefusedSet{"UsedTaxsetName", "taxset BC = 1;", "Taxset name has been used previously"},
        RefusedSet{"LongName", "taxset " + std::string(100, 'x') + " = 1;",
                   "Taxset name is too long"}),
    [](const auto& test) { return test.param.name; });

TEST_F(SetsTest, TaxsetsTakeTaxaBeforeSets) {
  ReadData();
  // The sets get the indexes 1 to 3 after bc. A taxset may be called 123 or share the name of a
  // taxon. In "both = c ." the c means taxon 3, not the taxset c that holds taxon 1, and the point
  // adds taxon 4.
  ASSERT_EQ(Execute("taxset 123 = 1 BC; taxset c = 1; taxset both = c .;"), NO_ERROR) << printed;
  EXPECT_EQ(Members(taxa.taxaSet[1], 4), (std::vector<int>{1, 2, 3}));
  EXPECT_EQ(Members(taxa.taxaSet[3], 4), (std::vector<int>{3, 4}));
}

TEST_F(SetsTest, NeedAMatrix) {
  // ReadData isn't called here, so the very first token of each command is refused, before
  // "Defining" is printed.
  EXPECT_EQ(Execute("charset s = 1;"), ERROR);
  EXPECT_EQ(printed, "   A matrix must be specified before charsets can be defined\n");
  EXPECT_EQ(Execute("taxset s = 1;"), ERROR);
  EXPECT_EQ(printed, "   A matrix must be specified before taxsets can be defined\n");
}

}  // namespace
}  // namespace kestrel
