/*
 * Runs IsModelSame on divisions 0 and 1 once for each row of a table of settings, and compares its
 * answer and the two flags it fills with what the row expects. The fixture first makes two default
 * ModelParams and a link table of zeros, then the row's function changes what the case is about.
 * Those records are globals that IsModelSame isn't handed, so each case starts and ends by
 * resetting them.
 */
#include "kestrel/model/parameter_links.hpp"

#include <functional>
#include <string>

#include <gmock/gmock.h>

#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

struct LinkCase {
  std::string name;
  int paramType;
  // Gets the records of divisions 0 and 1. It may also write links.linkTable, whose rows the
  // fixture has sized by then.
  std::function<void(ModelParams& first, ModelParams& second)> set;
  // The flags come first in a row and the answer last. In every row where one division lacks the
  // parameter, the answer is NO.
  bool applies1, applies2, isSame;
};

class IsModelSameTest : public testing::TestWithParam<LinkCase> {
 protected:
  IsModelSameTest() {
    modelParams.assign(2, {});
    // Equal link numbers stand for a shared parameter, so the zeros link both divisions
    // everywhere. A row separates them by setting entry 1 to 1.
    for (std::vector<int>& row : links.linkTable) row.assign(2, 0);
  }
  // The globals outlive the fixture, and two leftover divisions would reach whatever test runs
  // next in the same program.
  ~IsModelSameTest() override {
    modelParams.clear();
    links = {};
  }
};

TEST_P(IsModelSameTest, ComparesSettings) {
  GetParam().set(modelParams[0], modelParams[1]);
  // Starting from NO means that an expected YES can only come from the call.
  bool applies1 = NO;
  bool applies2 = NO;
  // This has to run before the two checks below, as it fills the flags by reference.
  EXPECT_EQ(IsModelSame(GetParam().paramType, 0, 1, applies1, applies2), GetParam().isSame);
  EXPECT_EQ(applies1, GetParam().applies1);
  EXPECT_EQ(applies2, GetParam().applies2);
}

// Gives both divisions the same text, so that a line after it in a row makes the only difference
// between them.
void SetBoth(ModelParams& a, ModelParams& b, std::string ModelParams::*field, const char* value) {
  a.*field = b.*field = value;
}
void MakeProtein(ModelParams& params, const char* aaModelPr, const char* aaModel = "Poisson") {
  params.dataType = PROTEIN;
  params.nStates = 20;
  params.aaModelPr = aaModelPr;
  params.aaModel = aaModel;
}
// The counts of beta categories are always one apart. Whether that matters depends on symPiPr: the
// row that leaves it alone expects sharing, the one with Exponential doesn't.
void MakeStandard(ModelParams& a, ModelParams& b) {
  a.dataType = b.dataType = STANDARD;
  b.numBetaCats = a.numBetaCats + 1;
}
void MakeCodon(ModelParams& a, ModelParams& b, const char* omegaVar) {
  SetBoth(a, b, &ModelParams::nucModel, "Codon");
  SetBoth(a, b, &ModelParams::omegaVar, omegaVar);
}
// Sets the pair of options that the clock rows need: the prior on trees is read only once the
// branch lengths follow a clock.
void MakeClock(ModelParams& a, ModelParams& b, const char* prior) {
  SetBoth(a, b, &ModelParams::brlensPr, "Clock");
  SetBoth(a, b, &ModelParams::clockPrior, prior);
}

// The last argument turns the name of a row into the name of its test, so names must be unique and
// consist of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(
    Settings, IsModelSameTest,
    testing::Values(
        LinkCase{"PairsKeepInvariableSitesBesideACovarionModel", PARAM_PINVAR,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::ratesModel, "Invgamma");
                   SetBoth(a, b, &ModelParams::covarionModel, "Yes");
                   // Both divisions have a covarion model, but only the one with pairs keeps the
                   // parameter: Doublet outweighs covarionModel.
                   a.nucModel = "Doublet";
                 },
                 YES, NO, NO},
        LinkCase{"TratioNeedsNst2", PARAM_TRATIO, [](auto& a, auto& /*b*/) { a.nst = "2"; }, YES,
                 NO, NO},
        LinkCase{"TratioPriorsThatDiffLittle", PARAM_TRATIO,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::nst, "2");
                   // The answer is still YES, so priors are compared with a tolerance and not bit
                   // by bit. The next row moves the same number to 1.1, which is too far.
                   b.tratioBeta[1] = 1.000001;
                 },
                 YES, YES, YES},
        LinkCase{"TratioPriorsThatDiffer", PARAM_TRATIO,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::nst, "2");
                   b.tratioBeta[1] = 1.1;
                 },
                 YES, YES, NO},
        LinkCase{"RevmatOfNucleotidesAndProtein", PARAM_REVMAT,
                 [](auto& a, auto& b) {
                   a.nst = "6";
                   // Rates apply to both, but four nucleotides and twenty amino acids need
                   // matrices of different sizes.
                   MakeProtein(b, "Fixed", "Gtr");
                 },
                 YES, YES, NO},
        LinkCase{"TranslatedNucleotidesAreProtein", PARAM_REVMAT,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::nst, "6");
                   // The nst of 6 stays, yet the rates stop applying here: once nucleotides are
                   // translated, nst no longer decides.
                   b.nucModel = "Protein";
                 },
                 YES, NO, NO},
        LinkCase{"M3ComparesTwoFixedOmegas", PARAM_OMEGA,
                 [](auto& a, auto& b) {
                   MakeCodon(a, b, "M3");
                   SetBoth(a, b, &ModelParams::m3omegaPr, "Fixed");
                   // Index 2 is the third omega. A difference there doesn't keep the divisions
                   // apart.
                   b.m3omegaFix[2] = 5.0;
                 },
                 YES, YES, YES},
        LinkCase{"M10ComparesTwoClasses", PARAM_OMEGA,
                 [](auto& a, auto& b) {
                   MakeCodon(a, b, "M10");
                   a.codonCatDir[1] = 3.0;
                 },
                 YES, YES, NO},
        LinkCase{"CodonFrequenciesOfTwoCodes", PARAM_STATEFREQ,
                 [](auto& a, auto& b) {
                   MakeCodon(a, b, "Equal");
                   // Genetic codes can differ in their stop codons, so one set of codon
                   // frequencies can't serve both divisions.
                   b.geneticCode = "Vertmt";
                 },
                 YES, YES, NO},
        LinkCase{"EqualStandardFrequenciesNeedNoBetaCategories", PARAM_STATEFREQ,
                 [](auto& a, auto& b) { MakeStandard(a, b); }, YES, YES, YES},
        LinkCase{"FreeStandardFrequenciesDo", PARAM_STATEFREQ,
                 [](auto& a, auto& b) {
                   MakeStandard(a, b);
                   SetBoth(a, b, &ModelParams::symPiPr, "Exponential");
                 },
                 YES, YES, NO},
        LinkCase{"FrequenciesOfFixedProteinModels", PARAM_STATEFREQ,
                 [](auto& a, auto& b) {
                   // With the same fixed model on both sides the frequencies come with the model,
                   // which is why the differing stateFreqPr below changes nothing.
                   MakeProtein(a, "Fixed", "Wag");
                   MakeProtein(b, "Fixed", "Wag");
                   b.stateFreqPr = "Fixed";  // belongs to other models
                 },
                 YES, YES, YES},
        LinkCase{"FrequenciesOfSeparateAaModels", PARAM_STATEFREQ,
                 [](auto& a, auto& b) {
                   MakeProtein(a, "Mixed");
                   MakeProtein(b, "Mixed");
                   // The settings are equal and only the link differs. Frequencies follow the
                   // current amino acid model, so two separate models need two sets.
                   links.linkTable[PARAM_AAMODEL][1] = 1;
                 },
                 YES, YES, NO},
        LinkCase{"EmpiricalAgainstEqualFrequencies", PARAM_STATEFREQ,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::stateFreqPr, "Fixed");
                   b.stateFreqsFixType = "Empirical";
                 },
                 YES, YES, NO},
        LinkCase{"InvariableSitesUnderCovarion", PARAM_PINVAR,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::ratesModel, "Invgamma");
                   // Without Doublet the covarion model does remove the parameter, unlike in the
                   // first row.
                   b.covarionModel = "Yes";
                 },
                 YES, NO, NO},
        LinkCase{"OtherConstraints", PARAM_TOPOLOGY,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::topologyPr, "Constraints");
                   // Each division has one active constraint, so comparing their number wouldn't
                   // be enough: the entries have to match one by one.
                   a.activeConstraints = {YES, NO};
                   b.activeConstraints = {NO, YES};
                 },
                 YES, YES, NO},
        LinkCase{"TopologyUnderParsimony", PARAM_TOPOLOGY,
                 [](auto& /*a*/, auto& b) { b.parsModel = "Yes"; }, YES, YES, YES},
        LinkCase{"GeneRateUnderParsimony", PARAM_GENETREERATE,
                 [](auto& a, auto& b) {
                   SetBoth(a, b, &ModelParams::topologyPr, "Speciestree");
                   // Parsimony takes away the rate of the gene tree, though the row above shows
                   // that it leaves the topology shared.
                   b.parsModel = "Yes";
                 },
                 YES, NO, NO},
        LinkCase{"BrlensOfSeparateTopologies", PARAM_BRLENS,
                 [](auto& /*a*/, auto& /*b*/) { links.linkTable[PARAM_TOPOLOGY][1] = 1; }, YES, YES,
                 NO},
        LinkCase{"RateMultOfSeparateTopologies", PARAM_RATEMULT,
                 [](auto& /*a*/, auto& /*b*/) { links.linkTable[PARAM_TOPOLOGY][1] = 1; }, YES, YES,
                 NO},
        LinkCase{"TreeAgesOfUniformClocks", PARAM_BRLENS,
                 [](auto& a, auto& b) {
                   MakeClock(a, b, "Uniform");
                   b.treeAgeExp = 2.0;
                 },
                 YES, YES, NO},
        LinkCase{"PloidyOfCoalescentClocks", PARAM_BRLENS,
                 [](auto& a, auto& b) {
                   MakeClock(a, b, "Coalescence");
                   // The prior and its name agree; the ploidy alone is enough to separate the
                   // branch lengths.
                   b.ploidy = "Haploid";
                 },
                 YES, YES, NO},
        LinkCase{"NormalGrowth", PARAM_GROWTH,
                 [](auto& a, auto& b) {
                   MakeClock(a, b, "Coalescence");
                   SetBoth(a, b, &ModelParams::growthPr, "Normal");
                 },
                 YES, YES, YES},
        LinkCase{"BranchRatesOfSeparateVariances", PARAM_TK02BRANCHRATES,
                 [](auto& a, auto& b) {
                   MakeClock(a, b, "Uniform");
                   SetBoth(a, b, &ModelParams::clockVarPr, "TK02");
                   // No link number changes here, so the answer NO has to come from comparing the
                   // variance settings on which the branch rates depend.
                   b.tk02varExp = 2.0;
                 },
                 YES, YES, NO},
        LinkCase{"ClockRateNeedsAClock", PARAM_CLOCKRATE,
                 [](auto& a, auto& /*b*/) { a.brlensPr = "Clock"; }, YES, NO, NO}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
