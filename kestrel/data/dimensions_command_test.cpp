/*
 * Runs dimensions commands as text and checks both what they print and what they leave in the
 * records of taxa and characters. One test follows a command that succeeds, one calls the
 * allocation directly with huge counts, and a table of refused commands checks that nothing
 * remains after an error.
 */
#include "kestrel/data/dimensions_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class DimensionsTest : public KestrelTest {};

TEST_F(DimensionsTest, MakeRoomForTheData) {
  // The later nchar=20 wins over nchar=7, and nchar may come before ntax.
  ASSERT_EQ(Execute("begin data;\ndimensions nchar=7 ntax=5 nchar=20;"), NO_ERROR);
  EXPECT_EQ(printed,
            "   Reading data block\n      Allocated taxon set\n      Allocated matrix\n"
            "      Defining new matrix with 5 taxa and 20 characters\n");
  EXPECT_EQ(characters.charInfo.size(), 20U);
  // Each of the 5 taxa starts with its own number as its only entry.
  EXPECT_EQ(taxa.speciespartitionId, (std::vector<std::vector<int>>{{1}, {2}, {3}, {4}, {5}}));
}

TEST_F(DimensionsTest, AreRefusedBeyondMemory) {
  // Set directly, past CheckCounts. The size in the message is 4 * 2147483647 * 2147483647, which
  // fits in 64 unsigned bits but not in signed ones.
  taxa.numTaxa = characters.numChar = 2147483647;
  testing::internal::CaptureStdout();
  EXPECT_EQ(AllocCharacters(), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::EndsWith("   Problem allocating matrix (18446744056529682436)\n"
                                "   Problem allocating matrix\n"));
  // A failed allocation also takes the count back, so that no number remains without its arrays.
  EXPECT_EQ(taxa.numTaxa, 0);
}

struct RefusedDimensions {
  std::string name, commands, message;
};
class RefusedDimensionsTest : public KestrelTest,
                              public testing::WithParamInterface<RefusedDimensions> {};

TEST_P(RefusedDimensionsTest, LeaveNoData) {
  EXPECT_EQ(Execute(GetParam().commands), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  // Holds as well for the cases whose first command succeeded: the failing second one leaves
  // nothing of the first.
  EXPECT_EQ(taxa.numTaxa, 0);
  EXPECT_EQ(characters.numChar, 0);
  EXPECT_TRUE(taxa.taxaInfo.empty());
  EXPECT_TRUE(characters.charInfo.empty());
}
// Zero counts pass CheckCounts and are refused when room is made. 4294967297 is 2^32 + 1, which
// would become 1 if it were cut to 32 bits. The 900 by 900 matrix, 810000 entries, is within the
// limit at the prompt, so its error comes from the allocation.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedDimensionsTest,
    testing::Values(
        RefusedDimensions{"OutsideBlocks", "dimensions ntax=2;",
                          "Dimensions can only be defined in a data, characters or taxa block"},
        RefusedDimensions{"OneMissing", "begin data; dimensions ntax=2;",
                          "Expecting both Ntax and Nchar to be defined in a data block"},
        RefusedDimensions{"CharactersInTaxa", "begin taxa; dimensions nchar=2;",
                          "You cannot define nchar in a taxa block"},
        RefusedDimensions{"TaxaInCharacters", "begin characters; dimensions ntax=2;",
                          "You cannot define ntax in a characters block"},
        RefusedDimensions{"NoTaxaBefore", "begin characters; dimensions nchar=2;",
                          "Number of taxa not defined"},
        RefusedDimensions{"NoTaxa", "begin data; dimensions ntax=0 nchar=2;",
                          "Number of taxa is 0"},
        RefusedDimensions{"NoCharacters", "begin data; dimensions ntax=2 nchar=0;",
                          "Number of characters is 0"},
        RefusedDimensions{"BeyondInt", "begin data; dimensions ntax=2 nchar=4294967297;",
                          "Invalid argument for Nchar"},
        RefusedDimensions{"BeyondTheText", "begin taxa; dimensions ntax=100000000;",
                          "There is no room for so many taxa or characters at the prompt"},
        RefusedDimensions{"SecondOfData",
                          "begin data; dimensions ntax=2 nchar=2; dimensions ntax=900 nchar=900;",
                          "Problem allocating matrix"},
        RefusedDimensions{"SecondOfTaxa", "begin taxa; dimensions ntax=2; dimensions ntax=900;",
                          "Problem allocating taxon set"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
