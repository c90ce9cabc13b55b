/*
 * Runs startvals commands on small alignments and reads the resulting numbers back from the
 * parameters of single chains. A test first enters a data block and, where needed, model settings,
 * because the parameters that a command can name come from them. Main values and sub-values are
 * read apart, since a command may set one kind and leave or recompute the other. Refuse covers
 * commands that must fail, and checks both the status and the printed message.
 */
#include <gmock/gmock.h>

#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::Pointwise;

// Two runs of two chains.
class StartvalsTest : public KestrelTest {
 protected:
  // The four chains are numbered through: run 1 has chains 0 and 1, run 2 has 2 and 3. So "(2,2)"
  // in a command is index 3 in Values and SubValues.
  void SetUp() override { chainParams.numRuns = chainParams.numChains = 2; }

  void ReadDna(const std::string& settings = "") {
    Run(DataBlock({"a ACGTAC", "b ACGTCC", "c ACGTGC", "d ACGTTC", "e ACGTAC"}) + settings);
  }
  // Looks for the message as a whole line, with its indent and line end, but accepts other output
  // around it.
  void Refuse(const std::string& setting, const std::string& message) {
    EXPECT_EQ(Execute("startvals " + setting + ";"), ERROR) << setting;
    EXPECT_THAT(printed, HasSubstr("   " + message + "\n")) << setting;
  }
  static const Param& Find(int type) { return *ParamOfType(modelSettings[0], type); }
  // Returns a copy, so that values taken before a command can be compared with those after it.
  static std::vector<KesFlt> Values(int type, int chain = 0) {
    const std::span<const KesFlt> values = GetParamVals(Find(type), chain, 0);
    return {values.begin(), values.end()};
  }
  static std::vector<KesFlt> SubValues(int type, int chain = 0) {
    const std::span<const KesFlt> values = GetParamSubVals(Find(type), chain, 0);
    return {values.begin(), values.end()};
  }
};

TEST_F(StartvalsTest, SetsTheChainsThatAreNamed) {
  ReadDna();
  // An index left out stands for the whole range: "(1,)" means both chains of run 1, which are 0
  // and 1. Chain 2 is named by neither part and keeps its equal frequencies. The case of the name
  // does not matter.
  Run("startvals pi(1,)=(0.1,0.1,0.4,0.4) Pi(2,2)=(0.3,0.3,0.2,0.2);");
  EXPECT_EQ(printed, "   Successfully set starting values\n");
  EXPECT_THAT(SubValues(PARAM_STATEFREQ, 0), ElementsAre(0.1, 0.1, 0.4, 0.4));
  EXPECT_THAT(SubValues(PARAM_STATEFREQ, 1), ElementsAre(0.1, 0.1, 0.4, 0.4));
  EXPECT_THAT(SubValues(PARAM_STATEFREQ, 2), ElementsAre(0.25, 0.25, 0.25, 0.25));
  EXPECT_THAT(SubValues(PARAM_STATEFREQ, 3), ElementsAre(0.3, 0.3, 0.2, 0.2));
  EXPECT_THAT(Values(PARAM_STATEFREQ, 0), ElementsAre(1.0, 1.0, 1.0, 1.0));  // of the prior
}

TEST_F(StartvalsTest, TakesEveryKindOfName) {
  Run(DataBlock({"a ACGTAC", "b ACGTCC", "c ACGTGC", "d ACGTTC"},
                "datatype=mixed(dna:1-3,dna:4-6)"));
  // Unlinking gives each of the two partitions its own shape, and "{2}" picks the second one.
  // "{all}" names the parameter that both partitions share.
  Run("unlink shape=(all); lset rates=gamma; prset brlenspr=clock:birthdeath;\n"
      "startvals Alpha{2}=(3) mu/lambda{all}(1,1)=(0.25) lambda-mu(1,2)=(2);");
  // The first partition's shape was not named and stays at 100.
  EXPECT_EQ(GetParamVals(*modelSettings[0].shape, 0, 0)[0], 100.0);
  EXPECT_EQ(GetParamVals(*modelSettings[1].shape, 0, 0)[0], 3.0);
  EXPECT_THAT(Values(PARAM_EXTRATE), ElementsAre(0.25));
  EXPECT_THAT(Values(PARAM_SPECRATE, 1), ElementsAre(2.0));
  // Without a partition in braces, both shapes fit the name, so the command is refused instead of
  // picking one.
  Refuse("alpha=(1)", "Several parameters matched the abbreviated name 'alpha'");
}

TEST_F(StartvalsTest, SkipsTheValuesOfUnknownParameters) {
  ReadDna("lset rates=gamma;");
  // The values after an unknown name may be a list or a tree name. They must be passed over
  // without a check, even the -1, so that alpha at the end is still read and set.
  Run("startvals bogus(1,1)=(-1,2) gone{1,2}=tree alpha=(2);");
  EXPECT_THAT(printed, HasSubstr("   Could not find parameter 'bogus': ignoring values\n"
                                 "   Could not find parameter 'gone{1,2}': ignoring values\n"));
  EXPECT_THAT(Values(PARAM_SHAPE), ElementsAre(2.0));
}

TEST_F(StartvalsTest, RefusesValuesThatDoNotFit) {
  ReadDna("lset rates=gamma; prset shapepr=uniform(0.5,10);");
  const std::vector<KesFlt> before = Values(PARAM_SHAPE);
  // The limits are those of the uniform prior set above, so 0.4 falls just below 0.5.
  Refuse("alpha=(0.4)", "The value is out of range (min = 0.500000; max = 10.000000)");
  Refuse("alpha=(1,2)", "Only 1 values were expected for parameter 'Alpha'");
  Refuse("pi=(0.5,0.5)", "Expected 4 values but only found 2 values for parameter 'Pi'");
  Refuse("pi=(0,0,0,0)", "The values of parameter 'Pi' must not all be 0");
  // The run is left out but the chain is 3, while each run has two.
  Refuse("pi(,3)=(0.5,0.5)", "Chain index is out of range (min=1; max=2)");
  Refuse("tau=nowhere", "Error in finding user tree");
  // A refused command must leave the shape as it was, even "(1,2)", whose first number alone would
  // have been accepted.
  EXPECT_EQ(Values(PARAM_SHAPE), before);
}

// Expected numbers are compared from the front of the list, and an empty list checks nothing. The
// settings are appended to the data block, so the parameter exists before its name is looked up.
struct NumbersCase {
  std::string name, settings, numbers;
  int type;
  std::vector<KesFlt> values, subValues;  // the first ones
};
class StartNumbersTest : public StartvalsTest, public testing::WithParamInterface<NumbersCase> {};

TEST_P(StartNumbersTest, KeepSumsAndGroups) {
  const NumbersCase& param = GetParam();
  ReadDna(param.settings);
  Run("startvals " + Find(param.type).name + "=(" + param.numbers + ");");
  // Cuts the actual list to the length of the expected one, so a case must not expect more numbers
  // than the parameter has.
  const auto matches = [](const std::vector<KesFlt>& all, const std::vector<KesFlt>& expected) {
    EXPECT_THAT(std::vector(all.begin(), all.begin() + static_cast<int>(expected.size())),
                Pointwise(DoubleNear(1e-9), expected));
  };
  // Chain 3 is the last chain of the last run. It shows that a command without indices reaches
  // beyond the first chain.
  matches(Values(param.type, 3), param.values);
  matches(SubValues(param.type, 3), param.subValues);
}
INSTANTIATE_TEST_SUITE_P(
    Parameters, StartNumbersTest,
    testing::Values(
        NumbersCase{
            "Frequencies", "", "0.05,0.05,0.05,0.35", PARAM_STATEFREQ, {}, {0.1, 0.1, 0.1, 0.7}},
        NumbersCase{"RateMatrix",
                    "lset nst=6;",
                    "0.1,0.1,0.1,0.1,0.1,0.5",
                    PARAM_REVMAT,
                    {0.1, 0.1, 0.1, 0.1, 0.1, 0.5},
                    {}},
        NumbersCase{"SingleMultiplier", "", "3", PARAM_RATEMULT, {1.0}, {}},
        NumbersCase{
            "NegativeCorrelation", "lset rates=adgamma;", "-0.5", PARAM_CORRELATION, {-0.5}, {}},
        NumbersCase{"ClassesOfSelection",
                    "lset nucmodel=codon omegavar=ny98;",
                    "0.2,1,3,0.5,0.5,0",
                    PARAM_OMEGA,
                    {0.2, 1.0, 3.0},
                    {0.5, 0.5, 0.0, 1.0, 1.0, 1.0}},
        NumbersCase{"ClassesWithoutFrequencies",
                    "lset nucmodel=codon omegavar=m3; prset codoncatfreqs=fixed(0.5,0.5,0);",
                    "0.2,2,2",
                    PARAM_OMEGA,
                    {0.2, 2.0, 2.0},
                    {0.5, 0.5, 0.0}}),
    [](const auto& test) { return test.param.name; });

TEST_F(StartvalsTest, MultipliersKeepTheMeanRateOfAllSites) {
  Run(DataBlock({"a ACGTAC", "b ACGTCC", "c ACGTGC", "d ACGTTC"},
                "datatype=mixed(dna:1-2,dna:3-6)"));
  // The multipliers are weighted by 2 and 4 sites: (2*2 + 4*1) / 6 = 4/3. Dividing by that mean
  // gives 1.5 and 0.75, whose mean over the six sites is 1.
  Run("prset ratepr=variable; startvals ratemult=(2,1);");
  EXPECT_THAT(Values(PARAM_RATEMULT), ElementsAre(1.5, 0.75));
}

TEST_F(StartvalsTest, RatesOfAGroupAreEqual) {
  ReadDna("lset nst=mixed;");
  const auto groups = [](int chain) {
    const std::span<const int> values = GetParamIntVals(Find(PARAM_REVMAT), chain, 0);
    return std::vector<int>(values.begin(), values.end());
  };
  // Six numbers form groups by equal value, so 1,4,1,1,4,1 becomes 0,1,0,0,1,0. Twelve numbers
  // give the groups in their second half, which keeps groups 1 and 2 apart although both have the
  // rate 0.2.
  Run("startvals revmat(1,1)=(1,4,1,1,4,1) revmat(1,2)=(0.1,0.2,0.1,0.2,0.2,0.2,0,1,0,2,1,2);");
  EXPECT_THAT(groups(0), ElementsAre(0, 1, 0, 0, 1, 0));
  EXPECT_THAT(groups(1), ElementsAre(0, 1, 0, 2, 1, 2));
  // Groups are numbered in order of appearance. After a first 0 the next can be at most 1, so 2 is
  // out of range.
  Refuse("revmat=(1,1,1,1,1,1,0,2,0,0,0,0)",
         "The value is out of range (min = 0.000000; max = 1.000000)");
}

TEST_F(StartvalsTest, RenewWhatFollowsFromTheValues) {
  ReadDna("lset rates=gamma;");
  const std::vector<KesFlt> before = SubValues(PARAM_SHAPE);
  Run("startvals alpha=(0.5);");
  // The sub-values follow from the shape. A small shape spreads the rates widely, so the lowest
  // one drops to less than a tenth.
  EXPECT_LT(SubValues(PARAM_SHAPE)[0], 0.1 * before[0]);

  // The model number is the value given, but the frequencies belong to the chosen matrix and have
  // to be replaced with it. Index 1 is run 1, chain 2.
  Run("begin data;\ndimensions ntax=3 nchar=2;\nformat datatype=protein;\nmatrix\n"
      "a AR\nb AN\nc AD\n;\nend;\nprset aamodelpr=mixed; startvals aamodel(1,2)=(5);");
  EXPECT_THAT(SubValues(PARAM_STATEFREQ, 1), ElementsAreArray(GetAaRates(AAMODEL_WAG).pi));
}

// The omegas of M10 follow from the shapes of two distributions, which end the list.
TEST_F(StartvalsTest, SetsTheShapesOfOmegaDistributions) {
  ReadDna("lset nucmodel=codon omegavar=m10;");
  // The sixteen leading zeros hold the places of omegas and class frequencies, which are computed
  // anew from the eight numbers after them.
  Run("startvals omega=(0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0.3,0.9,1,2,1,1,4,5);");
  const std::vector<KesFlt> omegas = Values(PARAM_OMEGA);
  const std::vector<KesFlt> rest = SubValues(PARAM_OMEGA);
  EXPECT_THAT(std::vector(omegas.begin(), omegas.begin() + 4),  // of Beta(1,1)
              Pointwise(DoubleNear(1e-6), std::vector{0.125, 0.375, 0.625, 0.875}));
  // The other four omegas are 1 plus a Gamma(4,5) value, whose mean is 4/5. Their sum is therefore
  // 4 * 1.8 = 7.2.
  EXPECT_NEAR(omegas[4] + omegas[5] + omegas[6] + omegas[7], 4 * (1.0 + 4.0 / 5.0), 1e-6);
  // The weights 0.3 and 0.9 are scaled to 0.25 and 0.75. Each is shared by four classes, which
  // gives 0.0625 and 0.1875.
  EXPECT_THAT(rest, Pointwise(DoubleNear(1e-12),
                              std::vector{0.0625, 0.0625, 0.0625, 0.0625, 0.1875, 0.1875, 0.1875,
                                          0.1875, 0.25, 0.75, 1.0, 2.0, 1.0, 1.0, 4.0, 5.0}));
  Refuse("omega=(1,1,1,1,1,1,1,1)",
         "Expected 24 values but only found 8 values for parameter 'Omega'");
}

}  // namespace
}  // namespace kestrel
