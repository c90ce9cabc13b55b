/*
 * Runs showparams and showmcmctrees as text commands and compares what lands in printed with what
 * a user would read. The fixture sets the chain counts, a test reads a small matrix and changes
 * model settings, and the listing then has to reflect them. One test pins the whole layout for a
 * single division, while the others look for just the fragments that depend on their settings. The
 * descriptions of priors run as a table of cases, each adding its own commands to the same matrix.
 */
#include "kestrel/model_commands/parameter_display.hpp"

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// One run of two chains.
class ShowParamsTest : public KestrelTest {
 protected:
  // Two chains in a single run make rows that differ carry labels such as [chain 2], without a run
  // number. ShowsStartValuesOfManyStates replaces these counts before it reads its matrix.
  void SetUp() override {
    chainParams.numRuns = 1;
    chainParams.numChains = 2;
  }
  // The taxa differ only at the fifth site. Their names and order matter to the cases below: the
  // calibrations group taxa 1 and 2 and date c, and the user tree refers to taxa by number.
  void ReadDna() { Run(DataBlock({"a ACGTAC", "b ACGTCC", "c ACGTGC", "d ACGTTC"})); }
};

TEST_F(ShowParamsTest, DescribesTheParametersOfOneDivision) {
  // Without a matrix there are no parameters to list, so the command has to fail. Comparing the
  // first line alone leaves out whatever else a failing command prints.
  EXPECT_EQ(Execute("showparams;"), ERROR);
  EXPECT_EQ(printed.substr(0, printed.find('\n')),
            "   A matrix must be specified before model parameters can be shown");
  ReadDna();
  // A probability of 0 sends NNI to the row of moves not used. The empty run in (,2) selects chain
  // 2 of every run, so ExtTBR has 1.0 there but 5.0 in chain 1, and the topology moves have to be
  // listed once for each chain.
  Run("lset nst=2; prset topologypr=uniform; propset nni$prob=0 exttbr$prob(,2)=1; showparams;");
  // Drops what the earlier commands printed, so that the exact comparison starts at the table. If
  // the heading is missing, find gives npos, everything is erased and the comparison fails.
  printed.erase(0, printed.find("   Active parameters"));
  EXPECT_EQ(printed, R"(   Active parameters: 

      Parameters
      ------------------
      Tratio           1
      Statefreq        2
      Ratemultiplier   3
      Topology         4
      Brlens           5
      ------------------

      1 --  Parameter  = Tratio
            Type       = Transition and transversion rates
            Prior      = Beta(1.00,1.00)
            Moves      = Dirichlet(Tratio) <prob 1.0>
            Startvals  = (1.000)

      2 --  Parameter  = Pi
            Type       = Stationary state frequencies
            Prior      = Dirichlet
            Moves      = Dirichlet(Pi) <prob 0.5>, Slider(Pi) <prob 0.5>
            Startvals  = (0.250,0.250,0.250,0.250)

      3 --  Parameter  = Ratemultiplier
            Type       = Partition-specific rate multiplier
            Prior      = Fixed(1.0)

      4 --  Parameter  = Tau
            Type       = Topology
            Prior      = All topologies equally probable a priori
            Subparam.  = V
            Moves      = ExtSPR(Tau,V) <prob 5.0>, ExtTBR(Tau,V) <prob 5.0>, 
                         ParsSPR(Tau,V) <prob 5.0> [chain 1]
                         ExtSPR(Tau,V) <prob 5.0>, ExtTBR(Tau,V) <prob 1.0>, 
                         ParsSPR(Tau,V) <prob 5.0> [chain 2]
            Not used   = ExtSS, Local, NNI
            Startvals  = tree 'mcmc.tree_1'  [chain 1]
                         tree 'mcmc.tree_2'  [chain 2]

      5 --  Parameter  = V
            Type       = Branch lengths
            Prior      = Unconstrained:Exponential(10.0)
            Moves      = Multiplier(V) <prob 20.0>, Nodeslider(V) <prob 5.0>, 
                         TLMultiplier(V) <prob 2.0>
            Startvals  = tree 'mcmc.tree_1'  [chain 1]
                         tree 'mcmc.tree_2'  [chain 2]

)");
}

TEST_F(ShowParamsTest, TellsWhichDivisionsShareAParameter) {
  // Four divisions of one site each, so that the sharing of parameters can be read from the
  // columns of the table.
  Run(DataBlock({"a ACGT", "b CCGA", "c GGGC", "d TTGG"},
                "datatype=mixed(dna:1,dna:2,dna:3,dna:4)"));
  // Unlinking gives each division its own state frequencies, numbered 1 to 4, while the gamma
  // shape stays shared as parameter 5. A parameter of one division is listed by that division's
  // number, one shared by all four as All.
  Run("lset rates=gamma; unlink statefreq=(all); showparams;");
  EXPECT_THAT(printed, AllOf(HasSubstr("                       Partition(s)\n"
                                       "      Parameters       1  2  3  4\n"
                                       "      ---------------------------\n"),
                             HasSubstr("      Shape            5  5  5  5\n"),
                             HasSubstr("      Statefreq        1  2  3  4\n"),
                             HasSubstr("            Partition  = 2\n"),
                             HasSubstr("            Partitions = All\n"),
                             HasSubstr("using 'link' and 'unlink'\n\n")));
  // With equal rates division 2 has no shape, which shows as a dot in its column, and All becomes
  // a list of the remaining numbers.
  Run("lset applyto=(2) rates=equal; showparams;");
  EXPECT_THAT(printed, AllOf(HasSubstr("      Shape            5  .  5  5\n"),
                             HasSubstr("            Partitions = 1, 3, and 4\n")));
  // Settings add up over the commands: now both 2 and 4 lack the shape, and the two numbers left
  // are joined without a comma.
  Run("lset applyto=(4) rates=equal; showparams;");
  EXPECT_THAT(printed, HasSubstr("            Partitions = 1 and 3\n"));
}

// The name becomes part of the test name and has to be unique. The settings must end with a
// semicolon, as showparams is appended directly. The lines start with a row label, and
// continuation rows spell out their 25 spaces of indentation.
struct PriorCase {
  std::string name, settings, lines;
};
class ShowPriorTest : public ShowParamsTest, public testing::WithParamInterface<PriorCase> {};

TEST_P(ShowPriorTest, AsItWasSet) {
  ReadDna();
  Run(GetParam().settings + "showparams;");
  // The newline and twelve spaces tie the text to the start of a row, so that a match in the
  // middle of a line does not count.
  EXPECT_THAT(printed, HasSubstr("\n            " + GetParam().lines));
}
// In the calibration case pair holds two of the four taxa, so the root stays undated and a line on
// the tree age has to follow the two ages. The terminal is listed before the node although it is
// calibrated after it.
INSTANTIATE_TEST_SUITE_P(
    Priors, ShowPriorTest,
    testing::Values(
        PriorCase{
            "MixedRates", "lset nst=mixed;",
            "Prior      = All GTR submodels have equal probability\n"
            "                         All revmat rates have a Symmetric Dirichlet(1.00) prior\n"},
        PriorCase{
            "Selection",
            "lset nucmodel=codon omegavar=ny98;"
            "prset ny98omega1pr=fixed(0.2) ny98omega3pr=uniform(1,9);",
            "Prior      = Fixed(0.20) on omega(1)\n"
            "                         Fixed(1.00) on omega(2)\n"
            "                         Uniform(1.00,9.00) on omega(3)\n"
            "                         Dirichlet(1.00,1.00,1.00) on pi(-), pi(N), and pi(+)\n"},
        PriorCase{
            "OmegaDistributions", "lset nucmodel=codon omegavar=m10;",
            "Type       = Positive selection (omega) model\n"
            "                         With probability pi(1), omega is drawn from a "
            "Beta(alpha1,beta1) \n"
            "                         distribution and with probability pi(2), omega is drawn from\n"
            "                         a Gamma(alpha2,beta2) distribution.\n"
            "                         The parameters of the beta distribution each follow \n"
            "                         independent Uniform(0.00,20.00) priors\n"
            "                         The parameters of the gamma distribution each follow  \n"
            "                         independent Uniform(0.00,20.00) priors\n"
            "                         Dirichlet(1.00,1.00) on pi(1) and pi(2)"},
        PriorCase{"Clock", "prset brlenspr=clock:uniform treeagepr=gamma(2,3);",
                  "Prior      = Clock:Uniform\n"
                  "                         Tree age has a Gamma(2.000,3.000) distribution\n"
                  "                         Node ages are not constrained"},
        PriorCase{"Calibrations",
                  "constraint pair = 1 2; calibrate pair=uniform(1,2) c=fixed(0.5);"
                  "prset brlenspr=clock:birthdeath topologypr=constraints(pair)"
                  "nodeagepr=calibrated;",
                  "Prior      = Clock:Birthdeath\n"
                  "                         Node depths are constrained by the following age "
                  "constraints:\n"
                  "                         -- The age of terminal \"c\" is Fixed(0.50)\n"
                  "                         -- The age of node 'pair' is Uniform(1.00,2.00)\n"
                  "                         -- Tree age has a Uniform(0,infinity) distribution"},
        PriorCase{"RelaxedClock", "prset brlenspr=clock:uniform clockvarpr=tk02;",
                  "Prior      = LogNormal (expectation = r_0, variance = TK02var * v) \n"
                  "                            [r_0 is beginning rate of branch, v is branch "
                  "length]"},
        PriorCase{"FixedTree", "begin trees; tree t = ((1,2),3,4); end; prset topologypr=fixed(t);",
                  "Prior      = Prior is fixed to the topology of user tree 't'"}),
    [](const auto& test) { return test.param.name; });

// Ten numbers to a line, but for omegas.
TEST_F(ShowParamsTest, ShowsStartValuesOfManyStates) {
  chainParams.numRuns = 2;
  chainParams.numChains = 1;
  ReadDna();
  // The six numbers are three omegas followed by their class frequencies, 0.5 + 0.25 + 0.25 = 1.
  // Both runs start from the same values here, so their rows carry no run label.
  Run("lset nucmodel=codon omegavar=m3; startvals omega=(0.1,1,2,0.5,0.25,0.25); showparams;");
  EXPECT_THAT(printed, AllOf(HasSubstr("            Startvals  = (0.016,0.016,0.016,0.016,0.016,"
                                       "0.016,0.016,0.016,0.016,0.016,\n"
                                       "                          0.016,"),
                             HasSubstr("            Startvals  = "
                                       "(0.100,1.000,2.000,0.500,0.250,0.250)\n"
                                       "                         "
                                       "(0.100,1.000,2.000,0.500,0.250,0.250)\n")));
  // Three numbers for run 2, chain 1 replace just the omegas, and the class frequencies keep what
  // the previous command gave them. The runs now differ, which brings in the label.
  Run("startvals omega(2,1)=(0.2,1,2); showparams;");
  EXPECT_THAT(printed, HasSubstr("                         (0.200,1.000,2.000,0.500,0.250,0.250)"
                                 "  [run 2]\n"));
}

TEST_F(ShowParamsTest, DrawsTheTreesOfAllChains) {
  ReadDna();
  // One run of two chains has two trees, so a third name would mean that the command went past the
  // chains in use.
  Run("showmcmctrees;");
  EXPECT_THAT(printed, AllOf(HasSubstr("\n   Tree 'mcmc.tree_1' [unrooted]:\n\n"),
                             HasSubstr("\n   Tree 'mcmc.tree_2' [unrooted]:\n\n"),
                             Not(HasSubstr("mcmc.tree_3"))));
}

}  // namespace
}  // namespace kestrel
