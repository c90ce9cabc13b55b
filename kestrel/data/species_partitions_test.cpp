/*
 * Runs speciespartition commands on four taxa and checks what is stored, what selecting a
 * partition changes and which messages refuse a command. One partition exists before any command,
 * so a new one has index 1 and a refused one must leave the count at 1. The refused commands form
 * a table, and the last test shows that a number of taxa alone isn't enough.
 */
#include "kestrel/data/species_partitions.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class SpeciesTest : public KestrelTest {
 protected:
  void ReadData() {
    ASSERT_EQ(Execute(DataBlock({"ape A", "bat A", "cat A", "dog A"})), NO_ERROR) << printed;
  }
};

TEST_F(SpeciesTest, PartitionsAreStoredAndSelected) {
  ReadData();
  // dog is taxon 4, so X holds 4 and 1, and Y holds 2 and 3. The ids by taxon are 1, 2, 2, 1.
  ASSERT_EQ(Execute("speciespartition sp = X: dog 1, Y: 2-3;"), NO_ERROR) << printed;
  EXPECT_EQ(printed, "   Defining speciespartition called sp\n");
  // Defining a partition doesn't select it; the number of species changes only after the call
  // below.
  EXPECT_EQ(taxa.numSpecies, 4);
  SetSpeciespartition(1);
  EXPECT_EQ(taxa.numSpecies, 2);
  // SpeciesOf counts from 0 while the stored ids count from 1, so taxon 1 in X gives 0.
  EXPECT_EQ(taxa.SpeciesOf(0), 0);
  EXPECT_EQ(taxa.SpeciesOf(2), 1);
  EXPECT_EQ(taxa.speciesNameSets[1].names, (std::vector<std::string>{"X", "Y"}));
}

// `command` leaves out the leading word and the semicolon, which the test adds.
struct RefusedSpeciesPartition {
  std::string name, command, message;
};
class RefusedSpeciesTest : public SpeciesTest,
                           public testing::WithParamInterface<RefusedSpeciesPartition> {};

TEST_P(RefusedSpeciesTest, AreNotStored) {
  ReadData();
  EXPECT_EQ(Execute("speciespartition " + GetParam().command + ";"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  EXPECT_EQ(taxa.numDefinedSpeciespartitions(), 1);
  // The ids are stored apart from the names, so they are checked separately for traces of the
  // refused partition.
  EXPECT_EQ(taxa.speciespartitionId[0].size(), 1U);
}
// RepeatedTaxon fails at the end of the list, when the waiting range 1-4 meets taxon 1, which has
// an id. MovedTaxon gets past that, because a name may move a taxon, but leaves species 1 empty.
// In SpeciesBeyondTaxa dog moves from species 4 to 5, above the 4 taxa. TooMany adds a sixth
// species and is refused at its comma.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedSpeciesTest,
    testing::Values(
        RefusedSpeciesPartition{"MissingTaxon", "sp = X: 1, Y: 2 4",
                                "Tip 3 not included in speciespartition"},
        RefusedSpeciesPartition{"RepeatedTaxon", "sp = X: 1, Y: 1-4",
                                "Character 1 defined more than once"},
        RefusedSpeciesPartition{"MovedTaxon", "sp = X: ape, Y: ape 2-4",
                                "Could not find a single tip for species 1"},
        RefusedSpeciesPartition{"SpeciesBeyondTaxa", "sp = V: 1, W: 2, X: 3, Y: 4, Z: dog",
                                "Speciespartition index for tip 4 out of bound (5)"},
        RefusedSpeciesPartition{
            "TooMany", "sp = V: 1, W: 2, X: 3, Y: 4, Z: dog, Z: dog",
            "Too many speciespartitions (expecting maximum 4 speciespartitions)"},
        RefusedSpeciesPartition{"UnknownTaxon", "sp = X: emu", "Could not find a tip called emu"},
        RefusedSpeciesPartition{"HighNumber", "sp = X: 1-5",
                                "Tip number 5 is out of range (should be between 1 and 4)"},
        RefusedSpeciesPartition{"UsedName", "DEFAULT = X: 1-.",
                                "Speciespartition name 'DEFAULT' has been used previously"}),
    [](const auto& test) { return test.param.name; });

TEST_F(SpeciesTest, PartitionsNeedNamedTaxa) {
  // The block gives the number of taxa but no names and no matrix, so even a partition with valid
  // numbers is refused.
  EXPECT_EQ(Execute("begin taxa; dimensions ntax=2; speciespartition sp = X: 1-2;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("A matrix or taxaset must be specified before partitions can be "
                                 "defined\n"));
}

}  // namespace
}  // namespace kestrel
