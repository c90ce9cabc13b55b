/*
 * Checks which partitions are stored, how selecting one resizes the model records, and which are
 * refused. Data of two types, six nucleotides and two standard characters, makes it possible to
 * mix types in a division. The refused cases run one command each and then make sure that neither
 * a name nor a division number was added.
 */
#include "kestrel/data/character_partitions.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class PartitionsTest : public KestrelTest {
 protected:
  // Six nucleotides and two standard characters.
  void ReadData() {
    // The escaped backslash reaches the command as "3-6\3", every third character from 3 to 6, so
    // thirds holds 3 and 6.
    ASSERT_EQ(Execute(DataBlock({"a ACGTAC01", "b ACGTAC10", "c ACGTAC01"},
                                "datatype=mixed(dna:1-6,standard:7-8)") +
                      "charset thirds = 3-6\\3;"),
              NO_ERROR)
        << printed;
  }
  // Reads one column of partitionId: the division of each character in the given partition.
  static std::vector<int> Divisions(int partition) {
    std::vector<int> divisions;
    for (const std::vector<int>& row : characters.partitionId) divisions.push_back(row[partition]);
    return divisions;
  }
};

TEST_F(PartitionsTest, AreStoredAndSelected) {
  ReadData();
  // Mixes ranges, a character set and the dot for the last character. Division 1 gets 1, 2, 4 and
  // 5, thirds gives 3 and 6 to division 2, and "7 ." puts 7 and 8 into division 3.
  ASSERT_EQ(Execute("partition codons = 3: 1-2 4-5, thirds, 7 .;"), NO_ERROR) << printed;
  EXPECT_EQ(printed, "   Defining partition called codons\n");
  EXPECT_EQ(Divisions(1), (std::vector<int>{1, 1, 2, 1, 1, 2, 3, 3}));
  // The new partition is only stored. The default one stays current, with a division for each of
  // the two data types.
  EXPECT_EQ(characters.partitionNum, 0);
  EXPECT_EQ(characters.numCurrentDivisions, 2);

  // Partition 1 is the new one, as the default holds 0. Its three divisions set the size of the
  // parameters, the settings and the rows of the link table.
  ASSERT_EQ(SetPartition(1), NO_ERROR);
  EXPECT_EQ(characters.partitionNum, 1);
  EXPECT_EQ(characters.numCurrentDivisions, 3);
  EXPECT_EQ(modelParams.size(), 3U);
  EXPECT_EQ(modelSettings.size(), 3U);
  EXPECT_EQ(links.linkTable[0].size(), 3U);
}

struct RefusedPartition {
  std::string name, command, message;
};
class RefusedPartitionTest : public PartitionsTest,
                             public testing::WithParamInterface<RefusedPartition> {};

TEST_P(RefusedPartitionTest, IsNotStored) {
  ReadData();
  EXPECT_EQ(Execute("partition " + GetParam().command + ";"), ERROR);
  // Looks for the message anywhere, since the line that announces the partition is printed before
  // many of these refusals.
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  EXPECT_EQ(characters.numDefinedPartitions(), 1);
  // Names and rows are stored in separate steps, so an unchanged number of partitions alone
  // wouldn't show that the rows were left as they were.
  EXPECT_EQ(characters.partitionId[0].size(), 1U);
}
// "OneTooMany" and "TwoTooMany" are refused at different points: three lists for two divisions are
// counted at the end, while the fourth list is stopped at its comma. "LargestNumber" would
// overflow if one were added to the announced number. "RepeatedCharacter" repeats a character by
// number, which is an error, while "EmptyDivision" repeats two through a set, which moves them.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedPartitionTest,
    testing::Values(
        RefusedPartition{"TooFew", "p = 2: 1-.",
                         "Did not find correct number of partitions (expecting 2, found 1)"},
        RefusedPartition{"OneTooMany", "p = 2: 1-2, 3-6, 7-8",
                         "Did not find correct number of partitions (expecting 2, found 3)"},
        RefusedPartition{"TwoTooMany", "p = 2: 1-2, 3-6, 7, 8",
                         "Too many partitions of the data (expecting 2)"},
        RefusedPartition{
            "LargestNumber", "p = 2147483647: 1-4, 5-8",
            "Did not find correct number of partitions (expecting 2147483647, found 2)"},
        RefusedPartition{"MissingCharacter", "p = 2: 1-5, 7-8",
                         "Character 6 not included in partition"},
        RefusedPartition{"RepeatedCharacter", "p = 2: 1-6, 6-8",
                         "Character 6 defined more than once"},
        RefusedPartition{"EmptyDivision", "p = 3: 3 6, thirds, 1 2 4 5 7 8",
                         "Could not find a single character for division 1"},
        RefusedPartition{"TwoTypes", "p = 2: 1-5, 6-8",
                         "There are two different data types for partition division 2"},
        RefusedPartition{"UsedName", "default = 1: 1-.",
                         "Partition name 'default' has been used previously"},
        RefusedPartition{"LongName", std::string(100, 'x') + " = 1: 1-.",
                         "Partition name is too long. Max 100 characters"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
