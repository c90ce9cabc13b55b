/*
 * Runs lset commands on small data blocks and checks both the messages printed and the settings
 * left in modelParams and modelSettings. One fixture reads either a single DNA division or five
 * divisions of four data types, so that the tests can tell which divisions an option reaches. The
 * last tests follow the prior on state frequencies when the substitution model or the genetic code
 * changes.
 */
#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::Each;
using testing::HasSubstr;
using testing::Not;

class LsetTest : public KestrelTest {
 protected:
  void ReadDna() {
    // Nine columns make three whole codons, so the codon models can be used on these data.
    Run(DataBlock({"ape ACGTACGTA", "bat ACGTCCGTA", "cat ACGTGCGTA", "dog ACGTTCGTA"}));
  }
  // DNA, proteins, standard characters, restriction sites, and DNA again.
  void ReadAllTypes() {
    Run(DataBlock({"ape ACRN0101A", "bat ACRN1110C", "cat AGRD1001G", "dog TTRD0010T"},
                  "datatype=mixed(dna:1-2,protein:3-4,standard:5-6,restriction:7-8,dna:9)"));
  }
};

TEST_F(LsetTest, NeedsData) {
  EXPECT_EQ(Execute("lset nst=6;"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   A matrix must be specified before the model can be defined\n"));
}

TEST_F(LsetTest, ModelsTheOnlyDivision) {
  ReadDna();
  // Names and values may be shortened, as in cov=y. The messages give them in full, in the order
  // of the options.
  Run("lset nst=6 rates=invgamma ngammacat=5 ploidy=hap cov=y usegibbs=no augment=y gibbsfreq=9;");
  EXPECT_EQ(printed,
            "   Setting Nst to 6\n"
            "   Setting Rates to Invgamma\n"
            "   Setting Ngammacat to 5\n"
            "   Setting ploidy level to Haploid\n"
            "   Setting Covarion to Yes\n"
            "   Setting Usegibbs to No (if applicable)\n"
            "   Setting Augmentdata to Yes\n"
            "   Setting Gibbsfreq to 9\n"
            "   Successfully set likelihood model parameters\n");
  const ModelInfo& model = modelSettings[0];
  EXPECT_EQ(model.nst, 6);
  EXPECT_EQ(model.numGammaCats, 5);
  // Covarion doubles the 4 nucleotides to 8 states, as each can be switched on or off.
  EXPECT_EQ(model.numModelStates, 8);
}

struct ScopeCase {
  std::string name, option;
  std::vector<int> divisions;  // from 1
};
class LsetScopeTest : public LsetTest, public testing::WithParamInterface<ScopeCase> {};

TEST_P(LsetScopeTest, SetsDivisionsWhoseDataItSuits) {
  ReadAllTypes();
  Run("lset " + GetParam().option + ";");
  // Both strings hold one line for each setting message, so comparing them also checks the order
  // and that no division is named twice.
  std::string expected;
  for (const int division : GetParam().divisions) {
    expected += " for partition " + std::to_string(division) + "\n";
  }
  std::string found;
  // Stepping on by one keeps find from returning the same place again. The closing report lists
  // partitions without the word "for", so it isn't counted.
  for (std::size_t at = 0; (at = printed.find(" for partition ", at)) != std::string::npos; ++at) {
    found += printed.substr(at, printed.find('\n', at) + 1 - at);
  }
  EXPECT_EQ(found, expected);
}
// An option without a scope, like parsmodel, reaches all five divisions. With applyto=(2,4-5),
// coding=variable reaches only 4, the one of the three with restriction sites. Division 3 has
// standard characters, so adgamma sets nothing there.
INSTANTIATE_TEST_SUITE_P(Options, LsetScopeTest,
                         testing::Values(ScopeCase{"Nucleotides", "nst=2", {1, 5}},
                                         ScopeCase{"Gamma", "rates=gamma", {1, 2, 3, 4, 5}},
                                         ScopeCase{"InvariableSites", "rates=propinv", {1, 2, 5}},
                                         ScopeCase{"NeighbouringRates", "rates=adgamma", {1, 2, 5}},
                                         ScopeCase{"BetaCategories", "nbetacat=3", {3, 4}},
                                         ScopeCase{"Covarion", "covarion=yes", {1, 2, 5}},
                                         ScopeCase{"Parsimony", "parsmodel=yes", {1, 2, 3, 4, 5}},
                                         ScopeCase{
                                             "Selected", "applyto=(2,4-5) coding=variable", {4}},
                                         ScopeCase{"NoneSuits", "applyto=(3) rates=adgamma", {}}),
                         [](const auto& test) { return test.param.name; });

TEST_F(LsetTest, SaysWhichDivisionsWereMeant) {
  ReadAllTypes();
  Run("lset applyto=(1-2,5) nst=2;");
  EXPECT_THAT(printed, HasSubstr("   Successfully set likelihood model parameters to\n"
                                 "   partitions 1, 2, and 5 (if applicable)\n"));
  // The applyto of the command before doesn't carry over.
  Run("lset nst=6;");
  EXPECT_THAT(printed, HasSubstr("   Successfully set likelihood model parameters to all\n"
                                 "      applicable data partitions \n"));
}

TEST_F(LsetTest, RefusesWrongValues) {
  ReadDna();
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"nst=3", "Invalid Nst argument"},
      {"nucmodel=protean", "Invalid DNA substitution model"},
      {"rates=invariable", "Invalid Rates argument"},
      {"ngammacat=1", "Invalid Ngammacat argument (should be between 2 and 20)"},
      {"ngammacat=21", "Invalid Ngammacat argument (should be between 2 and 20)"},
      {"ngammacat=4.5", "Invalid Ngammacat argument (should be between 2 and 20)"},
      {"gibbsfreq=0", "Invalid Gibbsgammafreq argument (should be between 1 and 1000)"},
      {"covarion=maybe", "No valid match for argument \"maybe\""},
      {"applyto=(0) nst=6", "Partition delimiter is too large"},
      {"usegibbs=yes",
       "Downsampling of site rates ('usegibbs = yes') disabled temporarily because of conflict "
       "with likelihood calculators"},
      {"aamodel=wag",
       "Aamodel argument for lset deprecated.\n"
       "   Use 'prset aamodelpr=fixed(<aamodel>)' instead."},
  };
  for (const auto& [option, message] : cases) {
    EXPECT_EQ(Execute("lset " + option + ";"), ERROR) << option;
    // The match runs on into the error line, so the message has to be the last one before it.
    EXPECT_THAT(printed, HasSubstr("   " + message + "\n   Error when setting parameter"));
  }
}

TEST_F(LsetTest, KeepsWhatARefusedCommandHadSet) {
  ReadDna();
  // The codon model is taken before nst=7 is refused, and it stays.
  EXPECT_EQ(Execute("lset nucmodel=codon nst=7;"), ERROR);
  EXPECT_EQ(modelParams[0].nucModel, "Codon");
  // What was made from the former settings mustn't be used any more.
  EXPECT_FALSE(analysis.setUpAnalysisSuccess);
}

// A prior on the frequencies of four nucleotides says nothing about those of codons, and a list for
// 61 codons nothing about 60.
TEST_F(LsetTest, ForgetsFrequenciesOfOtherStates) {
  ReadDna();
  const std::string reset = "   Set state frequency prior to default\n";
  // Without a codon model another code leaves the count at four states, so the list is kept.
  Run("prset statefreqpr=dirichlet(1,2,3,4); lset code=vertmt;");
  EXPECT_THAT(printed, Not(HasSubstr(reset)));
  EXPECT_EQ(modelParams[0].stateFreqsDir[3], 4.0);

  const auto list = [](int length) {
    std::string numbers = "1";
    for (int i = 1; i < length; ++i) numbers += ",1";
    return "dirichlet(" + numbers + ")";
  };
  // The cases build on each other. The first starts from the vertmt code set above, hence 60 codon
  // states. A list of 60 then fits until the universal code makes 61. In the last, dirichlet(5)
  // would suit four states as well, but a change of nucmodel resets the prior regardless.
  const std::vector<std::tuple<std::string, std::string, int>> cases = {
      {"fixed(empirical)", "nucmodel=codon", 60},
      {list(60), "code=universal", 61},
      {"dirichlet(5)", "nucmodel=4by4", 4}};
  for (const auto& [prior, option, states] : cases) {
    Run("prset statefreqpr=" + prior + "; lset " + option + ";");
    EXPECT_THAT(printed, HasSubstr(reset)) << option;
    EXPECT_EQ(modelParams[0].nStates, states);
    // The default prior counts no given numbers and has 1 for each state.
    EXPECT_EQ(modelParams[0].numDirParams, 0);
    EXPECT_THAT(modelParams[0].stateFreqsDir, Each(1.0));
  }
}

TEST_F(LsetTest, AnotherCodeKeepsFrequencyPriorsThatSuitIt) {
  ReadDna();
  // Empirical frequencies aren't tied to a list, so they outlast the change in the number of
  // codons.
  Run("lset nucmodel=codon; prset statefreqpr=fixed(empirical); lset code=vertmt;");
  EXPECT_EQ(modelParams[0].stateFreqPr, "Fixed");
  EXPECT_EQ(modelParams[0].stateFreqsFixType, "Empirical");
  Run("prset statefreqpr=dirichlet(5); lset code=ciliates;");
  // The sum of 5 is shared out again, over 63 codons instead of the 60 before; index 62 is the
  // last of them.
  EXPECT_EQ(modelParams[0].numDirParams, 63);
  EXPECT_EQ(modelParams[0].stateFreqsDir[62], 5.0 / 63.0);
}

}  // namespace
}  // namespace kestrel
