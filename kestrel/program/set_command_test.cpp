/*
 * Checks the set command by running it as text and comparing the status, the output and the
 * settings left behind. One table of cases covers accepted values and another refused ones, both
 * through the same test body. The choice of partitions has a fixture of its own, because it needs
 * a matrix with a partition and a speciespartition defined first.
 */
#include "kestrel/program/set_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::StartsWith;

// One command and what it must lead to. `name` becomes part of the test's name, so it must be
// unique within its suite and made of letters and digits.
struct SetCase {
  std::string name, options, printed;
  bool (*holds)();  // afterwards
  Status status = NO_ERROR;
};
class SetTest : public KestrelTest, public testing::WithParamInterface<SetCase> {};

TEST_P(SetTest, ChangesSettings) {
  EXPECT_EQ(Execute("set " + GetParam().options + ";"), GetParam().status);
  EXPECT_EQ(printed, GetParam().printed);
  EXPECT_TRUE(GetParam().holds());
}
// Values at the edge are accepted: 15 is the highest precision and 2147483646 the highest seed.
// Shortened answers count too, n for no and dev for Developer.
INSTANTIATE_TEST_SUITE_P(
    Accepted, SetTest,
    testing::Values(
        SetCase{"Flags", "autoclose=n scientific=no usebeagle=yes",
                "   Setting autoclose to no\n   Setting Scientific to No\n"
                "   Setting usebeagle to yes\n",
                [] {
                  return !settings.autoClose && !settings.scientific &&
                         beagleSettings.tryToUseBEAGLE;
                }},
        SetCase{"Numbers", "precision=15 npthreads=4 beaglefreq=10",
                "   Setting Precision to 15\n   Setting Npthreads to 4\n"
                "   Setting Beaglefreq to 10\n",
                [] {
                  return settings.precision == 15 && settings.nPThreads == 4 &&
                         beagleSettings.beagleScalingFrequency == 10;
                }},
        SetCase{"Seeds", "seed=-5 swapseed=2147483646",
                "   Setting seed to -5\n   Setting swapseed to 2147483646\n",
                [] { return settings.globalSeed == -5 && settings.swapSeed == 2147483646; }},
        SetCase{"UserLevel", "userlevel=dev", "   Setting userlevel to Developer\n",
                [] { return settings.userLevel == USERLEVEL_DEVELOPER; }},
        SetCase{"Folder", "dir=D:\\data", "   Setting working directory to \"D//data/\"\n",
                [] { return settings.workingDir == "D//data/"; }},
        SetCase{"WholeFolder", "dir=out/ dir=\"\"",
                "   Setting working directory to \"out/\"\n"
                "   Setting working directory to \"\"\n",
                [] { return settings.workingDir.empty(); }}),
    [](const auto& test) { return test.param.name; });

// The first line comes from the option itself and the second is added when the command fails, so a
// refused value prints both.
const std::string kBadSeed =
    "   Error: Seed can be any natural number except 0 and 2147483647\n"
    "   Error when setting parameter \"Seed\" (2)\n";
// The fixture starts with seed 1, so this shows that a refused seed was not stored.
bool KeepsSeed() { return settings.globalSeed == 1; }
bool KeepsPrecision() { return settings.precision == 15; }
// 4294967297 is 2 to the power of 32 plus 1 and would turn into the valid seed 1 if it were cut to
// 32 bits. KeepsSeed could not tell that from no change, but the status and the message do.
INSTANTIATE_TEST_SUITE_P(
    Refused, SetTest,
    testing::Values(SetCase{"SeedZero", "seed=0", kBadSeed, KeepsSeed, ERROR},
                    SetCase{"SeedOfNoChange", "seed=-2147483647", kBadSeed, KeepsSeed, ERROR},
                    SetCase{"SeedBeyondInt", "seed=4294967297", kBadSeed, KeepsSeed, ERROR},
                    SetCase{"Precision", "precision=2",
                            "   Precision must be in the range 3 to 15\n"
                            "   Error when setting parameter \"Precision\" (2)\n",
                            KeepsPrecision, ERROR},
                    SetCase{"Keyword", "quitonerror=maybe",
                            "   No valid match for argument \"maybe\"\n"
                            "   Invalid argument for quitonerror\n"
                            "   Error when setting parameter \"Quitonerror\" (2)\n",
                            [] { return !settings.quitOnError; }, ERROR},
                    SetCase{"NoMatrix", "partition=1",
                            "   A character matrix must be defined first\n"
                            "   Error when setting parameter \"Partition\" (2)\n",
                            KeepsPrecision, ERROR}),
    [](const auto& test) { return test.param.name; });

class ChoiceTest : public KestrelTest {
 protected:
  ChoiceTest() {
    // `genes` has characters 1 and 2 in one division and 3 and 4 in the other; `kinds` puts ape
    // and cat together and bee alone. Both become the second entry of their lists.
    EXPECT_EQ(Execute(DataBlock({"ape ACGT", "bee ACGA", "cat ACCA"}) +
                      "partition genes = 2: 1-2, 3-4;\n"
                      "speciespartition kinds = mammals: 1 3, insects: 2;\n"),
              NO_ERROR)
        << printed;
  }

  // The answer to the option, without what the analysis says to it.
  std::string Answer(const std::string& option) {
    EXPECT_EQ(Execute("set " + option + ";"), NO_ERROR) << printed;
    // Keeps the first line with its line break. Without a line break find gives npos, which plus 1
    // is 0, and the answer would be empty.
    return printed.substr(0, printed.find('\n') + 1);
  }
};

TEST_F(ChoiceTest, PicksAPartitionByNameOrNumber) {
  // Names match without regard to case, and the message repeats the user's spelling.
  EXPECT_EQ(Answer("partition=GENES"),
            "   Setting GENES as the partition, dividing characters into 2 parts.\n");
  // Counted from 0, and Default is entry 0.
  EXPECT_EQ(characters.partitionNum, 1);
  EXPECT_EQ(Answer("partition=1"),
            "   Setting Default as the partition (does not divide up characters).\n");
  EXPECT_EQ(characters.numCurrentDivisions, 1);
  EXPECT_EQ(Answer("speciespartition=2"),
            "   Setting kinds as the speciespartition, dividing taxa into 2 species.\n");
  EXPECT_EQ(taxa.numSpecies, 2);
}

TEST_F(ChoiceTest, RefusesAPartitionThatIsNotThere) {
  // The beginning of a name isn't enough: gene doesn't pick genes.
  EXPECT_EQ(Execute("set partition=gene;"), ERROR);
  EXPECT_THAT(printed, StartsWith("   Could not find \"gene\" as a defined partition\n"));
  EXPECT_EQ(Execute("set partition=0;"), ERROR);
  EXPECT_THAT(printed, StartsWith("   Partition number 0 is not a valid partition. Must be between "
                                  "1 and 2.\n"));
  EXPECT_EQ(Execute("set speciespartition=3;"), ERROR);
  EXPECT_THAT(printed, StartsWith("   Speciespartition number 3 is not valid. Only 2 "
                                  "speciespartitions\n   have been defined.\n"));
}

}  // namespace
}  // namespace kestrel
