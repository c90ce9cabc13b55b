/*
 * Makes parameters from chosen settings and checks the ids, print flags, columns and names that
 * come out. One test body serves two tables of cases, for substitution and for trees, while the
 * tests after them cover several divisions, translated nucleotides and excluded characters.
 * MakeParams hands the record of each division to the given function and then builds the
 * parameters, so links and the number of divisions have to be set before it.
 */
#include "kestrel/model/parameter_table.hpp"

#include <string>

#include <gmock/gmock.h>

#include "kestrel/model/testing/parameters_test.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

struct ParamCase {
  std::string name;
  int paramType;
  std::function<void(ModelParams&)> set;
  // A plain number, so renumbering the ids makes these cases fail.
  int id;
  bool isPrinted;
  std::string columns;  // in the sample file, joined by blanks
};

// Takes the interface and not TestWithParam, which would bring in testing::Test a second time
// beside the one from ParametersTest.
class ParamTableTest : public ParametersTest, public testing::WithParamInterface<ParamCase> {};

std::string Joined(const std::vector<std::string>& columns) {
  std::string text;
  // The blank goes before a column, and only once there is text, so none is left at either end.
  for (const std::string& column : columns) text += (text.empty() ? "" : " ") + column;
  return text;
}

TEST_P(ParamTableTest, IdsTellThePrior) {
  // No case asks for more divisions, and with a single one the suffix is empty. That is why the
  // expected columns carry no braces.
  MakeParams(GetParam().set);
  const Param& param = Find(GetParam().paramType);
  EXPECT_EQ(param.paramId, GetParam().id);
  EXPECT_EQ(param.printParam, GetParam().isPrinted);
  EXPECT_EQ(Joined(param.paramHeader), GetParam().columns);
}

void SetCodon(ModelParams& m, const char* omegaVar) {
  m.nucModel = "Codon";
  m.omegaVar = omegaVar;
}
void SetProtein(ModelParams& m, const char* aaModelPr, const char* aaModel = "Poisson") {
  m.dataType = PROTEIN;
  m.aaModelPr = aaModelPr;
  m.aaModel = aaModel;
}

INSTANTIATE_TEST_SUITE_P(
    Substitution, ParamTableTest,
    testing::Values(
        ParamCase{"Tratio", PARAM_TRATIO, [](auto& m) { m.nst = "2"; }, 1, YES, "kappa"},
        ParamCase{"MixedRates", PARAM_REVMAT, [](auto& m) { m.nst = "Mixed"; }, 140, YES,
                  "r(A<->C) r(A<->G) r(A<->T) r(C<->G) r(C<->T) r(G<->T) gtrsubmodel k_revmat"},
        ParamCase{"EmpiricalFreqs", PARAM_STATEFREQ,
                  [](auto& m) {
                    m.stateFreqPr = "Fixed";
                    // Fixed frequencies still have their four columns; only the print flag tells
                    // that they stay out of the sample file.
                    m.stateFreqsFixType = "Empirical";
                  },
                  16, NO, "pi(A) pi(C) pi(G) pi(T)"},
        ParamCase{"FreqsOfMixedAaModels", PARAM_STATEFREQ, [](auto& m) { SetProtein(m, "Mixed"); },
                  18, NO,
                  "pi(Ala) pi(Arg) pi(Asn) pi(Asp) pi(Cys) pi(Gln) pi(Glu) pi(Gly) pi(His) "
                  "pi(Ile) pi(Leu) pi(Lys) pi(Met) pi(Phe) pi(Pro) pi(Ser) pi(Thr) pi(Trp) "
                  "pi(Tyr) pi(Val)"},
        ParamCase{"Ny98FreeOmegaOfSelection", PARAM_OMEGA,
                  [](auto& m) {
                    SetCodon(m, "Ny98");
                    // Two of the three priors are fixed and the third omega stays free. One free
                    // part is enough to have the whole parameter printed.
                    m.ny98omega1Pr = m.codonCatFreqPr = "Fixed";
                  },
                  86, YES, "omega(-) omega(N) omega(+) pi(-) pi(N) pi(+)"},
        ParamCase{"M3AllFixed", PARAM_OMEGA,
                  [](auto& m) {
                    SetCodon(m, "M3");
                    // Here nothing is left free, so the flag is NO, in contrast to the case above.
                    m.m3omegaPr = m.codonCatFreqPr = "Fixed";
                  },
                  92, NO, "omega(1) omega(2) omega(3) pi(1) pi(2) pi(3)"},
        ParamCase{"M10FixedBeta", PARAM_OMEGA,
                  [](auto& m) {
                    SetCodon(m, "M10");
                    m.m10betaPr = "Fixed";
                    // One beta and one gamma category make 1 + 1 = 2 classes, hence two omega and
                    // two pi columns around the four columns of the distributions.
                    m.numM10BetaCats = m.numM10GammaCats = 1;
                  },
                  105, YES,
                  "omega(1) omega(2) beta(alpha) beta(beta) gamma(alpha) gamma(beta) pi(1) "
                  "pi(2)"}),
    [](const auto& test) { return test.param.name; });

void SetClock(ModelParams& m, const char* prior = "Uniform") {
  m.brlensPr = "Clock";
  m.clockPrior = prior;
}

// Ids of topologies combine the prior on the topology with the kind of clock: uniform is 34
// without a clock and 43 with a calibrated one. Trees have no columns, so only the clock rate
// lists one.
INSTANTIATE_TEST_SUITE_P(
    Trees, ParamTableTest,
    testing::Values(ParamCase{"Topology", PARAM_TOPOLOGY, [](auto& /*m*/) {}, 34, NO, ""},
                    ParamCase{"TopologyAlone", PARAM_TOPOLOGY,
                              [](auto& m) { m.treeFormat = "Topology"; }, 34, YES, ""},
                    ParamCase{"ConstrainedTopology", PARAM_TOPOLOGY,
                              [](auto& m) { m.topologyPr = "Constraints"; }, 36, NO, ""},
                    ParamCase{"FixedClockTopology", PARAM_TOPOLOGY,
                              [](auto& m) {
                                SetClock(m);
                                m.topologyPr = "Fixed";
                              },
                              42, NO, ""},
                    ParamCase{"CalibratedTopology", PARAM_TOPOLOGY,
                              [](auto& m) {
                                SetClock(m);
                                m.nodeAgePr = "Calibrated";
                              },
                              43, NO, ""},
                    ParamCase{"RelaxedCalibratedTopology", PARAM_TOPOLOGY,
                              [](auto& m) {
                                SetClock(m);
                                m.nodeAgePr = "Calibrated";
                                // Relaxing the clock changes the id as well, so this case needs
                                // all of its settings together to reach 122.
                                m.clockVarPr = "Igr";
                                m.topologyPr = "Constraints";
                              },
                              122, NO, ""},
                    ParamCase{"ParsimonyTopology", PARAM_TOPOLOGY,
                              [](auto& m) { m.parsModel = "Yes"; }, 46, YES, ""},
                    ParamCase{"SpeciesTreeBrlens", PARAM_BRLENS,
                              [](auto& m) { SetClock(m, "Speciestreecoalescence"); }, 56, YES, ""},
                    ParamCase{"ClockRate", PARAM_CLOCKRATE,
                              [](auto& m) {
                                // The rate applies only to divisions with a clock, so without this
                                // line there would be no such parameter to find.
                                SetClock(m);
                                m.clockRatePr = "Gamma";
                              },
                              136, YES, "Clockrate"}),
    [](const auto& test) { return test.param.name; });

TEST_F(ParametersTest, NamesTellTheDivisions) {
  SetDivisions(3);
  // The first and third division share their frequencies and the second has its own.
  links.linkTable[PARAM_STATEFREQ] = {0, 1, 0};
  MakeParams([](ModelParams& m) { m.ratePr = "Variable"; });
  EXPECT_EQ(Find(PARAM_STATEFREQ).name, "Pi{1,3}");
  // Find counts divisions from 0 but names count from 1, so division 2 leads to the parameter
  // called {1,3}.
  EXPECT_EQ(Find(PARAM_STATEFREQ, 2).relParts, (std::vector{0, 2}));
  EXPECT_EQ(Find(PARAM_STATEFREQ, 1).paramHeader[0], "pi(A){2}");
  EXPECT_EQ(Find(PARAM_TOPOLOGY).name, "Tau{all}");
  // All three divisions share this parameter, but its columns already end in a brace, so Define
  // doesn't add {all} to them.
  EXPECT_THAT(Find(PARAM_RATEMULT).paramHeader, ElementsAre("m{1}", "m{2}", "m{3}"));
}

TEST_F(ParametersTest, AClockWithoutBranchLengthsLeavesTheTopologyUnrooted) {
  SetDivisions(2);
  MakeParams([](ModelParams& m) {
    // Only the first division gets the clock, and parsimony leaves it without branch lengths. The
    // other one has no clock, so nothing roots the shared topology.
    if (&m != &modelParams[0]) return;
    m.parsModel = "Yes";
    SetClock(m);
  });
  EXPECT_EQ(Find(PARAM_TOPOLOGY).paramId, kTopologyUniform);
}

// Its branch lengths would undo every change.
TEST_F(ParametersTest, RateOfASingleDivisionIsFixed) {
  MakeParams([](ModelParams& m) { m.ratePr = "Variable"; });
  EXPECT_EQ(Find(PARAM_RATEMULT).paramId, kRateMultFixed);
  EXPECT_EQ(Find(PARAM_RATEMULT).nValues, 1);
}

// Amino acids have priors of their own for the rates, also when nucleotides are translated.
TEST_F(ParametersTest, TranslatedDivisionsHaveAminoAcidRates) {
  MakeParams([](ModelParams& m) {
    m.nucModel = "Protein";
    // Would select the mixed prior for nucleotide rates if the translated division were still
    // treated as nucleotides.
    m.nst = "Mixed";
    m.aaModel = "Gtr";
    m.aaRevMatPr = "Fixed";
  });
  const Param& rates = Find(PARAM_REVMAT);
  // Twenty amino acids make 20 * 19 / 2 = 190 pairs.
  EXPECT_EQ(rates.nValues, 190);
  EXPECT_EQ(rates.paramId, kRevmatFixed);
  EXPECT_EQ(rates.paramHeader[0], "r(A<->R)");
}

TEST_F(ParametersTest, OnlyCharactersInTheDataCountForStandardFrequencies) {
  characters.charInfo = {{.numStates = 2}, {.numStates = 5}};
  compressedData.origChar = {-1, 0};  // a dummy; the character with five states is excluded
  const auto makeParams = [] {
    MakeParams([](ModelParams& m) {
      m.dataType = STANDARD;
      m.symPiPr = "Uniform";
    });
  };
  makeParams();
  // Lets the division cover both entries of origChar. SetModelParams then runs by itself, so that
  // the definitions are redone with this range.
  modelSettings[0].endCompCol = 2;
  SetModelParams();
  EXPECT_EQ(Find(PARAM_STATEFREQ).paramId, kSymDirUniform);
  // Only the character with two states is in the data. With {0, 1} below both count, so the
  // largest number is 5 and the differing sizes call for the Multi id.
  EXPECT_EQ(modelSettings[0].numModelStates, 2);
  compressedData.origChar = {0, 1};
  SetModelParams();
  EXPECT_EQ(Find(PARAM_STATEFREQ).paramId, kSymDirUniformMulti);
  EXPECT_EQ(modelSettings[0].numModelStates, 5);
}

}  // namespace
}  // namespace kestrel
