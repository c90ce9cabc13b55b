/*
 * Checks reported values against plain textbook pruning, and the headings against whole command
 * scripts. For the values, each pattern gets one site, a likelihood is computed and accepted, and
 * the print flags are switched on. Expected numbers come from likelihoods computed anew with one
 * category left in the model, or with a node forced into one state. The tests of names run a data
 * block with constraints and read the model settings that result.
 */
#include "kestrel/likelihood/site_reports.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/testing/engine_test.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

// One character, codon or doublet for each site pattern.
class SiteReportsTest : public EngineTest, public testing::WithParamInterface<ModelCase> {
 public:
  static TextbookModel GammaWithInvariableSites() {
    TextbookModel model = GtrWithGamma();
    AddParam(PARAM_PINVAR, {0.2});
    model.invariable = 0.2;
    // Times 1.25, because a fifth of the sites has rate 0 and the mean over all sites has to stay
    // the same.
    for (DoubleMatrix& rates : model.rates) rates = Times(rates, 1.0 / 0.8);
    return model;
  }

 protected:
  ~SiteReportsTest() override {
    // Both are globals, so what this test put there would otherwise reach the next one.
    characters = {};
    constraints = {};
  }

  void UseCharacters() {
    const int perSite = Info().colsPerChar;
    characters.numChar = Info().numCompChars * perSite;
    characters.charInfo.resize(characters.numChar);
    characters.partitionId.assign(characters.numChar, {1});
    for (int c = 0; c < characters.numChar; ++c) {
      // Ids count from 1. With three characters to a codon, characters 0 to 2 get id 1 and 3 to 5
      // get id 2, and the characters of one id share a pattern.
      characters.charInfo[c].expandedId = c / perSite + 1;
      compressedData.compCharPos.push_back(Info().firstCompChar + c / perSite);
    }
  }

  static std::vector<KesFlt> Report(SiteReport report) {
    std::vector<KesFlt> values;
    divisionEngines[0]->AddReportValues(report, State(), values);
    return values;
  }

  // What a site's likelihood owes to a category.
  static KesFlt Part(const TextbookModel& model, int category, const SitePattern& site) {
    TextbookModel alone = model;
    alone.rates = {model.rates[category]};
    // The invariable part is switched off below, so its effect on the weight has to go in here: a
    // share of 0.25 with 0.2 invariable becomes 0.2. The shares no longer add up to 1, which makes
    // the result a part of the whole likelihood.
    alone.shares = {model.shares[category] * (1.0 - model.invariable)};
    alone.invariable = 0.0;
    return std::exp(TextbookPruning(alone, Info().numStates).LnLikelihood(Tree(), site));
  }

  static void ExpectMeans(SiteReport report, const std::vector<KesFlt>& valueOf,
                          const TextbookModel& model, const std::vector<SitePattern>& sites) {
    const std::vector<KesFlt> reported = Report(report);
    ASSERT_EQ(reported.size(), sites.size());
    TextbookPruning pruning(model, Info().numStates);
    for (std::size_t i = 0; i < sites.size(); ++i) {
      KesFlt mean = 0.0;
      for (std::size_t k = 0; k < valueOf.size(); ++k) {
        mean += valueOf[k] * Part(model, static_cast<int>(k), sites[i]);
      }
      // The divisor is the whole likelihood, invariable part included, while the sum above has
      // nothing from that part because its value is 0.
      EXPECT_NEAR(reported[i], mean / std::exp(pruning.LnLikelihood(Tree(), sites[i])), 1e-5);
    }
  }

  static void ExpectStates(const TextbookModel& model, const std::vector<SitePattern>& sites,
                           int node) {
    const std::vector<KesFlt> reported = Report(SiteReport::kAncStates);
    const int states = Info().numStates;
    // Each site has its states side by side, so state s of site i is at i * states + s.
    ASSERT_EQ(reported.size(), sites.size() * states);
    TextbookPruning pruning(model, states);
    for (std::size_t i = 0; i < sites.size(); ++i) {
      // The first and the last state are enough to notice a shifted or reversed order.
      for (const int state : {0, states - 1}) {
        // Lifts the restriction of the round before; without this the whole likelihood would be
        // that of a forced node.
        pruning.Force(-1, 0);
        const KesFlt whole = pruning.LnLikelihood(Tree(), sites[i]);
        pruning.Force(node, state);
        // Dividing likelihoods is subtracting their logarithms: the part with the node in this
        // state over the whole gives its probability.
        EXPECT_NEAR(reported[i * states + state],
                    std::exp(pruning.LnLikelihood(Tree(), sites[i]) - whole), 1e-5);
      }
    }
  }
};

TEST_P(SiteReportsTest, AgreeWithTheTextbook) {
  const TextbookModel model = GetParam().setUp();
  const std::vector<SitePattern> sites = SetUp(7, 9);
  UseCharacters();
  LogLike(State(), 0);
  // The reports read likelihoods that are up to date, so computing and accepting come before the
  // first of them.
  AcceptLikelihoods();
  if (Info().shape != nullptr) {
    Info().printSiteRates = YES;
    std::vector<KesFlt> rates = kCategoryRates;
    // The same correction that CategoryValues makes for invariable sites.
    for (KesFlt& rate : rates) rate /= 1.0 - model.invariable;
    ExpectMeans(SiteReport::kSiteRates, rates, model, sites);
  }
  if (Info().numOmegaCats > 1) {
    Info().printPosSel = Info().printSiteOmegas = YES;
    // Of the omegas 0.1, 1 and 4 only the last is above 1; the middle one checks that the limit
    // itself is left out.
    ExpectMeans(SiteReport::kPosSel, {0.0, 0.0, 1.0}, model, sites);
    ExpectMeans(SiteReport::kSiteOmegas, {0.1, 1.0, 4.0}, model, sites);
  } else if (Info().switchRates == nullptr) {
    Info().printAncStates = YES;
    TreeNode& node = *Tree().intDownPass[1];
    // Locked by hand, as no constraint was read from commands. An empty set of taxa lacks the root
    // tip, so the report should be on the node itself.
    node.isLocked = YES;
    node.lockId = 0;
    BitSet taxa(1);
    constraints.definedConstraintPruned = {taxa};
    ExpectStates(model, sites, node.index);
    // The same branch, named by the taxa at its other end.
    SetBit(Tree().root->index, taxa);
    constraints.definedConstraintPruned = {taxa};
    // With the root tip in the set, the report has to move to the ancestor although the locked
    // node is the same.
    ExpectStates(model, sites, node.anc->index);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Models, SiteReportsTest,
    testing::Values(ModelCase{"InvariableSites", SiteReportsTest::HkyWithInvariableSites},
                    ModelCase{"GammaWithInvariableSites",
                              SiteReportsTest::GammaWithInvariableSites},
                    ModelCase{"Covarion", SiteReportsTest::CovarionNucleotides},
                    ModelCase{"Doublets", SiteReportsTest::Doublets},
                    ModelCase{"Omegas", SiteReportsTest::CodonsWithThreeOmegas},
                    ModelCase{"AminoAcids", SiteReportsTest::AminoAcidsWithGamma},
                    ModelCase{"RestrictionSites", SiteReportsTest::RestrictionSites}),
    [](const auto& test) { return test.param.name; });

struct NamesCase {
  std::string name, format, commands;
  SiteReport report;
  // Long lists are checked by their beginning and by `count`, which covers the whole list.
  std::vector<std::string> names;  // the first ones
  std::size_t count;
};

class ReportNamesTest : public KestrelTest, public testing::WithParamInterface<NamesCase> {};

TEST_P(ReportNamesTest, NameSitesAndStates) {
  std::vector<std::string> rows = {"ape ACGACT", "bat CCGACG", "cat CAGCCG", "dog GACCCG"};
  // The columns have 2, 2, 4 and 1 different states; the standard case below relies on these
  // counts.
  if (GetParam().format == "datatype=standard")
    rows = {"ape 0000", "bat 0110", "cat 1120", "dog 1130"};
  ASSERT_EQ(Execute(DataBlock(rows, GetParam().format) +
                    "begin kestrel; constraint ab = ape bat; constraint cd = cat dog; "
                    "constraint all = 1-4; outgroup ape; " +
                    GetParam().commands + " showparams; end;"),
            NO_ERROR)
      << printed;
  const std::vector<std::string> names = GetReportNames(GetParam().report, modelSettings[0]);
  EXPECT_EQ(names.size(), GetParam().count);
  // Bounded by both lists, so that a short answer fails on its size and isn't read past its end.
  for (std::size_t i = 0; i < GetParam().names.size() && i < names.size(); ++i) {
    EXPECT_EQ(names[i], GetParam().names[i]);
  }
  // The flags stay set, so an empty answer now comes from the missing data alone.
  chainParams.runWithData = NO;
  EXPECT_TRUE(GetReportNames(GetParam().report, modelSettings[0]).empty());
}

constexpr const char* kDna = "datatype=dna";

// The counts follow from the rows: six characters less one excluded give 5 rates, six nucleotides
// give 2 codons, and 2 codons at one node have 61 states each. The standard case has 2 + 2 + 4 = 8
// names, since the constant character is dropped and the constraint on all taxa adds none.
INSTANTIATE_TEST_SUITE_P(
    Reports, ReportNamesTest,
    testing::Values(
        NamesCase{"NotAskedFor", kDna, "lset rates=gamma;", SiteReport::kSiteRates, {}, 0},
        NamesCase{"SiteRates",
                  kDna,
                  "exclude 2; lset rates=gamma; report siterates=yes;",
                  SiteReport::kSiteRates,
                  {"r(1)", "r(3)"},
                  5},
        NamesCase{"PositiveSelection",
                  kDna,
                  "lset nucmodel=codon omegavar=ny98; report possel=yes;",
                  SiteReport::kPosSel,
                  {"pr+(1,2,3)", "pr+(4,5,6)"},
                  2},
        NamesCase{"Omegas",
                  kDna,
                  "lset nucmodel=codon omegavar=m3; report siteomega=yes;",
                  SiteReport::kSiteOmegas,
                  {"omega(1,2,3)", "omega(4,5,6)"},
                  2},
        NamesCase{"Codons",
                  kDna,
                  "lset nucmodel=codon; prset topologypr=constraints(cd); report ancstates=yes;",
                  SiteReport::kAncStates,
                  {"p(AAA){1,2,3@cd}", "p(AAC){1,2,3@cd}"},
                  2 * 61},
        // The last character doesn't vary.
        NamesCase{
            "StandardStates",
            "datatype=standard",
            "lset coding=variable; prset topologypr=constraints(all,cd); report ancstates=yes;",
            SiteReport::kAncStates,
            {"p(0){1@cd}", "p(1){1@cd}", "p(0){2@cd}", "p(1){2@cd}", "p(0){3@cd}"},
            8}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
