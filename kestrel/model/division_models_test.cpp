/*
 * Derives the model of a single division from changed default settings, without reading a data
 * matrix. The fixture sizes the global tables for one division, and Derive runs the setup steps
 * that SetModelInfo depends on before calling it. The parameterized test compares the sizes for
 * each kind of model; separate tests cover which reports are granted and how state codes are
 * unpacked.
 */
#include "kestrel/model/division_models.hpp"

#include <functional>
#include <string>

#include <gmock/gmock.h>

#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The defaults are the sizes of a plain nucleotide model, so a case names just the members in
// which it differs.
struct Sizes {
  int gamma = 1, beta = 1, omega = 1, states = 4, modelStates = 4, eigenSystems = 1;
  auto operator<=>(const Sizes&) const = default;
};
// GoogleTest finds this by argument-dependent lookup and prints readable sizes when a comparison
// fails.
void PrintTo(const Sizes& sizes, std::ostream* out) {
  *out << sizes.gamma << ' ' << sizes.beta << ' ' << sizes.omega << ' ' << sizes.states << ' '
       << sizes.modelStates << ' ' << sizes.eigenSystems;
}

struct ModelCase {
  std::string name;
  std::function<void(ModelParams&)> set;
  Sizes sizes;
};

// The tests write to global records, so the constructor gives each of them room for one division
// and the destructor empties them for the next test.
class SetModelInfoTest : public testing::TestWithParam<ModelCase> {
 protected:
  SetModelInfoTest() {
    characters.numCurrentDivisions = 1;
    modelParams.resize(1);
    modelSettings.resize(1);
    // Both link tables need a column for the division before SetUpLinkTable runs.
    for (std::vector<int>& row : links.linkTable) row.resize(1);
    for (std::vector<int>& row : links.activeParams) row.resize(1);
  }
  ~SetModelInfoTest() override {
    characters = {};
    modelParams.clear();
    modelSettings.clear();
    links = {};
    analysis = {};
  }

  // Settings persist between calls within one test, so a second call changes what the first one
  // left. The result refers to modelSettings[0] itself, and a later call shows through a reference
  // obtained earlier.
  static const ModelInfo& Derive(const std::function<void(ModelParams&)>& set) {
    set(modelParams[0]);
    // The order matters: NumStates counts entries of the codon table, SetModelInfo copies nStates
    // and reads the active parameters from the link table.
    SetCode(0);
    modelParams[0].nStates = NumStates(0);
    SetUpLinkTable();
    EXPECT_EQ(SetModelInfo(), NO_ERROR);
    return modelSettings[0];
  }
};

TEST_P(SetModelInfoTest, DerivesSizes) {
  const ModelInfo& info = Derive(GetParam().set);
  const Sizes sizes = {info.numGammaCats, info.numBetaCats,    info.numOmegaCats,
                       info.numStates,    info.numModelStates, info.numCijkParts};
  EXPECT_EQ(sizes, GetParam().sizes);
  // The expected product comes from the sizes already compared, so cases don't have to state it.
  // The same goes for the eigen system space, which is 0 where there are no eigen systems.
  EXPECT_EQ(info.numTiCats, sizes.gamma * sizes.beta * sizes.omega);
  EXPECT_EQ(info.cijkSpaceSize, sizes.eigenSystems * CijkSize(sizes.modelStates));
}
INSTANTIATE_TEST_SUITE_P(
    Models, SetModelInfoTest,
    testing::Values(
        ModelCase{"Nucleotides", [](auto& /*m*/) {}, {}},
        ModelCase{"GammaRates", [](auto& m) { m.ratesModel = "Gamma"; }, {.gamma = 4}},
        ModelCase{"CovarionWithGammaRates",
                  [](auto& m) {
                    // Four gamma categories give four eigen systems here, whereas GammaRates
                    // without covarion needs one. The states double from 4 to 8.
                    m.ratesModel = "Gamma";
                    m.covarionModel = "Yes";
                  },
                  {.gamma = 4, .modelStates = 8, .eigenSystems = 4}},
        ModelCase{
            "Doublets", [](auto& m) { m.nucModel = "Doublet"; }, {.states = 16, .modelStates = 16}},
        ModelCase{"CodonClassesReplaceGammaCategories",
                  [](auto& m) {
                    // Gamma rates are asked for as well, but the three omega classes win and gamma
                    // stays at 1. The genetic code leaves 60 codons, one fewer than in the next
                    // case.
                    m.nucModel = "Codon";
                    m.omegaVar = "Ny98";
                    m.geneticCode = "Vertmt";
                    m.ratesModel = "Gamma";
                  },
                  {.omega = 3, .states = 60, .modelStates = 60, .eigenSystems = 3}},
        ModelCase{"BetaAndGammaClasses",
                  [](auto& m) {
                    // The beta and gamma classes together make eight, with an eigen system for
                    // each.
                    m.nucModel = "Codon";
                    m.omegaVar = "M10";
                  },
                  {.omega = 8, .states = 61, .modelStates = 61, .eigenSystems = 8}},
        ModelCase{"TranslatedCovarion",
                  [](auto& m) {
                    // The data stay nucleotides; the protein setting alone makes the model see 20
                    // states, doubled to 40 by covarion.
                    m.nucModel = "Protein";
                    m.covarionModel = "Yes";
                  },
                  {.states = 20, .modelStates = 40}},
        ModelCase{"RestrictionSites",
                  [](auto& m) { m.dataType = RESTRICTION; },
                  {.states = 2, .modelStates = 2}},
        ModelCase{"Parsimony", [](auto& m) { m.parsModel = "Yes"; }, {.eigenSystems = 0}},
        ModelCase{"StandardWithEqualFrequencies",
                  [](auto& m) { m.dataType = STANDARD; },
                  {.states = 0, .modelStates = 10, .eigenSystems = 0}},
        ModelCase{"StandardWithFreeFrequencies",
                  [](auto& m) {
                    // Frequencies that aren't fixed as equal bring in five beta categories. The
                    // eigen systems of standard data aren't counted here, so that size is 0.
                    m.dataType = STANDARD;
                    m.symPiPr = "Uniform";
                  },
                  {.beta = 5, .states = 0, .modelStates = 10, .eigenSystems = 0}}),
    [](const auto& test) { return test.param.name; });

TEST_F(SetModelInfoTest, ReportsWhatTheModelHas) {
  const auto askForAll = [](ModelParams& m) {
    // Everything is requested from a 4by4 covarion model with gamma rates, which can supply the
    // site rates but has one omega class and no ancestral states.
    m.reportAncStates = m.reportSiteRates = m.reportPosSel = m.reportSiteOmegas = "Yes";
    m.covarionModel = "Yes";
    m.ratesModel = "Gamma";
  };
  testing::internal::CaptureStdout();
  const ModelInfo& info = Derive(askForAll);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("   Print out of ancestral states is not applicable for devision 0.\n"));
  EXPECT_FALSE(info.printAncStates || info.printPosSel || info.printSiteOmegas);
  EXPECT_TRUE(info.printSiteRates && analysis.inferSiteRates);

  // Gamma rates and the other requests remain from the first call, so dropping covarion is enough
  // to get ancestral states.
  Derive([](ModelParams& m) {
    m.covarionModel = "No";
    m.reportSiteRates = "No";
  });
  EXPECT_TRUE(info.printAncStates && analysis.inferAncStates);
  // The first call had set this flag; it must be cleared anew when no division reports site rates.
  EXPECT_FALSE(analysis.inferSiteRates);
}

TEST(GetPossibleStatesTest, CodesAreSetsOfStates) {
  std::array<int, 4> nucs{};
  // 5 is binary 101: states 0 and 2.
  GetPossibleNucs(5, nucs);
  EXPECT_THAT(nucs, ElementsAre(1, 0, 1, 0));
  // An empty set would allow nothing, so 0 is read as no information.
  GetPossibleNucs(0, nucs);
  EXPECT_THAT(nucs, ElementsAre(1, 1, 1, 1));
  std::array<int, 20> aas{};
  GetPossibleAAs(1 << 19 | 1 << 2, aas);
  EXPECT_EQ(std::ranges::count(aas, 1), 2);
  EXPECT_EQ(aas[2] + aas[19], 2);
  // MISSING lies outside the sets of 20 states and therefore allows all of them.
  GetPossibleAAs(MISSING, aas);
  EXPECT_EQ(std::ranges::count(aas, 1), 20);
}

}  // namespace
}  // namespace kestrel
