#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "common/testing/program_test.hpp"

// The same alignment, tree and model have one likelihood, whichever program computes it.
namespace {

using common::Format;

struct ModelCase {
  std::string name;
  bool isProtein;
  std::string kestrel;              // commands that set the model
  std::vector<std::string> sorrel;  // options that do
};

const std::vector<std::vector<std::string>> kDna = {{"ape", "ACGTTGCAACGTCCGATAGGCATTACGANCGTTA"},
                                                    {"bat", "ACGTTGCAATGTCCGATAGACATTACGARCGTTA"},
                                                    {"cat", "ACATTGCGACGTCTGATCGGCATCACGACCG--A"},
                                                    {"dog", "ACATCGCGACGTTTGACCGGCGTCACGACCGTCA"},
                                                    {"emu", "GCATCGTGACCTTTGACCGACGTCTCGATCGTCG"}};
const std::vector<std::vector<std::string>> kProtein = {{"ape", "MKVLAAGIVGRNDCQEHPSTWYFLM"},
                                                        {"bat", "MKVLSAGIVGRNDCQEHPSTWYFIM"},
                                                        {"cat", "MRVLSAGLVGKNECXEHPTTWYFIM"},
                                                        {"dog", "MRILSSGLVAKDECQDHP-TWFFVL"},
                                                        {"emu", "LRIMTSGLAAKDQCQDRPATWFYVL"}};
const std::string kTree = "((ape:0.1,bat:0.07):0.05,(cat:0.2,dog:0.3):0.1,emu:0.4);";

double NumberBehind(const std::string& text, const std::string& label) {
  const std::size_t place = text.find(label);
  EXPECT_NE(place, std::string::npos) << text;
  return place == std::string::npos ? 0.0 : std::strtod(&text[place + label.size()], nullptr);
}

using Rows = std::vector<std::vector<std::string>>;

class AgreementTest : public common::ProgramTest {
 protected:
  // `model`: commands that set it.
  double LnLOfKestrel(const Rows& rows, bool isProtein, const std::string& model,
                      const std::string& tree = kTree) {
    std::string text = Format(
        "#NEXUS\nbegin data;\ndimensions ntax=5 nchar=%d;\nformat datatype=%s "
        "gap=- missing=?;\nmatrix\n",
        static_cast<int>(rows[0][1].size()), isProtein ? "protein" : "dna");
    for (const auto& row : rows) text += row[0] + " " + row[1] + "\n";
    text += ";\nend;\nbegin trees;\ntree t = " + tree + "\nend;\nbegin kestrel;\n" +
            "set autoclose=yes nowarnings=yes;\n" + model +
            "\nstartvals tau=t v=t;\nmcmc ngen=1 nruns=1 nchains=1 samplefreq=1;\nend;\n";
    Write("data.nex", text);
    const common::Outcome run = Run({"ks", "data.nex"});
    EXPECT_EQ(run.status, 0) << run.output;
    return NumberBehind(run.output, "Chain 1 -- ");
  }

  void WriteForOthers(const Rows& rows, const std::string& tree) {
    std::string text = Format("5 %d\n", static_cast<int>(rows[0][1].size()));
    for (const auto& row : rows) text += row[0] + "  " + row[1] + "\n";
    Write("data.phy", text);
    Write("data.tree", tree + "\n");
  }

  // `model`: options that set it.
  double LnLOfSorrel(const Rows& rows, const std::vector<std::string>& model) {
    WriteForOthers(rows, kTree);
    std::vector<std::string> command = {"sorrel", "-i", "data.phy", "-u", "data.tree", "-o",
                                        "n",      "-b", "0",        "-a", "0.5"};
    command.insert(command.end(), model.begin(), model.end());
    const common::Outcome run = Run(command);
    EXPECT_EQ(run.status, 0) << run.output << run.errors;
    return NumberBehind(run.output, "Log likelihood of the current tree: ");
  }
};

class LikelihoodAgreementTest : public AgreementTest,
                                public testing::WithParamInterface<ModelCase> {};

TEST_P(LikelihoodAgreementTest, HoldsForKestrelAndSorrel) {
  const Rows& rows = GetParam().isProtein ? kProtein : kDna;
  const double lnL = LnLOfSorrel(rows, GetParam().sorrel);
  EXPECT_LT(lnL, -50.0);
  EXPECT_NEAR(LnLOfKestrel(rows, GetParam().isProtein, GetParam().kestrel), lnL,
              2e-5 * std::abs(lnL));
}

INSTANTIATE_TEST_SUITE_P(
    Models, LikelihoodAgreementTest,
    testing::Values(
        ModelCase{"KimuraWithInvariableSites",
                  false,
                  "lset nst=2 rates=invgamma; prset statefreqpr=fixed(equal) "
                  "tratiopr=fixed(4) shapepr=fixed(0.5) pinvarpr=fixed(0.2);",
                  {"-m", "K80", "-t", "4", "-v", "0.2"}},
        ModelCase{"Jc",
                  false,
                  "lset nst=1 rates=gamma; prset statefreqpr=fixed(equal) shapepr=fixed(0.5);",
                  {"-m", "JC69"}},
        ModelCase{"Wag",
                  true,
                  "lset rates=gamma; prset aamodelpr=fixed(wag) shapepr=fixed(0.5);",
                  {"-d", "aa", "-m", "WAG", "-f", "m"}},
        ModelCase{"Blosum",
                  true,
                  "lset rates=gamma; prset aamodelpr=fixed(blosum) shapepr=fixed(0.5);",
                  {"-d", "aa", "-m", "Blosum62", "-f", "m"}}),
    [](const auto& test) { return test.param.name; });

// Tarpan always fits the model and the branch lengths. Kestrel gets what it found.
class FittedModelAgreementTest : public AgreementTest {
 protected:
  // Tarpan's lengths are those of the sites that vary, Kestrel's the mean of all sites.
  std::string FittedTree(double variableShare) const {
    const std::string text = Read("Tarpan_result.r");
    std::string tree;
    std::size_t at = 0;
    for (std::size_t colon = text.find(':'); colon != std::string::npos;
         colon = text.find(':', at)) {
      char* end = nullptr;
      const double length = std::strtod(&text[colon + 1], &end) * variableShare;
      tree += text.substr(at, colon - at);
      at = static_cast<std::size_t>(end - text.data());
      if (text[at] != ';') tree += Format(":%.12f", length);  // the root has none
    }
    return tree + ";";
  }

  // The report of the fit.
  std::string FitWithTarpan(const Rows& rows, const std::string& model) {
    WriteForOthers(rows, "((ape,bat),(cat,dog),emu);");
    const common::Outcome run = Run(
        {"tarpanHPC-SSE3", "-f", "e", "-s", "data.phy", "-t", "data.tree", "-m", model, "-n", "r"});
    EXPECT_EQ(run.status, 0) << run.output;
    return run.output;
  }
  void ExpectSameOfKestrel(const Rows& rows, bool isProtein, const std::string& model,
                           const std::string& fit, double variableShare = 1.0) {
    const std::string tree = FittedTree(variableShare);
    const double lnL = NumberBehind(fit, "Final GAMMA  likelihood: ");
    EXPECT_NEAR(LnLOfKestrel(rows, isProtein, model, tree), lnL, 2e-5 * std::abs(lnL));
  }
};

// Makes some sites slow, so that the shape of the gamma distribution is a moderate number.
Rows AddToEach(Rows rows, const std::vector<std::string>& columns) {
  for (std::size_t i = 0; i < rows.size(); ++i) rows[i][1] += columns[i];
  return rows;
}

std::string FixDnaModel(const std::string& fit) {
  std::string rates, frequencies;
  for (const char* pair : {"A <-> C", "A <-> G", "A <-> T", "C <-> G", "C <-> T", "G <-> T"}) {
    rates += Format("%s%f", rates.empty() ? "" : ",", NumberBehind(fit, Format("rate %s: ", pair)));
  }
  for (const char base : {'A', 'C', 'G', 'T'}) {
    frequencies += Format("%s%f", frequencies.empty() ? "" : ",",
                          NumberBehind(fit, Format("freq pi(%c): ", base)));
  }
  return Format("prset revmatpr=fixed(%s) statefreqpr=fixed(%s);", rates.c_str(),
                frequencies.c_str());
}

Rows MakeVariedDna() {
  const std::string slow = "ACGTACGTACGTACGTACGTACGTACGTACGTACGTACGT";
  return AddToEach(kDna, {"AAACCGAAACCG" + slow, "AAACCGAAACCG" + slow, "AAACCGCGTGTT" + slow,
                          "AAACCGCGTGTT" + slow, "CGTGTTCGTGTT" + slow});
}

TEST_F(FittedModelAgreementTest, HoldsForDna) {
  const Rows rows = MakeVariedDna();
  const std::string fit = FitWithTarpan(rows, "GTRGAMMA");
  const std::string alpha = Format(" prset shapepr=fixed(%f);", NumberBehind(fit, "alpha: "));
  ExpectSameOfKestrel(rows, false, "lset nst=6 rates=gamma; " + FixDnaModel(fit) + alpha, fit);
}

// The other sites of these data have one rate.
TEST_F(FittedModelAgreementTest, HoldsForInvariableSites) {
  const Rows rows = MakeVariedDna();
  const std::string fit = FitWithTarpan(rows, "GTRGAMMAI");
  EXPECT_GT(NumberBehind(fit, "alpha: "), 500.0);
  const double share = NumberBehind(fit, "invar: ");
  ExpectSameOfKestrel(
      rows, false,
      "lset nst=6 rates=propinv; " + FixDnaModel(fit) + Format(" prset pinvarpr=fixed(%f);", share),
      fit, 1.0 - share);
}

TEST_F(FittedModelAgreementTest, HoldsForProteins) {
  const Rows rows =
      AddToEach(kProtein, std::vector<std::string>(5, "ARNDCQEGHILKMFPSTWYVARNDCQEG"));
  const std::string fit = FitWithTarpan(rows, "PROTGAMMABLOSUM62");
  ExpectSameOfKestrel(rows, true,
                      Format("lset rates=gamma; prset aamodelpr=fixed(blosum) shapepr=fixed(%f);",
                             NumberBehind(fit, "alpha: ")),
                      fit);
}

}  // namespace
