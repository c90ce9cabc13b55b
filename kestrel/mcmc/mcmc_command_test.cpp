/*
 * Runs whole mcmc and ss commands on a tiny data set and judges them by the status, the printed
 * text and the files they leave. McmcTest gives each test the same data and a short run, and the
 * fixtures derived from it add a reader of trees or tables of cases. Settings of one command stay
 * in force for the next, so the order of the commands within a test matters: many a plain "mcmc;"
 * goes on with what was set before. Later runs write to the same files, so a test must read what
 * it wants to compare before it starts the next one.
 */
#include "kestrel/mcmc/mcmc_command.hpp"

#include <algorithm>
#include <regex>
#include <sstream>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class McmcTest : public KestrelTest {
 protected:
  // The lengths are chosen so that the frequencies don't fall together: samples at 300, 600 and
  // 900, prints at 400 and 800, and an end at 1000 that is a multiple of neither.
  McmcTest() {
    settings.globalSeed = 5;
    Run(DataBlock({"ape ACGTACGTAA", "bat ACGTCCGTAC", "cat ACTTGCGTGA", "dog CCTTTCGTGA",
                   "elk CCTTTCATGA"}) +
        "mcmcp ngen=1000 samplefreq=300 printfreq=400 nruns=1 nchains=1 filename=walk;");
  }

  // The values of a column in a file of samples, as they stand there.
  std::vector<std::string> Column(const std::string& file, int column) const {
    std::vector<std::string> values;
    std::istringstream lines(Read(file));
    for (std::string line; std::getline(lines, line);) {
      std::istringstream words(line);
      std::string word;
      for (int i = 0; i <= column; ++i) std::getline(words, word, '\t');
      // A line with too few columns is left out, as reading past its end makes the stream fail.
      // The line with the stamp has no tabs, so for column 0 it is entry 0, but for the other
      // columns entry 0 is the heading and entry 1 is the sample of generation 0.
      if (!words.fail()) values.push_back(word);
    }
    return values;
  }
};

TEST_F(McmcTest, SamplesFromStartToEnd) {
  Run("mcmc;");
  // The last generation is sampled although 1000 isn't a multiple of 300.
  EXPECT_THAT(Column("walk.p", 0),
              ElementsAre(testing::StartsWith("[ID"), "Gen", "0", "300", "600", "900", "1000"));
}

struct ContinuedCase {
  std::string name, settings;
};
class ContinuedRunTest : public McmcTest, public testing::WithParamInterface<ContinuedCase> {};

TEST_P(ContinuedRunTest, StartsWhereTheLastOneEnded) {
  Run(GetParam().settings);
  Run("mcmc nchains=2 nruns=2;");
  // The stamp and the last samples are read now, because the next run replaces the file. Run 2 is
  // used, so that more than the first run is shown to go on.
  const std::string firstStamp = Column("walk.run2.p", 0)[0];
  std::vector<std::string> last;
  for (const int column : {1, 2, 3}) last.push_back(Column("walk.run2.p", column).back());
  Run("mcmc;");
  for (const int column : {1, 2, 3}) {
    // Entry 1 is the sample of generation 0. The values of columns 1 to 3 lie at 0 to 2 in last.
    // The comparison leaves room for the digits lost in writing and working out the state again.
    EXPECT_NEAR(std::stod(Column("walk.run2.p", column)[1]), std::stod(last[column - 1]), 1e-4);
  }
  // A new stamp proves that the file was written again. Without this, a second command that did
  // nothing could pass unless its first sample differed.
  EXPECT_NE(Column("walk.run2.p", 0)[0], firstStamp);
}
// The cases differ in how branch lengths, node depths and clock rate hang together, since each of
// these has to be carried over in a way that gives back the same state.
INSTANTIATE_TEST_SUITE_P(
    Trees, ContinuedRunTest,
    testing::Values(
        ContinuedCase{"Unrooted", ""},
        ContinuedCase{"ClockRate", "prset brlenspr=clock:uniform clockratepr=normal(0.01,0.005);"},
        ContinuedCase{"FixedClockRate", "prset brlenspr=clock:uniform clockratepr=fixed(0.01);"},
        ContinuedCase{"RelaxedClock",
                      "prset brlenspr=clock:uniform clockratepr=exponential(10) clockvarpr=igr;"},
        // Nothing lies in the present, so the lengths don't give the depths.
        ContinuedCase{"DatedTips",
                      "calibrate ape=uniform(1,2) bat=uniform(1,2) cat=uniform(1,2) "
                      "dog=uniform(1,2) elk=uniform(1,2);\n"
                      "prset brlenspr=clock:uniform nodeagepr=calibrated clockratepr=gamma(2,20);\n"
                      "begin trees;\ntree t=(((ape:1,bat:1):1,cat:2):1,(dog:1,elk:1):2);\nend;\n"
                      "startvals tau=t V=t;"}),
    [](const auto& test) { return test.param.name; });

// The characters of the first division are constant.
TEST_F(McmcTest, StopsWhereTheDataStayImpossible) {
  // Characters 2, 4 and 6 are the same in all five taxa, so they remain possible when every site
  // is invariable. The other division holds characters that vary, such as 1 with A and C, and with
  // the proportion fixed at 1 no proposal can lead out.
  Run("partition kinds = 2: 2 4 6, 1 3 5 7-10;\nset partition=kinds;\nlset rates=propinv;\n"
      "prset pinvarpr=fixed(1.0);");
  // The first run is long enough for ImpossibleStart, which is due at generation 1000. The second
  // ends before that, so its error has to come without that service.
  for (const char* command : {"mcmc ngen=5000;", "mcmc ngen=500;"}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed,
                HasSubstr("   The data of division 2 still have probability 0 in run 1\n"));
    EXPECT_THAT(printed, Not(HasSubstr("division 1 still")));
  }
  // The file is that of the second run, which was allowed to reach its last generation before the
  // error.
  EXPECT_EQ(Column("walk.p", 0).back(), "500");
}

// Nothing ever follows from an infinite speciation rate.
TEST_F(McmcTest, StopsAtOnceWhereThePriorIsNoNumber) {
  EXPECT_EQ(Execute("prset brlenspr=clock:birthdeath extinctionpr=fixed(1);\nmcmc;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   The prior probability of parameter 'V' (Branch lengths) isn't "
                                 "defined at the start\n"));
  // The error comes before any sample is written, unlike that of data with probability 0, which
  // gets time to change.
  EXPECT_FALSE(std::filesystem::exists("walk.p"));
}

TEST_F(McmcTest, AFreeParameterLeadsOutOfAnImpossibleStart) {
  Run("lset rates=propinv;\nstartvals pinvar=(1);\nmcmc ngen=3000;\nsump;");
  // The sample of generation 0 shows that the start really was impossible. As pinvar is free here,
  // the run gets away from 1 in time and the command succeeds.
  EXPECT_EQ(Column("walk.p", 1)[1], "-1.000000000000000e+308");
}

TEST_F(McmcTest, TheSeedDecidesTheSamples) {
  // The second command gives only a file name, since autotune, starttree and startparams still
  // hold. Without the reset it would start from the state in which the first run ended, and the
  // samples would differ despite the equal seed.
  Run("set seed=7;\nmcmc autotune=no starttree=random startparams=reset filename=one;\n"
      "set seed=7;\nmcmc filename=other;");
  EXPECT_EQ(Column("one.p", 1), Column("other.p", 1));
}

TEST_F(McmcTest, GoesOnFromACheckpoint) {
  // The first run goes to 1000 but leaves its checkpoint at 600, so the second has to take up the
  // state of 600 and not the last one.
  Run("mcmc checkfreq=600;\nmcmc append=yes ngen=1200;");
  EXPECT_THAT(printed,
              HasSubstr("   Using samples up to generation 600 from previous analysis.\n"));
  EXPECT_THAT(printed, HasSubstr("   Chain results (continued from previous run; 1200 generations "
                                 "requested):\n\n    800 -- "));
  // The old samples of 900 and 1000 lie behind the checkpoint and are dropped. The new 900 comes
  // from the continued run, and 1000 is gone, being neither a multiple of 300 nor the end any
  // more.
  EXPECT_THAT(Column("walk.p", 0),
              ElementsAre(testing::_, "Gen", "0", "300", "600", "900", "1200"));

  // Appending and the 1200 generations are still set, so there is nothing left to do.
  EXPECT_EQ(Execute("mcmc;"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   The specified number of generations (1200) was already finished in\n"
                        "   the previous run you are trying to append to.\n"));
  EXPECT_EQ(Execute("mcmc filename=other;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Could not find the checkpoint file 'other.ckp'.\n"
                                 "   Make sure it is in the working directory.\n"));
}

// The topologies of the samples in the first file of trees.
class SampledTreesTest : public McmcTest {
 protected:
  std::vector<std::string> Topologies() const {
    std::vector<std::string> topologies;
    std::istringstream lines(Read("walk.t"));
    for (std::string line; std::getline(lines, line);) {
      if (!line.starts_with("   tree gen.")) continue;
      // Takes the tree from its first parenthesis on and cuts each length up to the next comma or
      // parenthesis: "((a:0.1,b:0.2):0.3,c:1)" becomes "((a,b),c)". Trees can then be compared by
      // shape alone, as text.
      topologies.push_back(
          std::regex_replace(line.substr(line.find('(')), std::regex(":[^,)]+"), ""));
    }
    return topologies;
  }
};

TEST_F(SampledTreesTest, AFixedTopologyFollowsTheTreeThatIsReadAgain) {
  // Both trees start out alike, but only t is the fixed topology. That lets the test replace each
  // in turn and see which of the two matters.
  Run("begin trees;\ntree t = ((1,2),(3,4),5);\ntree u = ((1,2),(3,4),5);\nend;\n"
      "prset topologypr=fixed(t);\nmcmc;");
  const std::string former = Topologies().back();
  Run("begin trees;\ntree u = ((1,3),(2,4),5);\nend;");
  // A replaced tree that the model doesn't use must leave the finished analysis as it is.
  EXPECT_TRUE(analysis.hasRun) << "the tree isn't in use";
  Run("begin trees;\ntree t = ((1,3),(2,4),5);\nend;\nmcmc;");
  EXPECT_NE(Topologies().back(), former);
}

// Two analyses that were set up by different seeds.
TEST_F(SampledTreesTest, ASeedThatIsSetLaterDecidesAboutTheStart) {
  for (const std::string analysis :
       {"prset brlenspr=clock:uniform clockvarpr=igr;\n", "mcmcp starttree=parsimony;\n"}) {
    std::vector<std::vector<std::string>> samples;
    for (const std::string seed : {"3", "4"}) {
      // Each pass sets the model up under seed 3 or 4 and then sets 7 before the run. Equal
      // samples mean that nothing drawn under the former seed is left in the start.
      Run("set seed=" + seed + ";\nlset nst=1;\n" + analysis + "set seed=7;\nmcmc;");
      samples.push_back(Column("walk.p", 1));
    }
    EXPECT_EQ(samples[0], samples[1]) << analysis;
  }
}

TEST_F(SampledTreesTest, ANewSeedKeepsTheTreesThatTheUserHasSet) {
  const std::string trees = "begin trees;\ntree t = ((1,5),(2,4),3);\nend;\n";
  Run(trees + "startvals tau=t;\nmcmc;");
  const std::string given = Topologies().front();
  for (const std::string seed : {"1", "2", "3"}) {
    // Five taxa have 15 unrooted topologies. Were the tree drawn anew and evenly, it would match
    // the given one for all three seeds only once in 15 * 15 * 15 = 3375 times.
    Run("lset nst=1;\nstartvals tau=t;\nset seed=" + seed + ";\nmcmc;");
    EXPECT_EQ(Topologies().front(), given);
  }
}

struct AppendCase {
  std::string name, before, after;
  // The default lets the cases of FreeSettingsTest leave this out.
  std::string difference = {};  // none where the run goes on
};
std::string NameOf(const testing::TestParamInfo<AppendCase>& test) { return test.param.name; }

class AppendedSettingsTest : public McmcTest, public testing::WithParamInterface<AppendCase> {
 protected:
  // Makes an earlier run under the settings in before, then changes them by after without starting
  // anything, as mcmcp only sets. The test itself gives the mcmc command that tries to append.
  // Trees one and other are the same topology written in another order, while third is a different
  // one.
  void SetUp() override {
    Run("constraint close negative = ape bat;\nconstraint far negative = ape elk;\nbegin trees;\n"
        "tree one = ((1,2),(3,4),5);\ntree other = (5,(4,3),(2,1));\ntree third = ((1,3),(2,4),5);\n"
        "end;\n" +
        GetParam().before + "\nmcmc checkfreq=500;");
    Run("mcmcp append=yes ngen=1500;\n" + GetParam().after);
  }
};

TEST_P(AppendedSettingsTest, MustGiveTheSamplesOfTheFiles) {
  const std::string samples = Read("walk.p");
  EXPECT_EQ(Execute("mcmc;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   The present settings don't give the samples that the earlier "
                                 "run has written:\n      " +
                                 GetParam().difference));
  // A refusal has to come before the files are touched: the samples stay as they were, and no copy
  // of them is left behind.
  EXPECT_EQ(Read("walk.p"), samples);
  EXPECT_FALSE(Exists("walk.p~"));
}
const char* const kDates =
    "prset brlenspr=clock:uniform nodeagepr=calibrated clockratepr=normal(0.1,0.05);";
// Each difference is looked for as a part of the output, so it may stop early. In the Characters
// case 9 characters are left both times, so the count alone can't tell the data apart and the
// content has to. LastDigit asks that 10 and 10.0001 aren't rounded to the same text.
INSTANTIATE_TEST_SUITE_P(
    Differences, AppendedSettingsTest,
    testing::Values(
        AppendCase{"Scale", "lset nst=6;", "report revmat=ratio;",
                   "report revmat in division 1 was Dirichlet, now it is Ratio\n"},
        AppendCase{"LastDigit", "", "prset brlenspr=unconstrained:exp(10.0001);",
                   "brlenspr in division 1 was Unconstrained:Exponential(10), now it is "
                   "Unconstrained:Exponential(10.0001)\n"},
        AppendCase{"Categories", "lset rates=gamma;", "lset ngammacat=5;",
                   "ngammacat in division 1 was 4, now it is 5\n"},
        AppendCase{"Taxa", "", "delete 2;", "In file \"walk.t\", taxon 2 was bat, now it is cat\n"},
        AppendCase{"Characters", "exclude 1;", "include 1;\nexclude 2;",
                   "characters in division 1 was 9 with content "},
        AppendCase{"Constraint", "prset topologypr=constraints(close);",
                   "prset topologypr=constraints(far);",
                   "topologypr in division 1 was Constraints negative(ape bat), now it is "
                   "Constraints negative(ape elk)\n"},
        AppendCase{
            "Tree", "prset topologypr=fixed(one);", "prset topologypr=fixed(third);",
            "topologypr in division 1 was Fixed (bat,((cat,dog),elk),ape), now it is Fixed "},
        AppendCase{"Date", std::string("calibrate ape=fixed(1);\n") + kDates,
                   "calibrate ape=fixed(1.001);",
                   "nodeagepr in division 1 was Calibrated ape=Fixed(1), now it is Calibrated "
                   "ape=Fixed(1.001)\n"},
        AppendCase{"Links",
                   "partition thirds = 3: 1-3, 4-6, 7-10;\nset partition=thirds;\n"
                   "unlink brlens=(all);\nlink brlens=(1,2);",
                   "unlink brlens=(all);\nlink brlens=(2,3);",
                   "sampled parameters was Pi{all} Tau{all} V{1,2} V{3}, now it is Pi{all} "
                   "Tau{all} V{1} V{2,3}\n"},
        AppendCase{"Prior", "", "mcmcp data=no;", "mcmc data was Yes, now it is No\n"}),
    NameOf);

// Shares the earlier run of the base class, but gets cases in which the change can't alter the
// samples.
class FreeSettingsTest : public AppendedSettingsTest {};

TEST_P(FreeSettingsTest, DontKeepARunFromGoingOn) {
  Run("mcmc;");
  // The earlier run ended at 1000, so a last sample of 1500 shows that the run really went on.
  EXPECT_EQ(Column("walk.p", 0).back(), "1500");
}
// The settings here are unused by the model, equal to the default, set back before the run, or
// another way to write the same tree. A comparison of raw settings would refuse them.
INSTANTIATE_TEST_SUITE_P(
    WithoutEffect, FreeSettingsTest,
    testing::Values(
        AppendCase{"UnusedPriors", "", "prset shapepr=exp(3) treeagepr=exp(2) sampleprob=0.5;"},
        AppendCase{"UnusedModel", "", "lset ngammacat=8 code=vertmt ploidy=haploid;"},
        AppendCase{"FormerPrior", "",
                   "begin trees;\ntree old = [&R] ((((1:1,2:1):1,3:2):1,4:3):1,5:4);\nend;\n"
                   "prset topologypr=fixed(old) brlenspr=clock:fixed(old);\n"
                   "prset topologypr=uniform brlenspr=unconstrained:exp(10);"},
        AppendCase{"DefaultThatIsSet", "lset rates=gamma;", "prset shapepr=uniform(0.0001,200);"},
        AppendCase{"SameTree", "prset topologypr=fixed(one);", "prset topologypr=fixed(other);"},
        AppendCase{"Outgroup", "", "outgroup cat;"}),
    NameOf);

// Nothing that has a name is different, but the likelihood is.
TEST_F(McmcTest, AppendsOnlyToAStateThatIsAsProbableAsItWas) {
  Run("mcmc checkfreq=500;");
  std::string checkpoint = Read("walk.ckp");
  const std::string name = "ln likelihood of the saved state of run 1";
  // Puts a digit right behind the minus sign, so that a value of -23.4 would read -123.4. The
  // saved likelihood then can't agree with the one worked out from the state, though all settings
  // do.
  checkpoint.insert(checkpoint.find(name) + name.size() + 3, "1");  // behind the ": -"
  Write("walk.ckp", checkpoint);
  EXPECT_EQ(Execute("mcmc append=yes ngen=1500;"), ERROR);
  EXPECT_THAT(printed, HasSubstr(name + " was -1"));
  EXPECT_FALSE(Exists("walk.p~"));
}

// Those of earlier versions have no notes: the headings of the files must do.
TEST_F(McmcTest, GoesOnFromACheckpointWithoutNotes) {
  Run("mcmc checkfreq=500;");
  std::string checkpoint = Read("walk.ckp");
  const std::size_t notes = checkpoint.find("[note ");
  // Removes everything from the first note up to the line break before "begin", which stays, so
  // the rest of the checkpoint is still readable.
  checkpoint.erase(notes, checkpoint.find("\nbegin", notes) - notes);
  Write("walk.ckp", checkpoint);
  // This model adds a column for pinvar to the samples, which the heading of the old file doesn't
  // have.
  Run("lset rates=propinv;");
  EXPECT_EQ(Execute("mcmc append=yes ngen=1500;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("In file \"walk.p\", column 8 was missing, now it is pinvar\n"));
  // Back at the former model, the plain command still appends up to 1500, as the refused one has
  // left those settings in force.
  Run("lset rates=equal;\nmcmc;");
  EXPECT_EQ(Column("walk.p", 0).back(), "1500");
}

// Heated chains leave no samples, only columns among the diagnostics.
TEST_F(McmcTest, GoesOnWithMoreOrFewerChains) {
  Run("mcmc checkfreq=500 diagnfreq=500 nchains=2;");
  Run("mcmc append=yes ngen=1500 nchains=3;");
  // The pair 2<>3 exists only with a third chain. The row of 1500 follows the new heading
  // directly, as the earlier rows stand under a heading without that column.
  EXPECT_THAT(Read("walk.mcmc"), HasSubstr("\tSwap(2<>3)$acc\n1500\t"));
  // Still appends, now from 1500 on and without any heated chain.
  Run("mcmc ngen=2000 nchains=1;");
  EXPECT_EQ(Column("walk.p", 0).back(), "2000");
}

// A relative burn-in is a share of the samples, so they have to lie equally close.
TEST_F(McmcTest, DiagnosticsOfAnAppendedRunNeedTheSameSampleFrequency) {
  // The earlier run samples every 300 generations, the next is asked for every 200.
  Run("mcmc nruns=2 checkfreq=1000;");
  EXPECT_EQ(Execute("mcmc append=yes ngen=2000 samplefreq=200;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   You have to use the same sampling frequency as in the old run "
                                 "to use relative burnin\n"));
  // With a burn-in counted in samples the same frequencies are accepted, since no share has to be
  // taken of them.
  Run("mcmc relburnin=no;");
}

struct DiagnosticsCase {
  std::string name, settings, header;
};
class DiagnosticsFileTest : public McmcTest, public testing::WithParamInterface<DiagnosticsCase> {};

TEST_P(DiagnosticsFileTest, HasAColumnForEachChainAndPair) {
  // The run has 1000 generations, so a swap frequency of 5000 means that no swap is ever tried.
  // The columns for swaps must then be filled without dividing 0 by 0, which the search for "nan"
  // below checks.
  Run("mcmc diagnfreq=500 swapfreq=5000 " + GetParam().settings + ";");
  EXPECT_THAT(Column("walk.mcmc", 0), testing::IsSupersetOf({"Gen", "500", "1000"}));
  const std::string text = Read("walk.mcmc");
  EXPECT_THAT(text, HasSubstr(GetParam().header));
  // The search includes the line break to hit the start of a line, and 1 is added to leave that
  // break out.
  const std::string header = text.substr(text.find("\nGen") + 1);
  const std::string line = text.substr(text.find("\n500") + 1);
  const auto numColumns = [](const std::string& row) {
    // Counts the tabs of the first line only, as the text goes on to the end of the file.
    return std::count(row.begin(), row.begin() + row.find('\n'), '\t');
  };
  EXPECT_EQ(numColumns(line), numColumns(header));
  EXPECT_THAT(line, Not(HasSubstr("nan")));
}
// Tuning adds a lambda column, several runs or chains add their numbers to the names, and several
// runs bring the columns that compare them. Most headers end in a line break to prove that nothing
// follows.
INSTANTIATE_TEST_SUITE_P(
    Settings, DiagnosticsFileTest,
    testing::Values(
        DiagnosticsCase{"OneChain", "nruns=1", "\tTLMultiplier(V)$acc\tTLMultiplier(V)$lambda\n"},
        DiagnosticsCase{"FixedTuning", "nruns=1 autotune=no", "\tTLMultiplier(V)$acc\n"},
        DiagnosticsCase{"SeveralRuns", "nruns=2 nchains=2",
                        "\tTLMultiplier(V)$acc_run2\tTLMultiplier(V)$lambda_run2\tSwap(1<>2)$acc(2)"
                        "\tAvgStdDev(s)\n"},
        DiagnosticsCase{"EveryChainAndPair",
                        "nruns=2 nchains=2 allchains=yes allcomps=yes diagnstat=max",
                        "\tTLMultiplier(V)$acc_run2_chn2\tTLMultiplier(V)$lambda_run2_chn2"
                        "\tSwap(1<>2)$acc(2)\tMaxStdDev(s)\tMaxStdDev(s)(run1_run2)\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(McmcTest, TellsWhichChainsPickOtherMoves) {
  Run("mcmcp nruns=2 nchains=2 ngen=1;");
  const std::string title = "   The MCMC sampler will use the following moves";
  Run("mcmc;");
  EXPECT_THAT(printed, HasSubstr(title + ":\n      With prob.  Chain will use move\n"));
  // Takes the move from chain 2 of both runs, so one title can stand for the two.
  Run("propset NNI(Tau,V)$prob(,2)=0;\nmcmc;");
  EXPECT_THAT(printed, HasSubstr(title + " for chain 2:\n"));
  // Now run 2 lacks the move in both chains, while run 1 lacks it only in chain 2. The groups no
  // longer follow the chain number alone, so the titles have to name the runs.
  Run("propset NNI(Tau,V)$prob(2,)=0;\nmcmc;");
  EXPECT_THAT(printed, HasSubstr(title + " for run 1, chain 2:\n"));
  EXPECT_THAT(printed, HasSubstr(title + " for run 2:\n"));
}

TEST_F(McmcTest, WarnsOfRunsThatDiffer) {
  const char* const warning = "   Kestrel suspects that your runs have not converged";
  Run("mcmc data=no nruns=2;");  // a handful of random trees each
  EXPECT_THAT(printed, HasSubstr(warning));
  Run("mcmc mcmcdiagn=no;");
  // The text printed by the former command isn't kept, or this would still find its warning.
  EXPECT_THAT(printed, Not(HasSubstr(warning)));
}

struct RefusalCase {
  std::string name, command, message;
};
class RefusedRunTest : public McmcTest, public testing::WithParamInterface<RefusalCase> {};

TEST_P(RefusedRunTest, SaysWhatIsWrong) {
  EXPECT_EQ(Execute(GetParam().command), ERROR);
  EXPECT_THAT(printed, HasSubstr(GetParam().message));
  // Whatever step refuses the command, no moves may stay in the list of those in use.
  EXPECT_TRUE(usedMoves.empty());
}
// The stepping stones ask for 1000 / 100 = 10 samples with a burn-in of 10, the smallest one that
// is too large. The temperatures fail in turn by a first value that isn't 1, by their number, and
// by a 0.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedRunTest,
    testing::Values(
        RefusalCase{"HeatOfTheColdChain", "mcmc temp=(0.9,0.5);",
                    "   The first user-defined temperature must be 1.0.\n"},
        RefusalCase{"TooFewTemperatures", "mcmc temp=(1,.5) nchains=3;",
                    "   There are 3 chains but only 2 user-defined temperatures.\n"},
        RefusalCase{"NoHeat", "mcmc temp=(1,0) nchains=2;",
                    "   User-defined temperatures must be greater than 0.\n"},
        RefusalCase{"TooFewTaxa", "delete 1 2;\nmcmc;",
                    "   There must be at least four taxa in the analysis\n"},
        RefusalCase{"LongBurninOfSteppingStones", "ss ngen=1000 samplefreq=100 burninss=10;",
                    "      ERROR: Burnin 10 samples is too large compared with requested total 10 "
                    "samples (1000 generations).\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(McmcTest, EveryChainNeedsAProposal) {
  Run("mcmcp nchains=2;");
  // Switches the moves off directly in the records and for the second chain alone. The first chain
  // keeps its moves, so the error shows that each chain is asked and not just the list as a whole.
  for (const auto& move : moves) move->chains[1].relProposalProb = 0.0;
  EXPECT_EQ(Execute("mcmc;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   No move is currently switched on.\n"
                                 "   There must be at least one move to run an MCMC analysis.\n"
                                 "   Switch on moves using the 'propset' command.\n"));
}

}  // namespace
}  // namespace kestrel
