/*
 * Reads format commands inside a data block of 3 taxa and 12 characters and compares the messages
 * and the stored types, divisions and symbols. A table covers options that are refused, and the
 * last test covers commands in the wrong place. ReadFormat opens a new block on each call, so a
 * format starts without the settings of the one before.
 */
#include "kestrel/data/format_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class FormatTest : public KestrelTest {
 protected:
  // In a data block with 12 characters.
  Status ReadFormat(const std::string& options) {
    return Execute("begin data; dimensions ntax=3 nchar=12;\nformat " + options + ";");
  }
};

TEST_F(FormatTest, SetsTypesAndSymbols) {
  // The same options fail with a ';' between the quotes, as it ends the command there. The '=' and
  // the brackets are skipped in the second try.
  ASSERT_EQ(ReadFormat("interleave symbols=\"0 1; (x=2)\" data=prot gap=- missing=? matchchar=."),
            ERROR);
  // Names may be shortened: data=prot is read as Datatype and Protein.
  ASSERT_EQ(ReadFormat("interleave symbols=\"0 1 (x=2)\" data=prot gap=- missing=? matchchar=."),
            NO_ERROR);
  EXPECT_THAT(printed, testing::EndsWith("      Warning: Kestrel does not support 'symbols' "
                                         "specifications; default symbols assumed\n"
                                         "      Data is Protein\n      Gaps coded as -\n"
                                         "      Missing data coded as ?\n"
                                         "      Matching characters coded as .\n"));
  EXPECT_TRUE(characters.isInterleaved);
  EXPECT_EQ(characters.charInfo[11].charType, PROTEIN);
  EXPECT_EQ(characters.gapId, '-');
  EXPECT_EQ(characters.missingId, '?');
  EXPECT_EQ(characters.matchId, '.');
  // The new block forgets interleaving and symbols; a symbol that is not set is 0.
  ASSERT_EQ(ReadFormat("datatype=dna"), NO_ERROR);
  EXPECT_FALSE(characters.isInterleaved);
  EXPECT_EQ(characters.gapId, 0);
}

TEST_F(FormatTest, DividesMixedData) {
  // Dna takes 1 to 5, 8 and 10 to 12, the last; standard takes 6 and 9, as \3 steps from 6 to 9;
  // rna takes 7.
  ASSERT_EQ(ReadFormat("datatype=mixed(dna:1-5 8 10-., standard:6-9\\3, rna: 7)"), NO_ERROR)
      << printed;
  EXPECT_THAT(printed, testing::EndsWith("      Data is Mixed\n"
                                         "         Data for partition 1 is Dna\n"
                                         "         Data for partition 2 is Standard\n"
                                         "         Data for partition 3 is Rna\n"
                                         "      There are a total of 3 default data divisions\n"));
  std::string types;
  std::string divisions;
  for (int c = 0; c < 12; ++c) {
    types += std::to_string(characters.charInfo[c].charType);
    divisions += std::to_string(characters.partitionId[c][0]);
  }
  // One digit per character: Dna is 1, Rna 2, Standard 5. Sites 6 and 9 show 5 and site 7 shows 2.
  EXPECT_EQ(types, "111115215111");
  EXPECT_EQ(divisions, "111112312111");
  // Another format replaces it.
  ASSERT_EQ(Execute("format datatype=mixed(protein:1-.);"), NO_ERROR) << printed;
  // The second format counts its divisions from one again, although it stands in the same block;
  // without the reset its characters would seem to be taken twice.
  EXPECT_EQ(characters.numDivisions, 1);
  EXPECT_EQ(characters.partitionId[11][0], 1);
}

struct RefusedFormat {
  std::string name, options, message;
};
class RefusedFormatTest : public FormatTest, public testing::WithParamInterface<RefusedFormat> {};

TEST_P(RefusedFormatTest, SaysWhy) {
  EXPECT_EQ(ReadFormat(GetParam().options), ERROR);
  EXPECT_THAT(printed, HasSubstr("      " + GetParam().message + "\n"));
}
// The first two cases fail in DoFormat, at a site without a division; site 11 is the first that
// 1-10 leaves out. The steps of 1-10\3 reach 1, 4, 7 and 10, so protein:1-5 shares sites 1 and 4.
// The others fail earlier, at one of their tokens.
INSTANTIATE_TEST_SUITE_P(
    Options, RefusedFormatTest,
    testing::Values(
        RefusedFormat{"NoDataType", "gap=-", "The partition for site 1 is incorrect"},
        RefusedFormat{"UncoveredSites", "datatype=mixed(dna:1-10)",
                      "The partition for site 11 is incorrect"},
        RefusedFormat{
            "SharedSites", "datatype=mixed(dna:1-10\\3,protein:1-5)",
            "Improperly formatted partition (same character found in multiple partitions)"},
        RefusedFormat{"HighSite", "datatype=mixed(dna:1-13)",
                      "Character number 13 is out of range (should be between 1 and 12)"},
        RefusedFormat{"NestedMixed", "datatype=mixed(mixed:1-12)",
                      "Cannot have mixed datatype within a mixed datatype"},
        RefusedFormat{"UnknownType", "datatype=text", "Invalid data type argument"},
        RefusedFormat{"LongSymbol", "gap=xx", "Invalid gap argument xx"},
        RefusedFormat{"SameSymbol", "missing=? gap=- matchchar=?",
                      "Matching character matches gap or missing characters"},
        RefusedFormat{"Equate", "equate=\"x=(01)\"",
                      "Error: Kestrel does not support 'Equate' macros; please remove or comment "
                      "out"}),
    [](const auto& test) { return test.param.name; });

TEST_F(FormatTest, HasItsPlace) {
  EXPECT_EQ(Execute("format datatype=dna;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Formats can only be defined in a data or characters block\n"));
  EXPECT_EQ(Execute("begin data; format datatype=dna;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("      The dimensions of the matrix must be defined before the "
                                 "format\n"));
  // Cut before "end;", the block stays open, so the format comes after the matrix of the same
  // block.
  const std::string block = DataBlock({"a AC", "b AC", "c AC"});
  EXPECT_EQ(Execute(block.substr(0, block.find("end;")) + "format datatype=protein;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("      The format must be defined before the matrix\n"));
  // Still the type of the matrix: the place is checked before a value is stored.
  EXPECT_EQ(characters.charInfo[0].charType, DNA);
}

}  // namespace
}  // namespace kestrel
