/*
 * Runs get_args on whole command lines and looks at what it leaves: the two records, the global
 * `runFiles`, the printed text and the status. ReadWords is the way in for the tests; it catches
 * the RunEnd by which a refused run or a help page ends and turns it into a plain result. ReadLine
 * splits a line at blanks for it. Accepted lines are compared field by field, while refused ones
 * are rows of a table, each with a piece of the message it must give. The file names in the lines
 * need not exist, because get_args opens none of them.
 */
#include "tarpan/options/command_line.hpp"

#include <sstream>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/records/partition_records.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// `status` stays 0 if get_args returns normally, so a 0 alone doesn't tell a finished scan from a
// help page; `output` does.
struct CommandLine {
  analysisDef adef;
  treeOptions options;
  int status = 0;
  std::string output;
};

// Splits at white space and knows no quotes, so an empty argument or one with a blank has to go
// through ReadWords. The {} is the end of the stream.
std::vector<std::string> SplitWords(const std::string& line) {
  std::istringstream words(line);
  return {std::istream_iterator<std::string>(words), {}};
}

// Every call has new records, since get_args clears only `runFiles`. The exception is caught in
// here so that the capture of stdout is ended in each case; otherwise it would still be on when
// the next call starts its own.
CommandLine ReadWords(const std::vector<std::string>& words, bool threaded = false) {
  CommandLine result;
  testing::internal::CaptureStdout();
  try {
    get_args(words, threaded, result.adef, result.options);
  } catch (const RunEnd& end) {
    result.status = end.Status();
  }
  result.output = testing::internal::GetCapturedStdout();
  return result;
}

CommandLine ReadLine(const std::string& line) { return ReadWords(SplitWords(line)); }

// Mixes the ways to write an option: an argument in the same word (-nrun1, -fo), one in the next
// word, and two flags in one word (-dD). `runFiles` is global and is read right after the call,
// before another one clears it.
TEST(CommandLineTest, FillsTheRecords) {
  const CommandLine run = ReadLine(
      "-s a.phy -nrun1 -m PROTGAMMAWAGF -dD -p 12345 -N 10 -o A,,B -c 4 -e 0.5 -w out -fo");
  EXPECT_EQ(run.output, "");
  EXPECT_EQ(runFiles.seq_file, "a.phy");
  EXPECT_EQ(runFiles.run_id, "run1");
  // "-w out" has no leading '/', so the path is taken from the root.
  EXPECT_EQ(runFiles.workdir, "/out/");
  EXPECT_EQ(run.adef.modelCode, 6);
  EXPECT_EQ(run.adef.proteinModel, WAG);
  EXPECT_TRUE(run.adef.empiricalProteinFreqs);
  EXPECT_TRUE(run.adef.randomStartingTree);
  EXPECT_TRUE(run.options.searchConvergenceCriterion);
  EXPECT_EQ(run.adef.parsimonySeed, 12345);
  EXPECT_EQ(run.adef.numberOfRuns, 10);
  // The empty name between the two commas is kept as an entry.
  EXPECT_THAT(run.options.outgroupNames, ElementsAre("A", "", "B"));
  EXPECT_EQ(run.adef.rateCategoryCount, 4);
  EXPECT_EQ(run.adef.likelihoodEpsilon, 0.5);
  // Comes from the row 'o' of -f, the one with searchCutoff = false.
  EXPECT_FALSE(run.options.useSearchCutoff);
}

// The 1000 stands nowhere in the line: ReadRuns sets it along with a criterion. autoMRE is number
// 2, counted from 0.
TEST(CommandLineTest, StopsBootstrapsByACriterion) {
  const CommandLine run = ReadLine("-s a -n r -m GTRCAT -p 1 -x 7 -# autoMRE");
  EXPECT_TRUE(run.adef.bootStopping);
  EXPECT_EQ(run.adef.numberOfRuns, 1000);
  EXPECT_EQ(run.options.bootStopCriterion, 2);
}

// Each earlier choice would leave a mark if it were applied at once: -f b sets treeTaxaOnly, -f h
// sets likelihoodTest, -f S turns off fast scaling and pattern compression, and MR_DROP sets
// leaveDropMode. Only the last one, -f e, may reach the records.
TEST(CommandLineTest, KeepsNothingOfAnEarlierAnalysis) {
  const CommandLine run = ReadLine("-f b -f h -f S -J MR_DROP -f e -t t -s a -n r -m GTRGAMMA");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.adef.mode, MODEL_OPTIMIZATION);
  EXPECT_FALSE(run.adef.treeTaxaOnly);
  EXPECT_FALSE(run.adef.likelihoodTest);
  EXPECT_FALSE(run.adef.leaveDropMode);
  EXPECT_TRUE(run.adef.compressPatterns);
  EXPECT_TRUE(run.options.useFastScaling);
  // Both need the scaling of every site, whatever -f says.
  EXPECT_FALSE(ReadLine("-G 0.1 -f e -t t -s a -n r -m GTRGAMMA").options.useFastScaling);
  EXPECT_FALSE(ReadLine("-X -f e -t t -s a -n r -m PROTGAMMAWAG").options.useFastScaling);
}

// The defaults are what a model without I, matrix or F must leave behind. GTRCAT therefore expects
// JTT too, although it is no protein model.
struct ModelNameCase {
  std::string name;
  int modelCode;  // 0: no such model
  bool estimateInvariant = false;
  int proteinModel = JTT;
  bool empiricalProteinFreqs = false;
};
class ModelNameTest : public testing::TestWithParam<ModelNameCase> {};

// PROTGAMMAILGF first sets an invariant proportion, LG and empirical frequencies. A following
// GTRCAT must take all three back, or its row fails. The -p is there because the default analysis
// asks for a seed.
TEST_P(ModelNameTest, SetsTheModel) {
  const ModelNameCase& expected = GetParam();
  // The model named last counts alone.
  const CommandLine run =
      ReadWords({"-m", "PROTGAMMAILGF", "-m", expected.name, "-s", "a", "-n", "r", "-p", "1"});
  // A refused name leaves no fields worth comparing. The message must repeat the name and go on
  // with the list of models.
  if (expected.modelCode == 0) {
    EXPECT_EQ(run.status, -1);
    EXPECT_THAT(run.output, HasSubstr("Model " + expected.name + " does not exist\n\nFor BINARY"));
    return;
  }
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.adef.modelCode, expected.modelCode);
  EXPECT_EQ(run.adef.estimateInvariant, expected.estimateInvariant);
  EXPECT_EQ(run.adef.proteinModel, expected.proteinModel);
  EXPECT_EQ(run.adef.empiricalProteinFreqs, expected.empiricalProteinFreqs);
}
// DAYHOFF ends in an F of its own, so only DAYHOFFF asks for empirical frequencies. GTR has them
// without an F, and PROTGAMMAGTRF is no model. The names also serve as test names, so they must
// differ and hold only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(
    Names, ModelNameTest,
    testing::Values(ModelNameCase{"GTRCAT", 1}, ModelNameCase{"GTRGAMMAI", 2, true},
                    ModelNameCase{"BINCATI", 3, true}, ModelNameCase{"MULTIGAMMA", 8},
                    ModelNameCase{"PROTCATJTT", 5},
                    ModelNameCase{"PROTCATIGTR", 5, true, GTR, true},
                    ModelNameCase{"PROTGAMMADAYHOFF", 6, false, DAYHOFF},
                    ModelNameCase{"PROTGAMMADAYHOFFF", 6, false, DAYHOFF, true},
                    ModelNameCase{"PROTGAMMAIGTR_UNLINKED", 6, true, GTR_UNLINKED, true},
                    ModelNameCase{"PROTGAMMAGTRF", 0}, ModelNameCase{"PROTGAMMA", 0},
                    ModelNameCase{"GTRGAMMAX", 0}, ModelNameCase{"GTR", 0}),
    [](const auto& test) { return test.param.name; });

// `name` becomes the name of the test, `line` is split at blanks, and `message` is a part of the
// expected output, not the whole of it.
struct RefusedCase {
  std::string name, line, message;
};
class RefusedLineTest : public testing::TestWithParam<RefusedCase> {};

// A line that is accepted by mistake keeps status 0 and fails on the first check.
TEST_P(RefusedLineTest, EndsTheRun) {
  const CommandLine run = ReadLine(GetParam().line);
  EXPECT_EQ(run.status, -1);
  EXPECT_THAT(run.output, HasSubstr(GetParam().message));
}
// One option or word is wrong by itself here, so most lines can do without -s, -n or -m. -Q is a
// letter that mygetopt lets through and Apply refuses. "-N 0" and "-# autoMRX" take the two
// different ways out of ReadRuns: the first is a number that is too small, the second no number at
// all. "-f q" is answered with the list of analyses, of which the row looks for the last letter.
INSTANTIATE_TEST_SUITE_P(
    Values, RefusedLineTest,
    testing::Values(RefusedCase{"UnknownLetter", "-s a -Q", ": illegal option -- Q"},
                    RefusedCase{"NoArgument", "-n r -s", ": option requires an argument -- s\n"},
                    RefusedCase{"StrayWord", "-s a.phy b.phy -b 1 -N 10",
                                "\"b.phy\" belongs to no"},
                    RefusedCase{"DecimalComma", "-e 0,1", "needs a number, you specified \"0,1\""},
                    RefusedCase{"NoPrecision", "-e 0", "must be greater than zero"},
                    RefusedCase{"NoRuns", "-N 0", "-N must be at least 1"},
                    RefusedCase{"BadRuns", "-# autoMRX", "Use -# or -N option either"},
                    RefusedCase{"NoCategories", "-c 0", "-c must be at least 1"},
                    RefusedCase{"SeedZero", "-b 0",
                                "Bootstrap seed specified via -b must be greater than zero"},
                    RefusedCase{"ConstantSeed", "-p 1073741824", "gives no random numbers"},
                    RefusedCase{"RunIdWithSlash", "-n a/b", "Error character / not allowed"},
                    RefusedCase{"Threshold", "-B nan", "must be set to values between"},
                    RefusedCase{"Consensus", "-J MRX", "Use -J consensus tree option"},
                    RefusedCase{"Analysis", "-f q", "\"-f y\": classify"}),
    [](const auto& test) { return test.param.name; });
// These options are well formed one by one, and only their combination is refused, or the lack of
// one that the analysis needs. The lines are otherwise filled up with -s, -n and -m, so that a
// missing one of these doesn't end the run with another message first. All of them run with
// `threaded` false, so a rule for the threaded program needs a test of its own.
INSTANTIATE_TEST_SUITE_P(
    Combinations, RefusedLineTest,
    testing::Values(
        RefusedCase{"TwoBootstraps", "-s a -n r -m GTRCAT -b 1 -x 1 -N 5", "-x and -b at the same"},
        RefusedCase{"CatOnlyFullAnalysis", "-s a -n r -m GTRCAT -f a -x 1 -p 1 -N 5 -F",
                    "can not be combined with -F"},
        RefusedCase{"SeedForAPlacement", "-f v -t t -s a -n r -m GTRGAMMA -b 1 -N 5",
                    "does no bootstrapping"},
        RefusedCase{"ReplicatesOfAStartingTree", "-y -s a -n r -m GTRCAT -p 1 -x 1 -N 5",
                    "-y writes one starting tree"},
        RefusedCase{"SeveralStartingTrees", "-y -s a -n r -m GTRCAT -p 1 -N 5",
                    "-y writes one starting tree"},
        RefusedCase{"NoReplicates", "-s a -n r -m GTRCAT -b 1", "not specified a number of"},
        RefusedCase{"NoModel", "-s a -n r -p 1", "must specify a model of substitution"},
        RefusedCase{"NoAlignment", "-n r -m GTRCAT -p 1", "please specify an alignment"},
        RefusedCase{"NoTreeToEvaluate", "-f e -s a -n r -m GTRGAMMA", "please specify a treefile"},
        RefusedCase{"GroupsToEvaluate", "-f h -g t -z u -s a -n r -m GTRGAMMA", "a\n binary tree"},
        RefusedCase{"NoSetOfTrees", "-f n -s a -n r -m GTRGAMMA", "with the \"-z\" option"},
        RefusedCase{"NoReferenceTree", "-f v -s a -n r -m GTRGAMMA", "with the \"-t\" option"},
        RefusedCase{"NoSeed", "-s a -n r -m GTRGAMMA", "random number seed with \"-p\""},
        RefusedCase{"NoSeedOnFixedTree", "-f t -t t -s a -n r -m GTRGAMMA", "seed with \"-p\""},
        RefusedCase{"RandomAndGivenTree", "-d -g t -s a -n r -m GTRGAMMA",
                    "a multifurcating constraint tree with -g AND the computation\nof a random"},
        RefusedCase{"ConstraintIgnored", "-f E -r t -s a -n r -m GTRGAMMA", "can not respect"},
        RefusedCase{"ModelFileInFit", "-f e -t t -R m -s a -n r -m GTRGAMMA", "optimize the model"},
        RefusedCase{"ModelFileForSiteModels", "-f g -z t -X -R m -s a -n r -m PROTGAMMALG",
                    "(-R) has no protein models of single sites"},
        RefusedCase{"ProteinFileBesidePartitions", "-P m -q q -s a -n r -m PROTGAMMALG -p 1",
                    "[FILE], gene = 1-30"},
        RefusedCase{"ModelFileUnderCat", "-R m -s a -n r -m GTRCAT -p 1", "evaluated under GAMMA"},
        RefusedCase{"GenesOutsideMeshSearch", "-C -s a -n r -m GTRCAT -p 1", "-f i and -f I"},
        RefusedCase{"PackedGenes", "-C -M -q p -U -f i -s a -n r -m GTRCAT -p 1", "-C and -U"},
        RefusedCase{"SiteModelsUnderCat", "-X -s a -n r -m PROTCATWAG -p 1", "under the GAMMA"},
        RefusedCase{"WeightedPairs", "-a w -S x -s a -n r -m GTRCAT -p 1", "(-a) can not"}),
    [](const auto& test) { return test.param.name; });

// The same words pass or fail by `threaded` alone: -T 1 is of no concern to the program without
// threads.
TEST(CommandLineTest, WantsSeveralThreadsInTheThreadedProgram) {
  const std::vector<std::string> words = SplitWords("-s a -n r -m GTRGAMMA -f e -t t -T 1");
  EXPECT_EQ(ReadWords(words, false).status, 0);
  const CommandLine run = ReadWords(words, true);
  EXPECT_EQ(run.status, -1);
  EXPECT_THAT(run.output, HasSubstr("number of threads is currently set to 1\n"));
}

// The row NoAlignment shows that a search without -s is refused; a consensus reads only the trees
// of -z.
TEST(CommandLineTest, NeedsNoAlignmentForTreesAlone) {
  EXPECT_EQ(ReadLine("-J MR -z t -n r -m GTRCAT").status, 0);
}

// The text must be checked as well, because status 0 is also what ReadWords starts with. The line
// looked for stands in the middle piece of the help page.
TEST(CommandLineTest, HelpIsNoFailure) {
  const CommandLine run = ReadLine("-h");
  EXPECT_EQ(run.status, 0);
  EXPECT_THAT(run.output, HasSubstr("\"-f d\": new rapid hill-climbing"));
}

}  // namespace
}  // namespace tarpan
