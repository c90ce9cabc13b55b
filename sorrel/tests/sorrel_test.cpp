/*
 * Runs the whole program on small files and checks its exit status, its messages and the files it
 * writes. A test writes an alignment and perhaps user trees, starts the program through Sorrel or
 * Run, and picks labelled numbers out of the statistics and lengths out of the tree. Many tests
 * compare two runs with each other, or a run with the textbook likelihood, rather than with stored
 * results. Labels are matched literally, tabs included, so a change in the report's layout must be
 * repeated here.
 */
#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/testing/textbook.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

using testing::HasSubstr;
using testing::Not;

int CountOf(const std::string& text, const std::string& part) {
  int count = 0;
  // Moves on by one character, so overlapping finds count too: "aa" is in "aaa" twice.
  for (std::size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) {
    ++count;
  }
  return count;
}

// The numbers that follow a label.
std::vector<double> NumbersBehind(const std::string& label, const std::string& text) {
  std::vector<double> numbers;
  for (std::size_t at = text.find(label); at != std::string::npos; at = text.find(label, at + 1)) {
    // Reading stops at the first character that can't belong to the number, so ":0.1,taxon2" gives
    // 0.1. A label with no number behind it makes stod throw.
    numbers.push_back(std::stod(text.substr(at + label.size())));
  }
  return numbers;
}

// The lengths come in the order of the text, so two trees can be compared one by one only if they
// are written in the same order.
std::vector<double> Lengths(const std::string& tree) { return NumbersBehind(":", tree); }

class SorrelTest : public common::ProgramTest {
 protected:
  common::Outcome Sorrel(std::vector<std::string> arguments, const std::string& input = "") {
    // The fixed seed makes runs repeatable. Tests that need another seed or no input option call
    // Run directly.
    arguments.insert(arguments.begin(), {"sorrel", "-i", "a.phy", "--r_seed", "7"});
    return Run(arguments, input);
  }
  // These names hold only without a run id, which adds a suffix to them.
  std::string Tree() const { return Read("a.phy_sorrel_tree.txt"); }
  std::string Statistics() const { return Read("a.phy_sorrel_stats.txt"); }
};

TEST_F(SorrelTest, GoesFromAnAlignmentToASupportedTree) {
  Write("a.phy", SimulatedFile({.taxa = 9, .sites = 300}));
  const common::Outcome run = Sorrel({});
  EXPECT_EQ(run.status, 0) << run.errors;
  EXPECT_THAT(run.output, HasSubstr("\n. Printing the most likely tree in file "
                                    "'a.phy_sorrel_tree.txt'...\n"));
  const std::string tree = Tree();
  EXPECT_EQ(CountOf(tree, "\n"), 1);
  EXPECT_EQ(CountOf(tree, "taxon"), 9);
  // An unrooted binary tree of 9 tips has 9 - 3 = 6 inner edges. The outermost parenthesis is
  // followed by a semicolon and isn't counted.
  EXPECT_EQ(CountOf(tree, ")0.") + CountOf(tree, ")1."), 6);  // supports of the inner edges
  EXPECT_EQ(CountOf(Statistics(), ". Log-likelihood:"), 1);
  EXPECT_THAT(Statistics(), HasSubstr("\n\n. Initial tree: \t\t\tBioNJ"));
}

// The code builds the expected model and the arguments choose the program's, so both must name the
// same one.
struct ScoreCase {
  std::string name;
  Model_Code code;
  std::vector<std::string> arguments;
};
class ScoreTest : public SorrelTest, public testing::WithParamInterface<ScoreCase> {};

// A tree that is only scored gets the log-likelihood of a textbook.
TEST_P(ScoreTest, IsThatOfATextbook) {
  const bool protein = GetParam().code == kLG;
  // Used twice, for the file and for the expected analysis; the seed within it makes both get the
  // same letters.
  const Simulation simulation{
      .taxa = 5, .sites = 40, .alphabet = protein ? kAminoAcids : kNucleotides, .gaps = 0.05};
  const std::string tree = "(taxon0:0.1,(taxon1:0.2,taxon2:0.1):0.05,(taxon3:0.3,taxon4:0.2):0.1)";
  Write("a.phy", SimulatedFile(simulation));
  Write("u.tree", tree + ";");
  // The four classes, the shape 0.6 and the share 0.2 are repeated in the expected model below and
  // must change together.
  std::vector<std::string> arguments{"-u", "u.tree", "-o",  "n",  "-b",  "0",      "-c",
                                     "4",  "-a",     "0.6", "-v", "0.2", "--quiet"};
  arguments.insert(arguments.end(), GetParam().arguments.begin(), GetParam().arguments.end());
  ASSERT_EQ(Sorrel(arguments).status, 0);

  Analysis analysis = MakeAnalysis(Simulate(simulation), GetParam().code, 4, 0.2);
  Subst_Model& model = *analysis.options->model;
  model.alpha = 0.6;
  const auto expected = TreeFor(analysis, tree);
  // The tree text has lengths over all sites, while the textbook function wants those of the
  // variable sites only.
  Br_Len_Not_Involving_Invar(*expected);
  // The shape was changed after MakeAnalysis had set up the model, so the values that depend on it
  // must be computed again.
  Set_Model_Parameters(model);
  EXPECT_NEAR(NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0],
              TextbookLikelihood(*expected), 1e-4);
}
INSTANTIATE_TEST_SUITE_P(Models, ScoreTest,
                         testing::Values(ScoreCase{"HKY85", kHKY85, {"-t", "4.0"}},
                                         ScoreCase{"GTR", kGTR, {"-m", "GTR"}},
                                         ScoreCase{"LG", kLG, {"-d", "aa"}}),
                         [](const auto& test) { return test.param.name; });

// Supports are computed on lengths without the invariable sites; the file must have the real ones.
TEST_F(SorrelTest, WritesTheSameLengthsWithAndWithoutSupports) {
  Write("a.phy", SimulatedFile({.taxa = 8, .sites = 300}));
  std::vector<std::vector<double>> lengths;
  // No supports, a kind chosen by a negative code, and two bootstrap replicates.
  for (const std::string supports : {"0", "-4", "2"}) {
    ASSERT_EQ(Sorrel({"-v", "0.3", "-b", supports, "--quiet"}).status, 0);
    lengths.push_back(Lengths(Tree()));
    double sum = 0.0;
    for (const double length : lengths.back()) sum += length;
    // The reported size must also be that of the real lengths, up to the digits printed.
    EXPECT_NEAR(NumbersBehind("Tree size: \t\t\t\t", Statistics())[0], sum, 1e-4);
  }
  EXPECT_THAT(lengths[1], testing::Pointwise(testing::DoubleNear(1e-8), lengths[0]));
  EXPECT_THAT(lengths[2], testing::Pointwise(testing::DoubleNear(1e-8), lengths[0]));
}

// The arguments choose the way to search; the model is the same for each case.
struct SearchCase {
  std::string name;
  std::vector<std::string> arguments;
};
class SearchTest : public SorrelTest, public testing::WithParamInterface<SearchCase> {};

// What the search reports is the score of the tree that it writes.
TEST_P(SearchTest, WritesTheTreeOfItsLikelihood) {
  // Both runs get the same fixed parameters, so the second can differ from the first only through
  // the tree that it reads.
  const std::vector<std::string> model{"-t", "4", "-a", "0.6", "-v", "0.2", "--quiet"};
  const auto bestScore = [&](std::vector<std::string> arguments) {
    arguments.insert(arguments.end(), model.begin(), model.end());
    EXPECT_EQ(Sorrel(arguments).status, 0);
    // Several starts write several scores, and the tree file holds the tree of the best.
    return std::ranges::max(NumbersBehind("Log-likelihood: \t\t\t", Statistics()));
  };
  Write("a.phy", SimulatedFile({.taxa = 12, .sites = 200}));
  for (const std::string supports : {"0", "-4", "1"}) {
    std::vector<std::string> arguments = GetParam().arguments;
    arguments.insert(arguments.end(), {"-b", supports});
    const double found = bestScore(arguments);
    Write("u.tree", Tree());
    // Scores the written tree without optimising anything. The tolerance covers the digits lost in
    // writing the lengths.
    EXPECT_NEAR(bestScore({"-u", "u.tree", "-o", "n", "-b", "0"}), found, 1e-3) << supports;
  }
}
INSTANTIATE_TEST_SUITE_P(
    Searches, SearchTest,
    testing::Values(SearchCase{"Interchanges", {}}, SearchCase{"Regrafts", {"-s", "spr"}},
                    SearchCase{"BestOfBoth", {"-s", "best"}},
                    SearchCase{"RandomStarts", {"-s", "spr", "--n_rand_starts", "3"}},
                    SearchCase{"FixedTopology", {"-o", "lr"}}),
    [](const auto& test) { return test.param.name; });

TEST_F(SorrelTest, FitsTheModelToATreeThatStays) {
  Write("a.phy", SimulatedFile({.taxa = 6, .sites = 300}));
  std::vector<double> scores;
  std::vector<std::string> trees;
  // First nothing is fitted, then only the model's parameters. The score must rise by more than 1
  // while the tree, lengths included, keeps its text.
  for (const std::string optimised : {"n", "r"}) {
    ASSERT_EQ(Sorrel({"-o", optimised, "-b", "0"}).status, 0);
    scores.push_back(NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0]);
    trees.push_back(Tree());
  }
  EXPECT_GT(scores[1], scores[0] + 1.0);
  EXPECT_EQ(trees[1], trees[0]);
}

TEST_F(SorrelTest, CountsTheReplicatesThatHaveAnEdge) {
  // Many sites and long edges, so that each of the replicates finds the same groups.
  Write("a.phy", SimulatedFile({.taxa = 6, .sites = 1500, .length = 0.3}));
  const common::Outcome run = Sorrel({"-b", "21", "-c", "1"});
  ASSERT_EQ(run.status, 0);
  // A line of progress holds 20 dots, so 21 replicates also show the start of a second, shorter
  // line.
  EXPECT_THAT(run.output, HasSubstr("  [....................]   20/  21\n  [.]   21/  21\n "));
  // Six tips give three inner edges, and each must be found in all 21 replicates.
  EXPECT_EQ(CountOf(Tree(), ")21:"), 3);
  EXPECT_EQ(CountOf(Read("a.phy_sorrel_boot_trees.txt"), ";\n"), 21);
  EXPECT_THAT(Read("a.phy_sorrel_boot_stats.txt"), HasSubstr("  #21\t6   \t-"));
}

// Replicates lack most amino acids, and the model never exchanges some of the others directly.
TEST_F(SorrelTest, BootstrapsProteinsOfFewAminoAcids) {
  // The six sequences use just seven amino acids: R, G, T, F, K, H and Q.
  Write("a.phy",
        "6 11\nS1 RGTFRKKHKRR\nS2 RGTGRKKKKRR\nS3 RGTFRQKHKRR\nS4 RGTGRKKKKRR\n"
        "S5 RGTFRQKHKRR\nS6 RGTFRQKHKRR\n");
  const common::Outcome run = Run({"sorrel", "-i", "a.phy", "-d", "aa", "-m", "MtMam", "-f", "e",
                                   "-b", "20", "--r_seed", "1", "--quiet"});
  EXPECT_EQ(run.status, 0) << run.output;
}

TEST_F(SorrelTest, HasWrittenTheTreeWhenAnotherFileFails) {
  Write("a.phy", SimulatedFile({.taxa = 5, .sites = 100}));
  for (const char* const kind : {"boot_trees", "lk"}) {
    // Old text without any taxon shows that the five names counted below were written by this run.
    Write("a.phy_sorrel_tree.txt", "old\n");
    const std::string failing = Path("a.phy_sorrel_" + std::string(kind) + ".txt");
    // A link can't be created over an existing file, and an earlier round may have written one.
    std::filesystem::remove(failing);
    // Writing to this Linux device fails as on a full disk, so the program can open the file but
    // not fill it.
    std::filesystem::create_symlink("/dev/full", failing);
    EXPECT_EQ(Sorrel({"-b", "5", "--print_site_lnl", "--quiet"}).status, 1);
    EXPECT_EQ(CountOf(Tree(), "taxon"), 5) << kind;
  }
}

TEST_F(SorrelTest, AppendsEachSupportedTreeOnce) {
  // Two alignments in one file, with 5 and 6 taxa.
  Write("a.phy", SimulatedFile({.taxa = 5, .sites = 100}) + "\n" +
                     SimulatedFile({.taxa = 6, .sites = 100, .seed = 2}));
  Write("a.phy_sorrel_tree.txt", "old\n");
  ASSERT_EQ(Sorrel({"-n", "2", "--append"}).status, 0);
  const std::string tree = Tree();
  EXPECT_THAT(tree, testing::StartsWith("old\n("));
  EXPECT_EQ(CountOf(tree, ";\n"), 2);
  // Inner edges of 5 and 6 tips. A tree written twice, once without and once with supports, would
  // break the count above.
  EXPECT_EQ(CountOf(tree, ")0.") + CountOf(tree, ")1."), 2 + 3);
}

TEST_F(SorrelTest, CountsNoGroupsOfATreeThatStays) {
  Write("a.phy", SimulatedFile({.taxa = 5, .sites = 100}));
  Write("u.tree", "(taxon0,taxon1,(taxon2,(taxon3,taxon4)));");
  const common::Outcome run = Sorrel({"-u", "u.tree", "-o", "lr", "-b", "3"});
  ASSERT_EQ(run.status, 0);
  EXPECT_THAT(run.output, HasSubstr("these need a search (option '-o tlr').\n"));
  // Both inner edges have a length but no support in front of it.
  EXPECT_EQ(CountOf(Tree(), "):"), 2);
  // The replicates are still run and their trees written, though no groups are counted.
  EXPECT_EQ(CountOf(Read("a.phy_sorrel_boot_trees.txt"), ";\n"), 3);
}

// These lengths, and a shape that suits them, lie below a higher peak than those of distances.
TEST_F(SorrelTest, FitsLengthsNoWorseThanTheUsers) {
  Write("a.phy",
        "8 30\nt0 ATCTCCCGCTACCCCCCGCGAACCCACTTT\nt1 TCCCCACGCGACGTATTGTGAAACTACTTT\n"
        "t2 TTCCTAACCGGCCTGGCTAATCCTGTTCTC\nt3 GTCCTTGTCTTTATCGTCAAGTTGAAAGTC\n"
        "t4 CTCTTAGACACTACGGACCAGCTGGACTTT\nt5 ATCAACGACGGCGGCAGTTACGATTGTCAA\n"
        "t6 GACTACTCCCCCTTAGAGCAGCCGTGCCAG\nt7 GGCTCTCCTAATTTGGTACAAGTGTGACCT\n");
  Write("u.tree",
        "((((t2:35.2,t3:3.3):2.25,t4:0):0,(t7:10.5,(t5:30.8,t6:0):100):75.4):73.1,t1:2,t0:0.76);");
  std::vector<double> scores;
  // The first run keeps the user's lengths and fits the model; the second may change the lengths
  // too, so it must not end lower.
  for (const std::string optimised : {"r", "lr"}) {
    ASSERT_EQ(Sorrel({"-u", "u.tree", "-m", "K80", "-v", "e", "-o", optimised, "-b", "0"}).status,
              0);
    scores.push_back(NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0]);
  }
  EXPECT_GE(scores[1], scores[0]);
}

TEST_F(SorrelTest, LeavesTheUsersTreeOnlyForABetterOne) {
  Write("a.phy",
        "8 15\nt0 CCCACGCCCATAACC\nt1 TGCGATCCCATACCC\nt2 TTCCTGCTTATATCC\nt3 GACGTCCCCATACCC\n"
        "t4 TACTCACAAATAGTC\nt5 CCCCCACCGAAACCC\nt6 TACCTCCTAACACTT\nt7 GTTCGACAGATAAAC\n");
  Write("u.tree", "((t6,(((t0,t2),t5),(t7,t4))),t3,t1);");
  std::vector<double> scores;
  // The fit on the user's topology is the bar that the search from the same tree must reach, less
  // a small allowance for where the optimisers stop.
  for (const std::string optimised : {"lr", "tlr"}) {
    ASSERT_EQ(Sorrel({"-u", "u.tree", "-c", "1", "-o", optimised, "-b", "0"}).status, 0);
    scores.push_back(NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0]);
  }
  EXPECT_GE(scores[1], scores[0] - 0.001);
}

// The likelihood of so few columns has several peaks.
TEST_F(SorrelTest, SearchesForNoLowerPeakThanAFitFinds) {
  Write("a.phy",
        "5 12\nt0 TGACGTACAAGT\nt1 TGGCGGACAGCT\nt2 TGGCGAACGATG\nt3 TGACGCACAAAT\n"
        "t4 TGGCGTCCGAAC\n");
  ASSERT_EQ(Sorrel({"-m", "010020", "-b", "0"}).status, 0);
  const double found = NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0];
  Write("u.tree", Tree());
  // Fits lengths and model again on the tree that the search found. A clearly higher score here
  // would mean that the search had stopped on a lower peak.
  ASSERT_EQ(Sorrel({"-m", "010020", "-b", "0", "-u", "u.tree", "-o", "lr"}).status, 0);
  EXPECT_NEAR(NumbersBehind("Log-likelihood: \t\t\t", Statistics())[0], found, 0.01);
}

TEST_F(SorrelTest, MakesRandomStartsAndOneFromTheDistanceTree) {
  Write("a.phy", SimulatedFile({.taxa = 7, .sites = 200}));
  const common::Outcome run = Sorrel({"-s", "spr", "--n_rand_starts", "3", "-b", "0"});
  ASSERT_EQ(run.status, 0);
  EXPECT_THAT(run.output, HasSubstr("\n. [Random start   3/  3]\n"));
  const std::vector<double> scores = NumbersBehind("Log-likelihood: \t\t\t", Statistics());
  // Three random starts and the distance tree each report a score.
  ASSERT_EQ(scores.size(), 4);
  // The best score on the screen must be the highest of those in the file.
  EXPECT_NEAR(NumbersBehind("Best log likelihood : ", run.output)[0],
              *std::ranges::max_element(scores), 1e-4);
  EXPECT_EQ(CountOf(Statistics(), "Random init tree"), 3);
  EXPECT_EQ(CountOf(Read("a.phy_sorrel_trees.txt"), ";\n"), 4);
}

TEST_F(SorrelTest, AnalysesEachDataSetWithItsOwnTree) {
  Write("a.phy", SimulatedFile({.taxa = 5, .sites = 100}) + "\n" +
                     SimulatedFile({.taxa = 6, .sites = 100, .seed = 2}));
  // The trees have 5 and 6 tips, like the data sets, so using one for the wrong set would fail on
  // the number of tips.
  Write("u.tree",
        "(taxon0,taxon1,(taxon2,(taxon3,taxon4)));\n"
        "(taxon0,taxon1,(taxon2,(taxon3,(taxon4,taxon5))));\n");
  const common::Outcome run = Sorrel({"-n", "2", "-u", "u.tree", "-o", "lr"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(run.output, HasSubstr("\n. Data set [#2]\n"));
  EXPECT_EQ(CountOf(Tree(), ";\n"), 2);
  EXPECT_THAT(Statistics(), HasSubstr("\n\n. Data set: \t\t\t\t#2"));
}

// Random starts and replicates don't use up the trees of the file.
TEST_F(SorrelTest, StartsEveryPassFromItsOwnTree) {
  const std::string alignment = SimulatedFile({.taxa = 5, .sites = 100});
  const std::string tree = "(taxon0,taxon1,(taxon2,(taxon3,taxon4)));";
  Write("a.phy", alignment + "\n" + SimulatedFile({.taxa = 6, .sites = 100}));
  // If a random start took a tree from the file, the second data set would find the wrong one or
  // none left.
  Write("u.tree", tree + "(taxon0,taxon1,(taxon2,(taxon3,(taxon4,taxon5))));");
  EXPECT_EQ(Sorrel({"-n", "2", "-u", "u.tree", "-s", "spr", "--n_rand_starts", "2"}).status, 0);
  EXPECT_EQ(CountOf(Tree(), ";\n"), 2);

  Write("a.phy", alignment);
  // Now one data set with two user trees, a replicate and random starts; just the two trees may be
  // reported, numbered 1 and 2.
  Write("u.tree", tree + tree);
  EXPECT_EQ(Sorrel({"-u", "u.tree", "-b", "1", "-s", "spr", "--n_rand_starts", "2"}).status, 0);
  EXPECT_THAT(NumbersBehind("Starting tree number: \t\t\t#", Statistics()),
              testing::ElementsAre(1, 2));
}

TEST_F(SorrelTest, KeepsTheBestOfSeveralUserTrees) {
  Write("a.phy", SimulatedFile({.taxa = 5, .sites = 400}));
  // Three different topologies of the same taxa. The last has no semicolon, so the end of the file
  // must end it too.
  Write("u.tree",
        "(taxon0,taxon1,(taxon2,(taxon3,taxon4)));\n"
        "(taxon0,taxon4,(taxon2,(taxon3,taxon1)));\n"
        "(taxon2,taxon3,(taxon0,(taxon1,taxon4)))");
  ASSERT_EQ(Sorrel({"-u", "u.tree", "-o", "lr"}).status, 0);
  // Only the best tree is written, but the statistics report each of the three starts.
  EXPECT_EQ(CountOf(Tree(), ";\n"), 1);
  EXPECT_EQ(CountOf(Statistics(), "Starting tree number"), 3);
}

TEST_F(SorrelTest, TracesTheSearch) {
  Write("a.phy", SimulatedFile({.taxa = 8, .sites = 50}));
  ASSERT_EQ(Sorrel({"--print_trace", "--print_site_lnl", "--run_id", "x"}).status, 0);
  // One tree is written for each step, and the run id is part of the file names.
  const int steps = CountOf(Read("a.phy_sorrel_trace_x.txt"), ";\n");
  EXPECT_GT(steps, 1);
  const std::string sites = Read("a.phy_sorrel_lk_x.txt");
  // The file of site values has one line more than the trace has trees.
  EXPECT_EQ(CountOf(sites, "\n"), steps + 1);
  // Each line has one tab for each of the 50 sites.
  EXPECT_EQ(CountOf(sites, "\t"), 50 * (steps + 1));
}

TEST_F(SorrelTest, AnalysesTheSameFromTheMenu) {
  Write("a.phy", SimulatedFile({.taxa = 6, .sites = 100}));
  ASSERT_EQ(Sorrel({"-m", "TN93", "-b", "0"}).status, 0);
  // Kept before the menu run replaces the file.
  const std::string tree = Tree();
  // Otherwise two runs that both wrote nothing would count as equal.
  ASSERT_FALSE(tree.empty());
  // Replace the old results; two models further; no branch supports.
  const common::Outcome run = Run({"sorrel"}, "a.phy\nr\nr\n+\nm\nm\n-\n-\na\ny\n");
  EXPECT_EQ(run.status, 0) << run.errors;
  EXPECT_EQ(Tree(), tree);
}

// An empty tree means that the program gets no user tree at all.
struct WrongCase {
  std::string name, alignment, tree;
  std::string message;
};
class WrongInputTest : public SorrelTest, public testing::WithParamInterface<WrongCase> {};

TEST_P(WrongInputTest, EndsWithAMessageAndAStatusAndKeepsOldResults) {
  Write("a.phy", GetParam().alignment);
  // Errors in the input must be found before the result files are opened, or this text would be
  // lost.
  Write("a.phy_sorrel_tree.txt", "old\n");
  std::vector<std::string> arguments{"--quiet"};
  if (!GetParam().tree.empty()) {
    Write("u.tree", GetParam().tree);
    arguments.insert(arguments.end(), {"-u", "u.tree"});
  }
  const common::Outcome run = Sorrel(arguments);
  EXPECT_EQ(run.status, 1);
  // The message may come on either stream, so both are joined.
  EXPECT_THAT(run.output + run.errors, HasSubstr(GetParam().message));
  EXPECT_THAT(run.output, Not(HasSubstr("Type any key")));  // --quiet
  EXPECT_EQ(Tree(), "old\n");
  EXPECT_FALSE(Exists("a.phy_sorrel_stats.txt"));
}
// Four taxa named a to d, in order for the program, so that only the tree of a case is wrong.
const std::string kGood = "4 4\na ACGT\nb ACGA\nc ACTT\nd GCTT\n";
// "Protein" has an E, which is no nucleotide code, and doesn't ask for amino acids. "BrokenTree"
// lacks a closing parenthesis. "FewerTips" leaves out d.
INSTANTIATE_TEST_SUITE_P(
    Files, WrongInputTest,
    testing::Values(
        WrongCase{"Empty", "", "", "holds no alignment"},
        WrongCase{"NameTwice", "3 2\na AC\na AC\nb AC\n", "", "two sequences have the name 'a'"},
        WrongCase{"Protein", "3 2\na AE\nb AL\nc AC\n", "", "\n. Unknown character state : E\n"},
        WrongCase{"NoTree", kGood, "nothing", "\n. Input tree not found...\n"},
        WrongCase{"BrokenTree", kGood, "(a,b,(c,d);", "the tree can't be read"},
        WrongCase{"OtherTaxa", kGood, "(a,b,(c,e));", "\n. Err: e is not found in sequence data"},
        WrongCase{"FewerTips", kGood, "(a,b,c);", "number of tips in the tree is not the same"},
        // Seen before the first tree is searched.
        WrongCase{"BadSecondTree", kGood, "(a,b,(c,d));(a,b,(c,x));", "x is not found"}),
    [](const auto& test) { return test.param.name; });

TEST_F(SorrelTest, NeedsASequenceFile) {
  // No input option and no --quiet; the run must still end with a status instead of waiting for a
  // key.
  EXPECT_EQ(Run({"sorrel", "-b", "0"}).status, 1);
  // This file is never written, so opening it fails.
  const common::Outcome quiet = Run({"sorrel", "-i", "none.phy", "--quiet"});
  EXPECT_EQ(quiet.status, 1);
  EXPECT_THAT(quiet.output, Not(HasSubstr("Type any key")));
}

}  // namespace
}  // namespace sorrel
