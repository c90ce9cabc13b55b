/*
 * Takes the sampled columns from a model to finished text. A case sets up a model by commands,
 * writes known numbers straight into the parameters of chain 0, lets InitPrintParams make the
 * columns, and compares header and row with exact strings. The order matters: the commands make
 * the parameters and trees, so lengths and values can only be written after them. Two single tests
 * add standard characters with sampled frequencies and a value that is not a number.
 */
#include "kestrel/samples/sample_columns.hpp"

#include <limits>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// The commands run after the data block of SetUp, and setValues after the branch lengths are set,
// so it may overwrite what those steps left. The name becomes part of the test's name: it must be
// unique and made of letters and digits.
struct ColumnsCase {
  std::string name;
  std::string commands;
  std::function<void()> setValues;  // of chain 0
  std::string header;               // after generation and likelihood
  std::string row;
};

// Takes the parameter that division 0 uses, which may serve other divisions too. The result is a
// view of the stored values: what is written through it is what SampleRow reads later.
std::span<KesFlt> ValuesOf(int paramType) {
  return GetParamVals(*ParamOfType(modelSettings[0], paramType), 0, 0);
}
// Sub values go with the values, such as the class shares that belong to omega. Their layout
// depends on the model, as the two omega cases show.
std::span<KesFlt> SubValuesOf(int paramType) {
  return GetParamSubVals(*ParamOfType(modelSettings[0], paramType), 0, 0);
}
// Copies without a check of the length, so there must not be more numbers than values. Values
// behind the last number keep what they had.
void Write(std::span<KesFlt> values, std::initializer_list<KesFlt> numbers) {
  std::ranges::copy(numbers, values.begin());
}

class SampleColumnsTest : public KestrelTest, public testing::WithParamInterface<ColumnsCase> {
 protected:
  void SetUp() override {
    // Four taxa make five branches in an unrooted tree and six in a rooted one. At 0.25 each, this
    // is where the TL of 1.25 and 1.50 come from. Six characters are enough for two divisions of
    // three, or for two codons.
    ASSERT_EQ(Execute(DataBlock({"ape ACGACA", "bat ACTAGA", "cat AAGACA", "dog ACGTCA"})),
              NO_ERROR);
    // Plain notation with two decimals. The chosen numbers need no more digits, so rounding plays
    // no part in the expected rows.
    settings.scientific = NO;
    settings.precision = 2;
  }
};

TEST_P(SampleColumnsTest, HeaderAndRowFit) {
  // Fixed values have no columns, so no base frequencies turn up in the expected headers.
  ASSERT_EQ(Execute("prset statefreqpr=fixed(equal);\n" + GetParam().commands), NO_ERROR)
      << printed;
  for (int i = 0; i < numTrees(); ++i) InitBrlens(GetTreeFromIndex(i, 0, 0), 0.25);
  GetParam().setValues();
  const std::vector<SampleColumns> columns = InitPrintParams();
  EXPECT_EQ(SampleHeader(columns), "Gen\tLnL\t" + GetParam().header + "\n");
  std::string row;
  EXPECT_EQ(SampleRow(columns, 500, {0, 0}, -12.5, row), NO_ERROR);
  EXPECT_EQ(row, "500\t-12.50\t" + GetParam().row + "\n");
}

// Braces tell which divisions a column belongs to: unlinked branch lengths give TL{1} and TL{2},
// shared ones TL{all}, and a single division has no braces. A kappa of 3 shown as shares becomes 3
// / (3 + 1) = 0.75 for ti and 1 / (3 + 1) = 0.25 for tv.
INSTANTIATE_TEST_SUITE_P(
    Models, SampleColumnsTest,
    testing::Values(
        ColumnsCase{"NothingButATree", "", [] {}, "TL", "1.25"},
        ColumnsCase{"Clock", "prset brlenspr=clock:uniform;",
                    [] { GetTreeFromIndex(0, 0, 0).root->left->nodeDepth = 0.75; }, "TH\tTL",
                    "0.75\t1.50"},
        ColumnsCase{"SpeciesTree",
                    "speciespartition species = A: ape bat, B: cat dog; "
                    "set speciespartition=species; "
                    "partition genes = 2: 1-3, 4-6; set partition=genes; "
                    "unlink topology=(all) brlens=(all); "
                    "prset statefreqpr=fixed(equal) "
                    "topologypr=speciestree brlenspr=clock:speciestreecoalescence;",
                    [] {
                      // TH comes from the depth of the node below the root and not from the branch
                      // lengths: TL stays at 6 * 0.25 = 1.50 for both gene trees, whatever depth
                      // is written here.
                      GetTreeFromIndex(0, 0, 0).root->left->nodeDepth = 0.75;
                      GetTreeFromIndex(1, 0, 0).root->left->nodeDepth = 0.5;
                      ValuesOf(PARAM_POPSIZE)[0] = 3.0;
                      Write(ValuesOf(PARAM_GENETREERATE), {0.5, 1.5});
                    },
                    "TH{1}\tTL{1}\tTH{2}\tTL{2}\tPopsize{all}\tg_m{1}\tg_m{2}",
                    "0.75\t1.50\t0.50\t1.50\t3.00\t0.50\t1.50"},
        ColumnsCase{"Kappa", "lset nst=2;", [] { ValuesOf(PARAM_TRATIO)[0] = 3.0; }, "TL\tkappa",
                    "1.25\t3.00"},
        ColumnsCase{"KappaAsShares", "lset nst=2; report tratio=dirichlet;",
                    [] { ValuesOf(PARAM_TRATIO)[0] = 3.0; }, "TL\tti\ttv", "1.25\t0.75\t0.25"},
        ColumnsCase{"RatesAsRatios", "lset nst=6; report revmat=ratio;",
                    [] {
                      // Ratios are relative to the last rate, G<->T: 0.1 / 0.2 = 0.50, 0.3 / 0.2 =
                      // 1.50, and 1.00 for the last rate itself.
                      Write(ValuesOf(PARAM_REVMAT), {0.1, 0.3, 0.1, 0.1, 0.2, 0.2});
                    },
                    "TL\tr(A<->C)\tr(A<->G)\tr(A<->T)\tr(C<->G)\tr(C<->T)\tr(G<->T)",
                    "1.25\t0.50\t1.50\t0.50\t0.50\t1.00\t1.00"},
        ColumnsCase{"GroupedRates", "lset nst=mixed;",
                    [] {
                      Write(ValuesOf(PARAM_REVMAT), {0.1, 0.3, 0.1, 0.1, 0.3, 0.1});
                      const Param& revMat = *modelSettings[0].revMat;
                      // Six different group numbers put each rate into a group of its own, hence a
                      // k_revmat of 6 with gtrsubmodel 202. Equal rates don't make a group: the
                      // numbers alone decide.
                      std::ranges::copy(std::array{0, 1, 2, 3, 4, 5},
                                        GetParamIntVals(revMat, 0, 0).begin());
                    },
                    "TL\tr(A<->C)\tr(A<->G)\tr(A<->T)\tr(C<->G)\tr(C<->T)\tr(G<->T)\t"
                    "gtrsubmodel\tk_revmat",
                    "1.25\t0.10\t0.30\t0.10\t0.10\t0.30\t0.10\t202\t6"},
        ColumnsCase{"OmegaClasses",
                    "lset nucmodel=codon omegavar=ny98; prset statefreqpr=fixed(equal);",
                    [] {
                      Write(ValuesOf(PARAM_OMEGA), {0.5, 1.0, 4.0});
                      // The first three are the class shares, printed as pi. The three ones behind
                      // them have no column.
                      Write(SubValuesOf(PARAM_OMEGA), {0.5, 0.25, 0.25, 1.0, 1.0, 1.0});
                    },
                    "TL\tomega(-)\tomega(N)\tomega(+)\tpi(-)\tpi(N)\tpi(+)",
                    "1.25\t0.50\t1.00\t4.00\t0.50\t0.25\t0.25"},
        ColumnsCase{"OmegaDistributions",
                    "lset nucmodel=codon omegavar=m10; prset statefreqpr=fixed(equal);",
                    [] {
                      const std::span<KesFlt> omegas = ValuesOf(PARAM_OMEGA);
                      std::ranges::fill(omegas, 2.0);
                      // The sub values start with one number for each of the 8 omegas, which the
                      // row leaves out. Then come the two pi, two numbers without a column, and
                      // the parameters of beta and gamma. The row has another order: pi stands
                      // last.
                      Write(SubValuesOf(PARAM_OMEGA).subspan(omegas.size()),
                            {0.75, 0.25, 1.0, 1.0, 5.0, 6.0, 7.0, 8.0});
                    },
                    "TL\tomega(1)\tomega(2)\tomega(3)\tomega(4)\tomega(5)\tomega(6)\tomega(7)\t"
                    "omega(8)\tbeta(alpha)\tbeta(beta)\tgamma(alpha)\tgamma(beta)\tpi(1)\tpi(2)",
                    "1.25\t2.00\t2.00\t2.00\t2.00\t2.00\t2.00\t2.00\t2.00\t5.00\t6.00\t7.00\t8.00\t"
                    "0.75\t0.25"},
        ColumnsCase{"DivisionRatesAsShares",
                    "partition halves = 2: 1-3, 4-6; set partition=halves; prset "
                    "statefreqpr=fixed(equal); prset ratepr=variable; report ratemult=dirichlet;",
                    [] {
                      // Shares add up to one: 0.5 / (0.5 + 1.5) = 0.25 and 1.5 / (0.5 + 1.5) =
                      // 0.75.
                      Write(ValuesOf(PARAM_RATEMULT), {0.5, 1.5});
                    },
                    "TL{all}\tm{1}\tm{2}", "1.25\t0.25\t0.75"},
        ColumnsCase{"DivisionRatesAsRatios",
                    "partition halves = 2: 1-3, 4-6; set partition=halves; prset "
                    "statefreqpr=fixed(equal); prset ratepr=variable; unlink brlens=(all); link "
                    "brlens=(all); report ratemult=ratio;",
                    [] {
                      // Ratios are relative to the first division: 0.5 / 0.5 = 1.00 and 1.5 / 0.5
                      // = 3.00.
                      Write(ValuesOf(PARAM_RATEMULT), {0.5, 1.5});
                    },
                    "TL{all}\tm{1}\tm{2}", "1.25\t1.00\t3.00"},
        ColumnsCase{"TwoLengthsOfTheTree",
                    "partition halves = 2: 1-3, 4-6; set partition=halves; prset "
                    "statefreqpr=fixed(equal); unlink brlens=(all);",
                    [] {}, "TL{1}\tTL{2}", "1.25\t1.25"}),
    [](const auto& test) { return test.param.name; });

TEST_F(SampleColumnsTest, StandardCharactersShowTheirFrequencies) {
  ASSERT_EQ(Execute(DataBlock({"ape 00", "bat 01", "cat 12"}, "datatype=standard") +
                    "begin kestrel; lset coding=all; prset symdirihyperpr=fixed(2); showparams; "
                    "end;"),
            NO_ERROR)
      << printed;
  const Param& param = *modelSettings[0].stateFreq;
  // The second character alone has three states, and its frequencies stand last. The qualified
  // name picks the helper for numbers, whatever the fixture has under the same name.
  kestrel::Write(GetParamStdStateFreqs(param, 0, 0).last(3), {0.5, 0.25, 0.25});
  // Three taxa make a tree of three branches, so TL is 3 * 0.25 = 0.75.
  InitBrlens(GetTreeFromIndex(0, 0, 0), 0.25);
  const std::vector<SampleColumns> columns = InitPrintParams();
  EXPECT_EQ(SampleHeader(columns), "Gen\tLnL\tTL\talpha_symdir\tpi_2(0)\tpi_2(1)\tpi_2(2)\n");
  std::string row;
  EXPECT_EQ(SampleRow(columns, 500, {0, 0}, -12.5, row), NO_ERROR);
  EXPECT_EQ(row, "500\t-12.50\t0.75\t2.00\t0.50\t0.25\t0.25\n");
}

TEST_F(SampleColumnsTest, NeverWritesAValueThatIsNoNumber) {
  ASSERT_EQ(Execute("lset rates=gamma;"), NO_ERROR);
  ValuesOf(PARAM_SHAPE)[0] = std::numeric_limits<KesFlt>::quiet_NaN();
  std::string text = "before\n";
  testing::internal::CaptureStdout();
  EXPECT_EQ(SampleRow(InitPrintParams(), 500, {0, 0}, -12.5, text), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("The value of alpha is not a finite number\n"));
  // Generation and likelihood come before alpha in a row, yet no part of the row may be left in
  // the text after ERROR.
  EXPECT_EQ(text, "before\n");
}

}  // namespace
}  // namespace kestrel
