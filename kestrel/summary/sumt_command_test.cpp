/*
 * Runs the sumt command from its text form on small tree files and compares the files it writes
 * and the messages it prints. The fixture loads a matrix of five taxa and sets the shared options,
 * and each test then writes its own trees. Options stay set between commands of one test, so a
 * second sumt builds on the first. The trees are few enough that the expected numbers can be
 * worked out by hand.
 */
#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// The hyphen in bat-2 is there on purpose: the name has to come out in quotes in the consensus
// file.
class SumtTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape A", "bat-2 A", "cat A", "dog A", "emu A"})), NO_ERROR);
    sumtParams.sumtFileName = sumtParams.sumtOutfile = "x";
    sumtParams.numRuns = 1;
    // Burn-in is then a number of trees, so burnin=1 drops exactly one from each file.
    chainParams.relBurnin = NO;
    // The expected texts have plain numbers with three decimals, so both settings are fixed here.
    settings.scientific = NO;
    settings.precision = 3;
  }

  // The trees go by the numbers of the taxa.
  void WriteTrees(const std::string& name, const std::vector<std::string>& trees,
                  const std::string& values = "") {
    std::string text = "#NEXUS\n[Param: tree{all}]\nbegin trees;\n";
    // All trees are called a, which is the name the error messages quote. The values, if given,
    // declare the extra parameters between that name and the equals sign.
    for (const std::string& tree : trees) text += "tree a" + values + " = " + tree + ";\n";
    Write(name, text + "end;\n");
  }
};

// Both trees have the split of 2 and 3. They differ in the second one, which is 4 and 5 here and
// 2, 3 and 4 in the ladder, where its branch has the telling length 3.
const char* const kTwoPairs = "[&U] ((2:1,3:1):1,(4:1,5:1):1,1:1)";
const char* const kLadder = "[&U] (((2:1,3:1):1,4:1):3,5:1,1:1)";

TEST_F(SumtTest, ComparesRuns) {
  WriteTrees("x.run1.t", {kLadder, kTwoPairs, kTwoPairs, kLadder});
  WriteTrees("x.run2.t", {kLadder, kTwoPairs, kTwoPairs, kTwoPairs});
  // The burn-in drops the leading ladder of each run. What stays is two trees with two pairs and
  // one ladder in the first run, and three with two pairs in the second.
  ASSERT_EQ(Execute("sumt nruns=2 burnin=1 conformat=simple printbrlens=yes;"), NO_ERROR)
      << printed;
  EXPECT_EQ(Read("x.parts"),
            "ID\tPartition\n1\t.****\n2\t.*...\n3\t..*..\n4\t...*.\n5\t....*\n"
            "6\t.**..\n7\t...**\n8\t.***.\n");
  // Split 7 is in 2 of 3 trees and in 3 of 3, which gives a mean of 0.833 and a deviation of 0.333
  // / sqrt(2) = 0.236. Split 8 has 1 of 3 and 0 of 3, so its mean is 0.167 with the same
  // deviation.
  EXPECT_EQ(Read("x.tstat"),
            "ID\t#obs\tProbability(=s)\tStddev(s)\tMin(s)\tMax(s)\tNruns\n"
            "6\t6\t1.000\t0.000\t1.000\t1.000\t2\n"
            "7\t5\t0.833\t0.236\t0.667\t1.000\t2\n"
            "8\t1\t0.167\t0.236\t0.000\t0.333\t1\n");
  // Only one sampled tree has this split, so all its statistics rest on the single length 3 and
  // the variance is 0.
  EXPECT_THAT(Read("x.vstat"),
              HasSubstr("\nlength{all}[8]\t3.000\t0.000\t3.000\t3.000\t3.000\tNA\t1\n"));
  EXPECT_THAT(printed,
              HasSubstr("    8     1    0.166667    0.235702    0.000000    0.333333    1 *\n"));
  // The mean over the three inner splits: (0 + 0.235702 + 0.235702) / 3.
  EXPECT_THAT(printed, HasSubstr("Average standard deviation of split frequencies = 0.157135\n"));
  EXPECT_THAT(printed,
              HasSubstr("Average PSRF for parameter values ( excluding NA and >10.0 ) = NA"));
  EXPECT_THAT(Read("x.con.tre"),
              AllOf(HasSubstr("\t\t2\t'bat-2',\n"),
                    HasSubstr("   tree con_50_majrule = (1:1.000,(2:1.000,3:1.000)1.000:1.000,"
                              "(4:1.000,5:1.000)0.833:1.000);\n")));
  EXPECT_THAT(Read("x.trprobs"),
              HasSubstr("   tree tree_1 [p = 0.833, P = 0.833] = [&W 0.833333] ("));
  EXPECT_THAT(Read("x.trprobs"),
              HasSubstr("   tree tree_2 [p = 0.167, P = 1.000] = [&W 0.166667] ("));
  // The more frequent tree reaches only 0.833, so the second is needed to get to 90 %.
  EXPECT_THAT(printed, HasSubstr("   Credible sets of trees (2 trees sampled):\n"
                                 "      90 % credible set contains 2 trees\n"));
  // Split 8, with its frequency of 0.167, gets no column.
  EXPECT_THAT(Read("x.brlens"), testing::StartsWith("v[1]\tv[2]\tv[3]\tv[4]\tv[5]\tv[6]\tv[7]\n"));
}

TEST_F(SumtTest, AllCompatibleSplitsResolveTheConsensus) {
  const char* const kOther = "((2,4),(3,5),1)";
  // The split of 2 and 3 is in three of the five trees, that of 2, 3 and 5 in two, and each other
  // one in a single tree. Only the first passes one half, so the majority consensus leaves 1, 4
  // and 5 at the base.
  WriteTrees("x.t",
             {"((2,3),(4,5),1)", "(((2,3),4),5,1)", kOther, "(((2,5),3),4,1)", "(((2,3),5),4,1)"});
  ASSERT_EQ(Execute("sumt conformat=simple;"), NO_ERROR) << printed;
  EXPECT_THAT(Read("x.con.tre"), HasSubstr("con_50_majrule = (1,4,5,(2,3)0.600);\n"));
  // The simple format is still set from the command before. The split at 0.400 fits the one at
  // 0.600, and with both of them a tree of five taxa is resolved.
  ASSERT_EQ(Execute("sumt contype=allcompat;"), NO_ERROR) << printed;
  EXPECT_THAT(Read("x.con.tre"), HasSubstr("con_all_compat = (1,4,((2,3)0.600,5)0.400);\n"));
  EXPECT_THAT(printed, Not(HasSubstr("Phylogram")));
}

// All splits are equally frequent, so that any of them can come last.
TEST_F(SumtTest, EveryBranchOfAResolvedConsensusHasItsLength) {
  for (const char* start : {"[&R] (((A:.1,B:.1):.2,C:.3):.4,(D:.6,E:.6):.1)",
                            "[&U] (((A:.1,B:.1):.2,C:.3):.4,D:.6,E:.6)"}) {
    // The five shifts put each taxon, the outgroup included, in each place of the tree. At shift
    // 4, A becomes 5 and B becomes (1 + 4) % 5 = 0, which is taxon 1.
    for (int shift = 0; shift < 5; ++shift) {
      std::string tree = start;
      for (char& c : tree) {
        if (c >= 'A' && c <= 'E') c = static_cast<char>('1' + (c - 'A' + shift) % 5);
      }
      WriteTrees("x.t", {tree, tree});
      ASSERT_EQ(Execute("sumt conformat=simple;"), NO_ERROR) << printed;
      const std::string consensus = Read("x.con.tre");
      // The search starts at the consensus tree itself, so that nothing written before it can
      // match.
      const std::string last = consensus.substr(consensus.rfind("tree con"));
      for (const char* length : {":0.100", ":0.200", ":0.300", ":0.400", ":0.600"}) {
        EXPECT_THAT(last, HasSubstr(length)) << tree;
      }
      EXPECT_THAT(last, Not(HasSubstr(":0.000"))) << tree;
    }
  }
}

// The pair is old only in trees that don't have the three.
TEST_F(SumtTest, DatedConsensusHasNoNodeOlderThanItsAncestor) {
  // Taxa 1 and 2 form a pair in three of the five trees, at heights 5, 5 and 1, on average 3.67.
  // Taxa 1, 2 and 3 form a group in three trees as well, always at height 2. A consensus with both
  // would put the pair above the group that contains it.
  const char* const kOldPair = "[&R] (((1:5,2:5):1,(3:1,4:1):5):1,5:7)";
  const char* const kYoungThree = "[&R] ((((1:1,3:1):1,2:2):4,4:6):1,5:7)";
  const char* const kBoth = "[&R] ((((1:1,2:1):1,3:2):4,4:6):1,5:7)";
  WriteTrees("x.t", {kOldPair, kOldPair, kYoungThree, kYoungThree, kBoth});
  ASSERT_EQ(Execute("sumt conformat=simple;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("Only nodes with credibility values exceeding 60.00%"));
  EXPECT_THAT(printed, HasSubstr("[Expected changes per site]"));
  EXPECT_THAT(Read("x.vstat"), HasSubstr("\nheight{all}[0]\t7.000\t"));
  const std::string tree = Read("x.con.tre");
  // The first and the last place found are the same only if 0.600 stands in the file at most once,
  // so the two groups can't both be there.
  EXPECT_EQ(tree.find("0.600"), tree.rfind("0.600")) << tree;
}

TEST_F(SumtTest, RelaxedClocks) {
  WriteTrees("x.t",
             {"[&R] [&clockrate=0.5] (((1:1[&B r 2][&E c 0],2:1[&B r 1][&E c 0]):1[&B r 3][&E c 1: "
              "(0.5 2)],3:2[&B r 2][&E c 0]):1[&B r 1][&E c 0],(4:1[&B r 1][&E c 0],5:1[&B r 1]"
              "[&E c 0]):2[&B r 1][&E c 0])"},
             "[&E c][&B r]");
  ASSERT_EQ(Execute("sumt;"), NO_ERROR) << printed;
  const std::string values = Read("x.vstat");
  // The root is 1 + 1 + 1 = 3 above the tips, and 3 divided by the clock rate of 0.5 gives an age
  // of 6.
  EXPECT_THAT(values, HasSubstr("\nage{all}[0]\t6.000\t"));
  EXPECT_THAT(values, HasSubstr("\nr_length[1]\t2.000\t"));
  // The branch of taxon 3 has length 2 and an r of 2, so its rate is 2 / 2 = 1. For taxon 1 the
  // same r on a length of 1 appears as the length above.
  EXPECT_THAT(values, HasSubstr("\nr_rate[3]\t1.000\t"));
  EXPECT_THAT(values, HasSubstr("\nc_nEvents[1]\t0.000\t"));
  EXPECT_THAT(Read("x.con.tre"),
              HasSubstr(":2.000[&length_mean=1.000000000000000e+00,length_median="
                        "1.000000000000000e+00,length_95%HPD={1.000000000000000e+00,"
                        "1.000000000000000e+00},effectivebrlenr_mean=2.000000,"));
}

TEST_F(SumtTest, SpeciesTreesHaveNamesOfTheirOwn) {
  Write("x.t",
        "#NEXUS\nbegin trees;\ntranslate 1 north, 2 south, 3 west;\n"
        "tree a[&N p] = [&R] ((1:1[&N p 1],3:1[&N p 2]):1[&N p 3],2:2[&N p 4])[&N p 5];\nend;\n");
  ASSERT_EQ(Execute("sumt;"), NO_ERROR) << printed;
  // The matrix has five other taxa, but none of them may be reported as absent, since the names
  // come from the file's own table.
  EXPECT_THAT(printed, AllOf(HasSubstr("- west (3)"), Not(HasSubstr("absent"))));
  // Numbers 1 to 3 belong to the tips, so 4 is the group of 1 and 3, whose p is 3.
  EXPECT_THAT(Read("x.vstat"), HasSubstr("\np[4]\t3.000\t"));
  EXPECT_THAT(Read("x.trprobs"), HasSubstr("    2 south,\n    3 west;\n"));
}

// The branch to a deleted taxon mustn't decide from which side splits are seen.
TEST_F(SumtTest, LeavesOutDeletedAndAbsentTaxa) {
  ASSERT_EQ(Execute(DataBlock({"ape A", "bat A", "cat A", "dog A", "emu A", "fox A", "gnu A"}) +
                    "delete bat; outgroup dog;"),
            NO_ERROR)
      << printed;
  sumtParams.sumtFileName = sumtParams.sumtOutfile = "x";
  sumtParams.numRuns = 1;
  // Without taxon 2 both trees are ((1,3),(4,5),(6,7)). Six taxa remain, so the three inner splits
  // get the numbers 7 to 9, each seen twice.
  WriteTrees("x.t", {"((1,(2,3)),(4,5),(6,7))", "((1,3),(4,(2,5)),(6,7))"});
  ASSERT_EQ(Execute("sumt;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("The following taxon was pruned from trees:\n      bat\n"));
  EXPECT_THAT(Read("x.tstat"),
              testing::ContainsRegex("\n7\t2\t[^\n]*\n8\t2\t[^\n]*\n9\t2\t[^\n]*\n$"));

  // Both trees have five taxa, so a mere count would pass. The first one settles which taxa
  // belong, and 7 isn't among them.
  WriteTrees("x.t", {"((1,3),4,(5,6))", "((1,3),4,(5,7))"});
  ASSERT_EQ(Execute("restore bat; sumt;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Taxon 7 should not be in sampled tree\n"));
}

// As a run writes them after the deletion: the table holds the included taxa only.
TEST_F(SumtTest, KnowsTheTaxaOfAnIncompleteTable) {
  ASSERT_EQ(Execute("delete ape; outgroup dog;"), NO_ERROR) << printed;
  // Numbers in this table differ from those of the matrix: dog is 3 in the file but has to be
  // listed as 4.
  Write("x.t",
        "begin trees;\ntranslate 1 'bat-2', 2 cat, 3 dog, 4 emu;\n"
        "tree a = ((1,2),3,4);\ntree a = ((1,2),3,4);\nend;\n");
  ASSERT_EQ(Execute("sumt;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, AllOf(HasSubstr("The following taxon was absent from trees:\n      ape\n"),
                             HasSubstr("- dog (4) "), HasSubstr("- emu (5) ")));
  EXPECT_THAT(Read("x.parts"), HasSubstr("\t**.*\n"));  // dots are on the outgroup's side

  // Now bat-2 is missing as well, though it wasn't deleted, and it has to be named beside ape.
  Write("x.t", "begin trees;\ntranslate 2 cat, 3 dog, 4 emu;\ntree a = (2,3,4);\nend;\n");
  ASSERT_EQ(Execute("sumt;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("The following 2 taxa were absent from trees:\n"
                                 "      ape and bat-2\n"));
}

TEST_F(SumtTest, TakesTreesWithPolytomies) {
  // The first two trees are the same apart from the order of writing, which makes three
  // topologies, the first with 2 of 4. The pair of 4 and 5 is in all but the last tree, hence
  // 0.750. Only the third tree is resolved, so both ways of counting topologies are used.
  WriteTrees("x.t", {"(1,2,3,(4,5))", "((2,1,3),5,4)", "((1,2),3,(4,5))", "(1,2,(3,4,5))"});
  ASSERT_EQ(Execute("sumt showtreeprobs=yes;"), NO_ERROR) << printed;
  EXPECT_THAT(Read("x.tstat"), HasSubstr("\t3\t0.750\n"));
  EXPECT_THAT(Read("x.trprobs"),
              AllOf(HasSubstr("tree_1 [p = 0.500, P = 0.500] = [&W 0.500000] (2,3,(4,5),1);\n"),
                    HasSubstr("tree_3 "), Not(HasSubstr("tree_4 "))));
}

TEST_F(SumtTest, RefusesTreesThatDoNotBelongTogether) {
  struct Case {
    const char* second;
    const char* message;
  };
  // Each second tree breaks one agreement with the first: having branch lengths, the number of
  // taxa, or being unrooted.
  const std::vector<Case> cases = {
      {"((2,3),(4,5),1)", "Trees with and without branch lengths mixed\n"},
      {"((2:1,3:1):1,4:1,1:1)", "Expecting 5 taxa but tree 'a' in file 'x.t' has 4 taxa\n"},
      {"[&R] ((2:1,3:1):1,((4:1,5:1):1,1:1):1)",
       "Expected unrooted tree but tree 'a' in file 'x.t' is rooted\n"},
  };
  for (const auto& [second, message] : cases) {
    WriteTrees("x.t", {kTwoPairs, second});
    EXPECT_EQ(Execute("sumt;"), ERROR);
    EXPECT_THAT(printed, HasSubstr(message));
  }
  WriteTrees("x.run1.t", {kTwoPairs});
  WriteTrees("x.run2.t", {kTwoPairs, kTwoPairs});
  EXPECT_EQ(Execute("sumt nruns=2;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Found 1 trees in first file but 2 trees in file \"x.run2.t\"\n"));
}

TEST_F(SumtTest, KeepsEarlierResultsUnlessToldOtherwise) {
  WriteTrees("x.t", {kTwoPairs});
  // One tree less a burn-in of one leaves nothing, which shows only after reading. A burn-in of 2
  // is refused already when the file is opened.
  EXPECT_EQ(Execute("sumt burnin=1;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("No trees read in\n"));
  EXPECT_EQ(Execute("sumt burnin=2;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Try setting burnin to a number less than 1\n"));
  Write("x.parts", "old");
  // Turns the question about earlier results on again. As it isn't answered with yes, the old file
  // must keep its text.
  settings.noWarn = NO;
  EXPECT_EQ(Execute("sumt burnin=0;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Please specify a different output file name"));
  EXPECT_EQ(Read("x.parts"), "old");
}

}  // namespace
}  // namespace kestrel
