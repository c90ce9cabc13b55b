/*
 * Tests the set-up of an analysis on small data blocks that are run as commands, and then inspects
 * the global records. The first tests cover the numbering of local taxa and the clean-up after a
 * failure. ChangeTest gives the user's own start values and proposal settings, runs one more
 * command and checks that whatever is lost is also announced. EveryModelTest puts a model into
 * each division and checks the resulting parameters, trees and prior.
 */
#include "kestrel/model/analysis_setup.hpp"

#include <cmath>
#include <functional>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/model/state_prior.hpp"
#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Executing the block also leaves a finished analysis, on which the failure test depends.
class SetUpAnalysisTest : public KestrelTest {
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGA", "cat AGGC", "dog ACTT"})), NO_ERROR)
        << printed;
  }
};

TEST_F(SetUpAnalysisTest, FollowsDeletedTaxa) {
  taxa.outGroupNum = 2;
  taxa.taxaInfo[0].isDeleted = YES;
  SetLocalTaxa();
  EXPECT_THAT(localTaxa.localTaxonNames, ElementsAre("bat", "cat", "dog"));
  // Local taxon 2 is dog, which is number 3 among all taxa.
  EXPECT_EQ(localTaxa.localTaxonCalibration[2], &taxa.tipCalibration[3]);
  // The outgroup cat is global number 2, but only bat remains before it.
  EXPECT_EQ(localTaxa.localOutGroup, 1);
  // With the outgroup itself deleted, the local outgroup falls back to the first remaining taxon.
  taxa.taxaInfo[2].isDeleted = YES;
  SetLocalTaxa();
  EXPECT_EQ(localTaxa.localOutGroup, 0);
}

TEST_F(SetUpAnalysisTest, FailureLeavesNothingOfTheFormerAnalysis) {
  ASSERT_TRUE(analysis.setUpAnalysisSuccess);
  // Only dog is left, which is too few for any analysis.
  taxa.taxaInfo[0].isDeleted = taxa.taxaInfo[1].isDeleted = taxa.taxaInfo[2].isDeleted = YES;
  testing::internal::CaptureStdout();
  EXPECT_EQ(SetUpAnalysis(settings.globalSeed), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("   There must be at least two included taxa, now there is only one\n"));
  EXPECT_FALSE(analysis.setUpAnalysisSuccess);
  EXPECT_TRUE(params.empty() && moves.empty() && compressedData.compMatrix.empty());
  EXPECT_EQ(numTrees(), 0);
  // The settings of the division are the user's and not derived, so they survive for the next
  // attempt.
  EXPECT_EQ(modelParams.size(), 1);

  // Three taxa are the fewest that pass, and the failed attempt must not hinder this one.
  taxa.taxaInfo[0].isDeleted = taxa.taxaInfo[1].isDeleted = NO;
  EXPECT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
}

struct ChangeCase {
  std::string name, model, change;
  // An empty note means that the change must keep everything and print no NOTE.
  std::string note;  // of the settings that the change loses
};
class ChangeTest : public KestrelTest, public testing::WithParamInterface<ChangeCase> {};

// Start frequencies and a proposal probability are set to values unlike the defaults, so that a
// reset shows in the numbers as well as in the message.
TEST_P(ChangeTest, LosesNoSettingsInSilence) {
  ASSERT_EQ(
      Execute(DataBlock({"ape ACGACG", "bat ACTAGA", "cat AAGACA", "dog ACGTCA"}) +
              GetParam().model + "\nstartvals pi=(.1,.2,.3,.4);\npropset Dirichlet(Pi)$prob=7;\n"),
      NO_ERROR)
      << printed;
  // The command showparams needs an analysis, so one that the change has dropped is set up again
  // within this output.
  ASSERT_EQ(Execute(GetParam().change + "\nshowparams;"), NO_ERROR) << printed;
  const std::string note = GetParam().note;
  // A note may name the proposal settings alone, in which case the start values must still be
  // there.
  const bool keepsStart = note.find("start values") == std::string::npos;
  EXPECT_THAT(printed, HasSubstr(note));
  // An empty note is part of any text, so the check above proves nothing for it. This one demands
  // that no NOTE was printed.
  EXPECT_EQ(printed.find("NOTE: ") == std::string::npos, note.empty());
  // Entry 3 is the last of the four frequencies: .4 as given, or .25 after a reset. Looking at
  // slot 7 shows that the value reached more than the first chain.
  EXPECT_EQ(GetParamSubVals(*modelSettings[0].stateFreq, 7, 0)[3], keepsStart ? 0.4 : 0.25);
  // Each note in the table includes the proposal settings, so any note at all means that 7 has
  // gone back to 0.5.
  EXPECT_EQ(moves[0]->chains[7].relProposalProb, note.empty() ? 7.0 : 0.5);
}

constexpr const char* kAll =
    "   NOTE: The analysis is set up anew. This resets: start values, proposal settings\n";
// Some commands matter only under certain models. The same calibration of ape loses nothing under
// a plain uniform clock, but resets everything once nodeagepr is calibrated.
INSTANTIATE_TEST_SUITE_P(
    Commands, ChangeTest,
    testing::Values(
        ChangeCase{"Outgroup", "", "outgroup cat;", ""},
        ChangeCase{"PairsWithoutDoublets", "", "pairs 1:2;", ""},
        ChangeCase{"BreaksWithoutCodons", "lset rates=adgamma;", "databreaks 2;", ""},
        ChangeCase{"CalibrationWithoutAges", "prset brlenspr=clock:uniform;",
                   "calibrate ape=fixed(1);", ""},
        ChangeCase{"CalibratedAges", "prset brlenspr=clock:uniform nodeagepr=calibrated;",
                   "calibrate ape=fixed(1);", kAll},
        ChangeCase{"Exclusion", "", "exclude 2;", kAll},
        ChangeCase{"Partition", "", "set partition=default;", kAll},
        ChangeCase{"UserLevel", "", "set userlevel=developer;",
                   "   NOTE: This resets the proposal settings\n"},
        ChangeCase{"Runs", "", "mcmcp nruns=3;", "   NOTE: This resets the proposal settings\n"}),
    [](const auto& test) { return test.param.name; });

struct ModelCase {
  std::string name;
  std::string format;
  std::function<void(ModelParams& model)> set;  // for every division
  // The expected names in the order of params, joined by single spaces. With several divisions a
  // name carries them in braces, as in Pi{1} or Tau{all}.
  std::string params;
};

class EveryModelTest : public KestrelTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(EveryModelTest, GetsItsParameters) {
  // Standard and restriction data take the digits 0 and 1. The letters A, C, G and T are valid
  // codes for nucleotides and amino acids alike, so the other formats share one set of rows.
  const bool isNumeric = GetParam().format == "standard" || GetParam().format == "restriction";
  // Six characters make two whole codons for the codon and translated models, and none of them is
  // a stop in the universal code.
  const std::vector<std::string> rows =
      isNumeric ? std::vector<std::string>{"ape 001011", "bat 011001", "cat 110101", "dog 100110"}
                : std::vector<std::string>{"ape ACGACA", "bat ACTAGA", "cat AAGACA", "dog ACGTCA"};
  ASSERT_EQ(Execute(DataBlock(rows, "datatype=" + GetParam().format)), NO_ERROR) << printed;
  for (ModelParams& model : modelParams) GetParam().set(model);
  // The settings were changed behind the commands' back. EnsureAnalysis would find the analysis of
  // the data block finished and do nothing, so the set-up is called directly.
  ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
  std::string names;
  for (const Param& param : params) names += (names.empty() ? "" : " ") + param.name;
  EXPECT_EQ(names, GetParam().params);
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    for (const Param& param : params) {
      // Parameters without a tree have a negative treeIndex. Looking at division 0 is enough,
      // since each case gives the same settings to all divisions.
      if (param.treeIndex < 0 || modelSettings[0].parsModelId) continue;
      EXPECT_TRUE(IsTreeConsistent(param, {chain, 0})) << param.name;
    }
    // An infinite or undefined value would mean that a chain starts from a state its own prior
    // rules out.
    EXPECT_TRUE(std::isfinite(LogPrior(CurrentState(chain))));
  }
}

// The variation decides which parameters join the strict clock: "Cpp" adds Sigma_cpp, Lambda_cpp
// and Cpp, while "Strict" adds none.
void MakeClock(ModelParams& m, const char* prior, const char* variation = "Strict") {
  m.brlensPr = "Clock";
  m.clockPrior = prior;
  m.clockVarPr = variation;
}

INSTANTIATE_TEST_SUITE_P(
    Models, EveryModelTest,
    testing::Values(
        ModelCase{"Nucleotides", "dna", [](auto& /*m*/) {}, "Pi Ratemultiplier Tau V"},
        ModelCase{"CorrelatedRates", "dna",
                  [](auto& m) {
                    // Six rates call for Revmat, and Adgamma adds Rho to the Alpha of gamma rates.
                    m.nst = "6";
                    m.ratesModel = "Adgamma";
                  },
                  "Revmat Pi Alpha Rho Ratemultiplier Tau V"},
        ModelCase{"MixedRatesWithInvariableSites", "dna",
                  [](auto& m) {
                    // Mixed still gives a single Revmat. Invgamma brings Pinvar where Adgamma
                    // brought Rho.
                    m.nst = "Mixed";
                    m.ratesModel = "Invgamma";
                  },
                  "Revmat Pi Alpha Pinvar Ratemultiplier Tau V"},
        ModelCase{"Covarion", "dna",
                  [](auto& m) {
                    // Two rates give Tratio in place of Revmat, and the covarion model adds s_cov.
                    m.nst = "2";
                    m.covarionModel = "Yes";
                  },
                  "Tratio Pi s_cov Ratemultiplier Tau V"},
        ModelCase{"Codons", "dna",
                  [](auto& m) {
                    m.nucModel = "Codon";
                    m.omegaVar = "Ny98";
                  },
                  "Omega Pi Ratemultiplier Tau V"},
        ModelCase{"Translated", "dna", [](auto& m) { m.nucModel = "Protein"; },
                  "Pi Ratemultiplier Tau V"},
        ModelCase{"MixedProteinModels", "protein", [](auto& m) { m.aaModelPr = "Mixed"; },
                  "Pi Ratemultiplier Tau V Aamodel"},
        ModelCase{"ProteinRates", "protein", [](auto& m) { m.aaModel = "Gtr"; },
                  "Revmat Pi Ratemultiplier Tau V"},
        ModelCase{"RestrictionSites", "restriction", [](auto& m) { m.coding = "Informative"; },
                  "Pi Ratemultiplier Tau V"},
        ModelCase{"Standard", "standard", [](auto& m) { m.symPiPr = "Exponential"; },
                  "Alpha_symdir Ratemultiplier Tau V"},
        ModelCase{"Parsimony", "standard", [](auto& m) { m.parsModel = "Yes"; }, "Tau"},
        ModelCase{"TwoTypes", "mixed(dna:1-3,protein:4-6)", [](auto& /*m*/) {},
                  "Pi{1} Pi{2} Ratemultiplier{all} Tau{all} V{all}"},
        ModelCase{"BirthDeathClock", "dna", [](auto& m) { MakeClock(m, "Birthdeath"); },
                  "Pi Ratemultiplier Tau V Lambda-mu Mu/lambda Clockrate"},
        ModelCase{"PoissonClock", "dna", [](auto& m) { MakeClock(m, "Uniform", "Cpp"); },
                  "Pi Ratemultiplier Tau V Sigma_cpp Lambda_cpp Cpp Clockrate"},
        ModelCase{"LognormalClock", "dna", [](auto& m) { MakeClock(m, "Coalescence", "TK02"); },
                  "Pi Ratemultiplier Tau V Popsize R_pop TK02var TK02branchrates Clockrate"},
        ModelCase{"GammaClock", "dna", [](auto& m) { MakeClock(m, "Uniform", "Igr"); },
                  "Pi Ratemultiplier Tau V Igrvar Igrbranchlens Clockrate"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
