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

class LikelihoodAgreementTest : public common::ProgramTest,
                                public testing::WithParamInterface<ModelCase> {
 protected:
  double LnLOfKestrel(const std::vector<std::vector<std::string>>& rows) {
    std::string text = Format(
        "#NEXUS\nbegin data;\ndimensions ntax=5 nchar=%d;\nformat datatype=%s "
        "gap=- missing=?;\nmatrix\n",
        static_cast<int>(rows[0][1].size()), GetParam().isProtein ? "protein" : "dna");
    for (const auto& row : rows) text += row[0] + " " + row[1] + "\n";
    text += ";\nend;\nbegin trees;\ntree t = " + kTree + "\nend;\nbegin kestrel;\n" +
            "set autoclose=yes nowarnings=yes;\n" + GetParam().kestrel +
            "\nstartvals tau=t v=t;\nmcmc ngen=1 nruns=1 nchains=1 samplefreq=1;\nend;\n";
    Write("data.nex", text);
    const common::Outcome run = Run({"ks", "data.nex"});
    EXPECT_EQ(run.status, 0) << run.output;
    return NumberBehind(run.output, "Chain 1 -- ");
  }

  double LnLOfSorrel(const std::vector<std::vector<std::string>>& rows) {
    std::string text = Format("5 %d\n", static_cast<int>(rows[0][1].size()));
    for (const auto& row : rows) text += row[0] + "  " + row[1] + "\n";
    Write("data.phy", text);
    Write("data.tree", kTree + "\n");
    std::vector<std::string> command = {"sorrel", "-i", "data.phy", "-u", "data.tree", "-o",
                                        "n",      "-b", "0",        "-a", "0.5"};
    command.insert(command.end(), GetParam().sorrel.begin(), GetParam().sorrel.end());
    const common::Outcome run = Run(command);
    EXPECT_EQ(run.status, 0) << run.output << run.errors;
    return NumberBehind(run.output, "Log likelihood of the current tree: ");
  }
};

TEST_P(LikelihoodAgreementTest, HoldsForKestrelAndSorrel) {
  const auto& rows = GetParam().isProtein ? kProtein : kDna;
  const double lnL = LnLOfSorrel(rows);
  EXPECT_LT(lnL, -50.0);
  EXPECT_NEAR(LnLOfKestrel(rows), lnL, 2e-5 * std::abs(lnL));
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

}  // namespace
