/*
 * Tests the text that showmodel prints for a division's model settings. A table of cases drives
 * one parameterised test: each case reads a small matrix, writes settings straight into
 * modelParams[0], runs the command and compares a whole block of output. Two further tests cover a
 * long list of unequal amino acid rates, and the command's answers without data and with two
 * partitions. Tests that write settings directly must also mark the analysis as out of date.
 */
#include "kestrel/model_commands/model_display.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// `set` is a plain function pointer, so the lambdas in the table can't capture anything. `shown`
// starts right after the heading and ends with the newline of its last line.
struct ModelCase {
  std::string name, dataType, states;
  void (*set)(ModelParams& division);
  std::string shown;
};
class ShowModelTest : public KestrelTest, public testing::WithParamInterface<ModelCase> {
 protected:
  void ReadData(const std::string& dataType, const std::string& states) {
    ASSERT_EQ(Execute(DataBlock({"a " + states, "b " + states, "c " + states, "d " + states},
                                "datatype=" + dataType)),
              NO_ERROR)
        << printed;
  }
};

TEST_P(ShowModelTest, DescribesADivision) {
  ReadData(GetParam().dataType, GetParam().states);
  GetParam().set(modelParams[0]);
  // The settings were written without ChangeSettings, which would have cleared this flag, so it is
  // cleared here to keep the command from relying on an older analysis.
  analysis.setUpAnalysisSuccess = NO;
  ASSERT_EQ(Execute("showmodel;"), NO_ERROR) << printed;
  // The extra newline asks for an empty line straight after the last expected one, so a surplus
  // setting at the end fails the test too.
  EXPECT_THAT(printed, HasSubstr("   Model settings:\n\n      Data not partitioned --\n" +
                                 GetParam().shown + "\n"));
}

const auto kModels = testing::Values(
    ModelCase{"Covarion", "dna", "ACGTAC",
              [](ModelParams& division) {
                division.nst = "2";
                division.covarionModel = "Yes";
                division.covSwitchPr = "Fixed";
                division.covSwitchFix = {0.5, 2.0};
                // Invgamma is expected to be shown as Gamma here, with the invariable sites put
                // down to the covarion model. The 8 states are the 4 nucleotides, each switched on
                // or off.
                division.ratesModel = "Invgamma";
                division.stateFreqPr = "Fixed";
              },
              R"(         Datatype  = DNA
         Nucmodel  = 4by4
         Nst       = 2
                     Transition and transversion  rates, expressed
                     as proportions of the rate sum, have a
                     Beta(1.00,1.00) prior
         Covarion  = Yes
                     Switching rates are fixed to 0.50 and 2.00.
         # States  = 8 (in the model)
                     State frequencies are fixed to be equal
         Rates     = Gamma (+ Propinv induced by covarion model)
                     Gamma shape parameter is uniformly dist-
                     ributed on the interval (0.00,200.00).
                     Gamma distribution is approximated using 4 categories.
                     Likelihood summarized over all rate categories in each generation.
)"},
    ModelCase{"Codons", "dna", "ACGTAC",
              [](ModelParams& division) {
                division.nucModel = "Codon";
                division.nst = "6";
                division.revMatPr = "Fixed";
                division.omegaVar = "Ny98";
                division.geneticCode = "Vertmt";
                SetCode(0);
                // Written by hand, as no command runs here to derive it: the vertebrate
                // mitochondrial code has 4 stop codons, which leaves 64 - 4 = 60.
                division.nStates = 60;
              },
              R"(         Datatype  = DNA
         Nucmodel  = Codon
         Nst       = 6
                     Substitution rates are fixed to be 
                     (1.00,1.00,1.00,1.00,1.00,1.00).
                     Nonsynonymous/synonymous rate ratio for purifying selection
                     (class 1) has a Beta(1.00,1.00) on the interval (0,1).
                     Nonsynonymous/synonymous rate ratio for neutral selection
                     (class 2) is fixed to 1.0.
                     Nonsynonymous/synonymous rate ratio for positive selection
                     is exponentially distributed with parameter (1.00).
         Code      = Vertmt
         Omegavar  = Ny98
         # States  = 60
                     State frequencies have a Dirichlet prior
)"},
    ModelCase{"Translated", "dna", "ACGTAC",
              [](ModelParams& division) {
                division.nucModel = "Protein";
                // The data stay DNA and only the model has 20 states, so the output must name DNA
                // as datatype and still list amino acid settings.
                division.nStates = 20;
                division.aaModel = "Wag";
                division.ratesModel = "Propinv";
              },
              R"(         Datatype  = DNA
         Nucmodel  = Protein
         Aamodel   = Wag
                     Substitution rates are fixed to the Wag rates
         Covarion  = No
         # States  = 20
                     State frequencies are fixed to the Wag frequencies
         Rates     = Propinv
                     Proportion of invariable sites is uniformly dist-
                     ributed on the interval (0.00,1.00).
)"},
    ModelCase{"AminoAcids", "protein", "ARNDCQ",
              [](ModelParams& division) { division.aaModel = "Gtr"; },
              R"(         Datatype  = Protein
         Aamodel   = Gtr
                     Substitution rates have a Dirichlet(1.00,1.00,...) prior
         Covarion  = No
         # States  = 20
                     State frequencies have a Dirichlet prior
                     (1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,
                     1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00)
         Rates     = Equal
)"},
    ModelCase{"Morphology", "standard", "012012",
              [](ModelParams& division) {
                division.symPiPr = "Exponential";
                division.ratesModel = "Gamma";
                // This case sets keywords only. The 2.00 of the exponential and the 0.50 of the
                // fixed shape are what the settings hold by default, so a changed default shows up
                // here.
                division.shapePr = "Fixed";
              },
              R"(         Datatype  = Standard
         Coding    = Variable
         # States  = Variable, up to 10
                     Symmetric Dirichlet has a Exponential(2.00) prior
         Rates     = Gamma
                     Gamma shape parameter is fixed to 0.50.
                     Gamma distribution is approximated using 4 categories.
                     Likelihood summarized over all rate categories in each generation.
)"},
    ModelCase{"RestrictionSites", "restriction", "010101", [](ModelParams& /*division*/) {},
              R"(         Datatype  = Restriction
         Coding    = Noabsencesites
         # States  = 2
                     State frequencies have a Dirichlet (1.00,1.00) prior
         Rates     = Equal
)"},
    ModelCase{"Parsimony", "rna", "ACGUAC",
              [](ModelParams& division) { division.parsModel = "Yes"; },
              R"(         Datatype  = RNA
         Parsmodel = Yes
)"});
// The case names become part of the test names, so they must be unique and made of letters, digits
// or underscores.
INSTANTIATE_TEST_SUITE_P(Models, ShowModelTest, kModels,
                         [](const auto& test) { return test.param.name; });

TEST_F(KestrelTest, ShowModelListsUnequalAminoAcidRates) {
  ASSERT_EQ(Execute(DataBlock({"a AR", "b AR", "c AR"}, "datatype=protein")), NO_ERROR) << printed;
  modelParams[0].aaModel = "Gtr";
  // 20 amino acids have 20 * 19 / 2 = 190 exchange rates, so index 189 is the last. One rate that
  // differs rules out the short form (1.00,1.00,...) and brings out the full list.
  modelParams[0].aaRevMatDir[189] = 2.5;
  analysis.setUpAnalysisSuccess = NO;
  ASSERT_EQ(Execute("showmodel;"), NO_ERROR) << printed;
  const std::string nine = "1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,";
  const std::string start = std::string(24, ' ') + nine;
  EXPECT_THAT(printed, HasSubstr("Substitution rates have a Dirichlet(\n" + start + "1.00,\n"));
  // With ten rates a line, 190 fill 19 lines, so the changed rate must come tenth in the last one,
  // right before the closing bracket.
  EXPECT_THAT(printed, HasSubstr("1.00,\n" + start + "2.50) prior\n"));
}

TEST_F(KestrelTest, ShowModelShowsEachDivision) {
  // No data have been read at this point, so the command has to refuse.
  EXPECT_EQ(Execute("showmodel;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("A matrix must be specified before the model can be defined\n"));
  ASSERT_EQ(
      Execute(DataBlock({"a AC01", "b AC01", "c AC01"}, "datatype=mixed(dna:1-2,standard:3-4)") +
              "showmodel;"),
      NO_ERROR)
      << printed;
  EXPECT_THAT(printed, HasSubstr("      Settings for partition 1 --\n"
                                 "         Datatype  = DNA\n"));
  // The leading newlines check that an empty line parts the two divisions.
  EXPECT_THAT(printed, HasSubstr("\n\n      Settings for partition 2 --\n"
                                 "         Datatype  = Standard\n"));
}

}  // namespace
}  // namespace kestrel
