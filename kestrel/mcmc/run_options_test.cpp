/*
 * Runs option texts through the mcmcp and ssp commands and compares what they leave in chainParams
 * and what they print. Accepted and refused options are tables of cases, each with one
 * parameterized test, so a new option usually needs only a new row. Tests at the end cover what a
 * table row can't show: lists of temperatures, settings passed on to the summaries, and commands
 * given before there is data. The settings are globals, so what a command did is read straight
 * from them afterwards.
 */
#include <functional>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Defines a matrix of four taxa before the test body runs, because the commands refuse to work
// without one, as RunOptionsNeedData shows.
class RunOptionsTest : public KestrelTest {
 protected:
  RunOptionsTest() {
    EXPECT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGT", "cat ACGT", "dog ACGT"})), NO_ERROR);
  }
};

struct OptionCase {
  std::string name, option, message;
  // A function rather than a value, because the field has to be read after the command has run.
  // Text fields are compared inside the function, which then gives 1 for a match.
  std::function<KesFlt()> value;
  KesFlt expected;
};
class AcceptedOptionTest : public RunOptionsTest, public testing::WithParamInterface<OptionCase> {};

// Goes through ssp, which takes the general options such as ngen too. The whole output is
// compared, so an additional line fails the test. With mcmcp the messages would also need its
// closing "Successfully set chain parameters".
TEST_P(AcceptedOptionTest, SetsItsField) {
  ASSERT_EQ(Execute("ssp " + GetParam().option + ";"), NO_ERROR) << printed;
  EXPECT_EQ(printed, GetParam().message);
  EXPECT_EQ(GetParam().value(), GetParam().expected);
}
// A reference, so the functions below see the settings as they are when called. At namespace scope
// they can use it without a capture.
const ChainParams& p = chainParams;
// The values are compared exactly, without a tolerance. Reweighting checks the third number of its
// list, index 2, which is .5 here. For savebrlens=no the field must be 1 all the same, since the
// option is accepted with a warning but not followed.
INSTANTIATE_TEST_SUITE_P(
    Options, AcceptedOptionTest,
    testing::Values(
        OptionCase{"Count", "ngen=2000", "   Setting number of generations to 2000\n",
                   [] { return p.numGen; }, 2000},
        OptionCase{"Proportion", "burninfrac=.1", "   Setting burnin fraction to 0.10\n",
                   [] { return p.burninFrac; }, 0.1},
        OptionCase{"WithoutMessage", "stopval=0.01", "", [] { return p.stopVal; }, 0.01},
        OptionCase{"Flag", "printall=n", "   Printing only cold chains to screen\n",
                   [] { return p.printAll; }, 0},
        OptionCase{"Keyword", "diagnstat=max", "", [] { return p.diagnStat; }, MAXSTDDEV},
        OptionCase{"StartTree", "starttree=nj", "   Setting 'Starttree' to \"NJ\"\n",
                   [] { return p.startTree == "NJ"; }, 1},
        OptionCase{"Temperature", "temp=0.2", "   Setting heating parameter to 0.200000\n",
                   [] { return p.chainTemp; }, 0.2},
        OptionCase{"FileName", "filename=a-b.c/d", "", [] { return p.chainFileName == "a-b.c/d"; },
                   1},
        OptionCase{"Reweighting", "reweight=(10,20,.5)",
                   "   Setting reweighting parameter to (10.00 v, 20.00 ^) increment = 0.50\n",
                   [] { return p.weightScheme[2]; }, 0.5},
        OptionCase{"BurninInSteps", "burninss=-2",
                   "   Setting burnin for stepping-stone sampling to -2\n",
                   [] { return p.burninSS; }, -2},
        OptionCase{"Direction", "fromprior=yes", "   Setting FromPrior=Yes\n",
                   [] { return p.startFromPriorSS; }, 1},
        OptionCase{"BranchLengthsAreAlwaysSaved", "savebrlens=no",
                   "   WARNING: Ignoring savebrlens setting; since version 3.2, branch lengths are "
                   "always saved\n",
                   [] { return p.saveBrlens; }, 1}),
    [](const auto& test) { return test.param.name; });

struct RefusalCase {
  std::string name, option, message;
};
class RefusedOptionTest : public RunOptionsTest, public testing::WithParamInterface<RefusalCase> {};

// Compares the whole settings with a copy taken before the command, so a refusal must not leave
// part of a change behind. With reweight=(50,60) the sum of 110 is known only once both numbers
// are read, and by then neither may have been stored. The message is looked for as a part of the
// output, since more may be printed around it.
TEST_P(RefusedOptionTest, ChangesNothing) {
  const ChainParams before = chainParams;
  EXPECT_EQ(Execute("mcmcp " + GetParam().option + ";"), ERROR);
  EXPECT_THAT(printed, HasSubstr(GetParam().message));
  EXPECT_EQ(chainParams, before);
}
// Several values lie just past a limit: 99 for a minimum of 100, 121 runs for 120, 257 chains for
// 256, and a name of 100 characters for 99. If a limit changes, its value and its message have to
// change together. The 3000000000 is refused because it exceeds 2147483647, the largest 32-bit
// int.
INSTANTIATE_TEST_SUITE_P(
    Options, RefusedOptionTest,
    testing::Values(
        RefusalCase{"TooSmall", "ngen=0", "   Too few generations\n"},
        RefusalCase{"TooLarge", "ngen=3000000000",
                    "   3000000000 is not a whole number up to 2147483647\n"},
        RefusalCase{"Fraction", "samplefreq=1.5", "   1.5 is not a whole number"},
        RefusalCase{"CheckpointsTooClose", "checkfreq=99",
                    "   Check-pointing frequency must be at least 100\n"},
        RefusalCase{"OutOfRange", "minpartfreq=0.9",
                    "   Minimum partition frequency too high (> 0.8)\n"},
        RefusalCase{"TooManyRuns", "nruns=121", "   Too many runs (maximum of 120 runs)\n"},
        RefusalCase{"TooManyChains", "nchains=257", "   Too many chains (maximum of 256 chains)\n"},
        RefusalCase{"NoChains", "nchains=0", "   Too few chains (minimum of 1 chain)\n"},
        RefusalCase{"NegativeHeat", "temp=-0.1", ""},
        RefusalCase{"SumOfWeights", "reweight=(50,60)",
                    "   The sum of the reweighting parameters cannot exceed 100 %\n"},
        RefusalCase{"AllWeightsLowered", "reweight=(100,0)",
                    "   Cannot decrease weight of all characters\n"},
        RefusalCase{"Increment", "reweight=(10,10,0)",
                    "   The reweighting increment must be between 0 and 1\n"},
        RefusalCase{"UserTree", "starttree=user",
                    "   The 'user' setting of 'Starttree' is deprecated. Set starting trees using "
                    "'Startvals' instead.\n"},
        RefusalCase{"SeedBelongsToSet", "seed=5",
                    "   Error: Setting \"Seed\" in mcmc command is depricated. Use \"set\" command "
                    "instead.\n   For more information type \"help set\";\n"},
        RefusalCase{"UnknownWord", "data=maybe", "   Invalid argument for Data\n"},
        RefusalCase{"WithoutEffect", "pbf=yes", ""},
        RefusalCase{"LongFileName", "filename=" + std::string(100, 'x'),
                    "   Maximum allowed length of chain file name is 99 characters. The given "
                    "name:\n      '" +
                        std::string(100, 'x') + "'\n   has 100 characters.\n"}),
    [](const auto& test) { return test.param.name; });

// The option ngen follows the list in the same command, so reading must go on properly after the
// closing parenthesis. A single number afterwards has to clear userDefinedTemps, or the earlier
// list would still count.
TEST_F(RunOptionsTest, TakesTemperaturesAsListOrAsParameter) {
  ASSERT_EQ(Execute("mcmcp temp=(1.0,0.5,0.25) ngen=50;"), NO_ERROR);
  EXPECT_TRUE(chainParams.userDefinedTemps);
  EXPECT_THAT(chainParams.userTemps, ElementsAre(1.0, 0.5, 0.25));
  EXPECT_EQ(chainParams.numGen, 50);
  ASSERT_EQ(Execute("mcmcp temp=0.3;"), NO_ERROR);
  EXPECT_FALSE(chainParams.userDefinedTemps);
}

// The number of runs reaches both summaries, and the plot gets the file of the first run,
// "walk.run1.p". The second command sets only ngen, and its exact output shows that nothing is
// reported about settings it didn't touch.
TEST_F(RunOptionsTest, SummariesFollow) {
  ASSERT_EQ(Execute("mcmcp nruns=3 filename=walk;"), NO_ERROR);
  EXPECT_EQ(sumpParams.numRuns, 3);
  EXPECT_EQ(sumtParams.numRuns, 3);
  EXPECT_EQ(plotParams.fileName, "walk.run1.p");
  EXPECT_THAT(printed, HasSubstr("   Successfully set chain parameters\n"));
  ASSERT_EQ(Execute("mcmcp ngen=5;"), NO_ERROR);
  EXPECT_EQ(printed,
            "   Setting number of generations to 5\n   Successfully set chain parameters\n");
}

// Built on KestrelTest itself, since the fixture above would define the matrix whose absence is
// tested.
TEST_F(KestrelTest, RunOptionsNeedData) {
  for (const char* command : {"mcmcp ngen=5;", "ssp nsteps=5;", "mcmc;", "ss;"}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed, HasSubstr("   A character matrix must be defined first\n"));
  }
}

}  // namespace
}  // namespace kestrel
