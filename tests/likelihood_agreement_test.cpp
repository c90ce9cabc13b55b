/*
 * Runs three programs, Kestrel, Sorrel and Tarpan, on the same small alignments and compares the
 * log likelihoods they print. One group of tests fixes the tree and the model and compares Kestrel
 * with Sorrel. The other lets Tarpan fit both, reads the fitted values from its report and tree
 * file, and hands them to the others. Each helper writes the input files, runs a program and picks
 * a number out of its output.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "common/testing/program_test.hpp"

// The same alignment, tree and model have one likelihood, whichever program computes it.
namespace {

using common::Format;

using Rows = std::vector<std::vector<std::string>>;  // name and sequence

// The rows hold N, R and gaps, so the programs must also agree on how they treat characters that
// are partly or wholly unknown. Each set needs five rows of equal length, since the file headers
// state 5 and the length of the first row.
const Rows kDna = {{"ape", "ACGTTGCAACGTCCGATAGGCATTACGANCGTTA"},
                   {"bat", "ACGTTGCAATGTCCGATAGACATTACGARCGTTA"},
                   {"cat", "ACATTGCGACGTCTGATCGGCATCACGACCG--A"},
                   {"dog", "ACATCGCGACGTTTGACCGGCGTCACGACCGTCA"},
                   {"emu", "GCATCGTGACCTTTGACCGACGTCTCGATCGTCG"}};
const Rows kProtein = {{"ape", "MKVLAAGIVGRNDCQEHPSTWYFLM"},
                       {"bat", "MKVLSAGIVGRNDCQEHPSTWYFIM"},
                       {"cat", "MRVLSAGLVGKNECXEHPTTWYFIM"},
                       {"dog", "MRILSSGLVAKDECQDHP-TWFFVL"},
                       {"emu", "LRIMTSGLAAKDQCQDRPATWFYVL"}};
// Simulated with invariable sites, and a gamma distribution for the rates of the others.
const Rows kVariedDna = {{"ape", "CTTCGGCATCATCCGATGCTTAAGTGTTGGGCACGCTACCGTGAGCCGATCTGACGACTC"},
                         {"bat", "TGTCGACACCGTCCGATGCTTGCGTGTCGATCACGGTACCGCGAGCCGATCTGACTACTA"},
                         {"cat", "GATTGGCGTCATCCGATGCTTTAGTGTCTACCACACAATTGGGAGACGATCCGGCAAATG"},
                         {"dog", "AGTTGGCATCGTCCGATGCTTCAGTGTGAAACACACTACTGAGAGCCGATTCGACTAATG"},
                         {"emu", "AGTCTACATCATCCGATGCTTATGTGTTAACCAGGCTACCGTGAGCCGATCCGACTACTA"}};
// All twenty amino acids occur, so none gets a frequency of zero when the frequencies are counted
// from these rows.
const Rows kVariedProtein = {
    {"ape", "ELVNISQHEKLGWACQAEERLRSYMCDRDEDWGPPFMAVGNESYCCQLMDDHWEACSCPM"},
    {"bat", "ELVSISQHECLPWACQAEVRLRSYMCDRPEMWGPPFMAVGNEAYCCQLMDDHWEACSCPL"},
    {"cat", "YNVRIFQHEHLQWGCQAEEGLRQYMCFRDTTWGKPFMAVRQESRACYSAYDHWECCSCPV"},
    {"dog", "GLVCIFQHEWLEWNCQAEERLRNYMCDRQTFWGKPFMAVKQESYACRAMWDHNECCSCPH"},
    {"emu", "YLVAIDQHEKLKWSCQAEERLRSYECDRDWMWGYPFMNVDQENDKCRWHDDFWETCSCPL"}};
const Rows kVariedBinary = {
    {"ape", "011110001100100100001111110011100010000110001011000001100000"},
    {"bat", "011110001100000100001111110011100010000000101010000001100000"},
    {"cat", "011110001100000000001111100011100010000110011010000001100000"},
    {"dog", "011110001100000000001111100011100010000000011010000001100000"},
    {"emu", "011010001100000100001111110111100010000000000010000001100000"}};
// Names the taxa as the rows do. Three branches meet at the top, so the tree is unrooted.
const std::string kTree = "((ape:0.1,bat:0.07):0.05,(cat:0.2,dog:0.3):0.1,emu:0.4);";

// Reads the number behind the first place where the label stands. Without the label the test fails
// with the whole text shown, but goes on with 0.0.
double NumberBehind(const std::string& text, const std::string& label) {
  const std::size_t place = text.find(label);
  EXPECT_NE(place, std::string::npos) << text;
  return place == std::string::npos ? 0.0 : std::strtod(&text[place + label.size()], nullptr);
}

class AgreementTest : public common::ProgramTest {
 protected:
  // `model`: commands that set it.
  double LnLOfKestrel(const Rows& rows, const std::string& dataType, const std::string& model,
                      const std::string& tree) {
    std::string text = Format(
        "#NEXUS\nbegin data;\ndimensions ntax=5 nchar=%d;\nformat datatype=%s "
        "gap=- missing=?;\nmatrix\n",
        static_cast<int>(rows[0][1].size()), dataType.c_str());
    for (const auto& row : rows) text += row[0] + " " + row[1] + "\n";
    // The start values take both the branching and the lengths from tree t. One generation of one
    // chain is enough, as the number wanted is the first one printed for the chain.
    text += ";\nend;\nbegin trees;\ntree t = " + tree + "\nend;\nbegin kestrel;\n" +
            "set autoclose=yes nowarnings=yes;\n" + model +
            "\nstartvals tau=t v=t;\nmcmc ngen=1 nruns=1 nchains=1 samplefreq=1;\nend;\n";
    Write("data.nex", text);
    const common::Outcome run = Run({"ks", "data.nex"});
    EXPECT_EQ(run.status, 0) << run.output;
    return NumberBehind(run.output, "Chain 1 -- ");
  }

  // Writes the alignment and the tree under fixed names, replacing those of an earlier call. A fit
  // must therefore be read completely before Sorrel is run with the fitted tree.
  void WriteForOthers(const Rows& rows, const std::string& tree) {
    std::string text = Format("5 %d\n", static_cast<int>(rows[0][1].size()));
    for (const auto& row : rows) text += row[0] + "  " + row[1] + "\n";
    Write("data.phy", text);
    Write("data.tree", tree + "\n");
  }

  // `model`: options that set it.
  double LnLOfSorrel(const Rows& rows, const std::vector<std::string>& model,
                     const std::string& tree) {
    WriteForOthers(rows, tree);
    std::vector<std::string> command = {"sorrel", "-i", "data.phy", "-u", "data.tree",
                                        "-o",     "n",  "-b",       "0"};
    // The model's options come last, so that an -o among them follows the -o n above, as when
    // Sorrel is to fit the rates.
    command.insert(command.end(), model.begin(), model.end());
    const common::Outcome run = Run(command);
    EXPECT_EQ(run.status, 0) << run.output << run.errors;
    return NumberBehind(run.output, "Log likelihood of the current tree: ");
  }
};

// One model in the words of both programs. The two descriptions must stay equivalent: a change to
// one needs the same change in the other.
struct ModelCase {
  std::string name, dataType;
  std::string kestrel;              // commands that set the model
  std::vector<std::string> sorrel;  // options that do
  // For a log likelihood of -200 this allows a difference of 0.004.
  double tolerance = 2e-5;          // relative
};
class LikelihoodAgreementTest : public AgreementTest,
                                public testing::WithParamInterface<ModelCase> {};

TEST_P(LikelihoodAgreementTest, HoldsForKestrelAndSorrel) {
  const Rows& rows = GetParam().dataType == "protein" ? kProtein : kDna;
  const double lnL = LnLOfSorrel(rows, GetParam().sorrel, kTree);
  // Keeps the test from passing on two zeros, which is what NumberBehind gives when both outputs
  // lack their label.
  EXPECT_LT(lnL, -50.0);
  EXPECT_NEAR(LnLOfKestrel(rows, GetParam().dataType, GetParam().kestrel, kTree), lnL,
              GetParam().tolerance * std::abs(lnL));
}

// The gamma shape is 0.5 on both sides, and -f m takes the frequencies of the model and not of the
// data. Sorrel's name for the model also names the test.
ModelCase ProteinCase(const std::string& kestrelName, const std::string& sorrelName,
                      double tolerance = 2e-5) {
  return {sorrelName,
          "protein",
          "lset rates=gamma; prset shapepr=fixed(0.5) aamodelpr=fixed(" + kestrelName + ");",
          {"-d", "aa", "-f", "m", "-a", "0.5", "-m", sorrelName},
          tolerance};
}

// The numbers come in pairs, such as pinvarpr=fixed(0.2) with -v 0.2. Cases with equal rates ask
// Sorrel for one category by -c 1. Those with gamma rates give neither program a number of
// categories, so they rely on equal defaults.
INSTANTIATE_TEST_SUITE_P(
    Models, LikelihoodAgreementTest,
    testing::Values(
        ModelCase{"EqualSites",
                  "dna",
                  "lset nst=2 rates=equal; prset statefreqpr=fixed(equal) tratiopr=fixed(4);",
                  {"-m", "K80", "-t", "4", "-c", "1"}},
        ModelCase{"InvariableSites",
                  "dna",
                  "lset nst=1 rates=propinv; prset statefreqpr=fixed(equal) pinvarpr=fixed(0.2);",
                  {"-m", "JC69", "-c", "1", "-v", "0.2"}},
        ModelCase{"Gamma",
                  "dna",
                  "lset nst=1 rates=gamma; prset statefreqpr=fixed(equal) shapepr=fixed(0.5);",
                  {"-m", "JC69", "-a", "0.5"}},
        ModelCase{"GammaWithInvariableSites",
                  "dna",
                  "lset nst=2 rates=invgamma; prset statefreqpr=fixed(equal) "
                  "tratiopr=fixed(4) shapepr=fixed(0.5) pinvarpr=fixed(0.2);",
                  {"-m", "K80", "-t", "4", "-a", "0.5", "-v", "0.2"}},
        ProteinCase("jones", "JTT"), ProteinCase("dayhoff", "Dayhoff"),
        // The published frequencies add up to 0.999, which Sorrel mends.
        ProteinCase("mtrev", "MtREV", 1e-4), ProteinCase("mtmam", "MtMam"),
        ProteinCase("wag", "WAG"), ProteinCase("rtrev", "RtREV"), ProteinCase("cprev", "CpREV"),
        ProteinCase("vt", "VT"), ProteinCase("blosum", "Blosum62")),
    [](const auto& test) { return test.param.name; });

// Tarpan always fits the model and the branch lengths. The others get what it found.
struct Fit {
  // As printed by the run without threads.
  double lnL = 0.0;
  double alpha = 0.0;
  // Stays at exactly 1.0 for models without invariable sites, which is how ExpectSameOfKestrel
  // tells the two kinds apart.
  double variableShare = 1.0;  // of the sites
  std::string tree;
  std::string rates, frequencies;  // as lists for Kestrel
};

// Fits with Tarpan first and then has the others compute the likelihood at the values found.
// FitWithTarpan collects these in a Fit, and ExpectSameOfKestrel turns them into Kestrel's
// commands.
class FittedModelAgreementTest : public AgreementTest {
 protected:
  // Tarpan's lengths are those of the sites that vary, the others' the mean of all sites.
  std::string FittedTree(double variableShare) const {
    // Copies the text between the numbers and scales each length: with a share of 0.8, ":0.5"
    // becomes ":0.400000000000". What follows the last number is dropped, so the file must end
    // with a length for the root and a semicolon.
    const std::string text = Read("Tarpan_result.r");
    std::string tree;
    std::size_t at = 0;
    for (std::size_t colon = text.find(':'); colon != std::string::npos;
         colon = text.find(':', at)) {
      char* end = nullptr;
      const double length = std::strtod(&text[colon + 1], &end) * variableShare;
      tree += text.substr(at, colon - at);
      // The end of the number just read, from where the next piece is copied and the next colon is
      // sought.
      at = static_cast<std::size_t>(end - text.data());
      if (text[at] != ';') tree += Format(":%.12f", length);  // the root has none
    }
    return tree + ";";
  }

  // The numbers of all lines that start like this.
  static std::string ListNumbers(const std::string& report, const std::string& start) {
    constexpr double kLowestRate = 0.0001;  // in Kestrel
    std::string list;
    // The line break in front keeps the words from matching in the middle of a line.
    for (std::size_t line = report.find("\n" + start); line != std::string::npos;
         line = report.find("\n" + start, line + 1)) {
      const double number = NumberBehind(report.substr(line), ": ");
      // Values below the limit are raised to it: 1.5 and 0.00001 give "1.500000,0.000100".
      list += Format(list.empty() ? "%f" : ",%f", std::max(number, kLowestRate));
    }
    return list;
  }

  // The program comes with options of its own, such as the number of threads, and the common ones
  // follow. The run name r is the ending of the output files read here.
  std::string RunTarpan(const std::vector<std::string>& program, const std::string& model) {
    std::vector<std::string> command = program;
    const std::vector<std::string> options = {"-f",        "e",  "-s", "data.phy", "-t",
                                              "data.tree", "-n", "r",  "-m",       model};
    command.insert(command.end(), options.begin(), options.end());
    std::filesystem::remove(Path("Tarpan_info.r"));  // it would refuse to run again
    const common::Outcome run = Run(command);
    EXPECT_EQ(run.status, 0) << run.output;
    return run.output;
  }

  // The tree goes in without lengths, because Tarpan fits them. The version with threads must
  // reach the same likelihood as the one without.
  Fit FitWithTarpan(const Rows& rows, const std::string& model) {
    WriteForOthers(rows, "((ape,bat),(cat,dog),emu);");
    const std::string threaded = RunTarpan({"tarpanHPC-PTHREADS-SSE3", "-T", "3"}, model);
    // Runs last, so the tree file that FittedTree reads belongs to the same run as the other
    // numbers of the fit.
    const std::string report = RunTarpan({"tarpanHPC-SSE3"}, model);
    Fit fit;
    fit.lnL = NumberBehind(report, "Final GAMMA  likelihood: ");
    EXPECT_NEAR(NumberBehind(threaded, "Final GAMMA  likelihood: "), fit.lnL, 2e-6);
    fit.alpha = NumberBehind(report, "alpha: ");
    // This also finds the protein model PROTGAMMAILGF, which is LG with invariable sites. A
    // printed share of 0.2 leaves 0.8 of the sites variable.
    if (model.find("GAMMAI") != std::string::npos) {
      fit.variableShare = 1.0 - NumberBehind(report, "invar: ");
    }
    fit.tree = FittedTree(fit.variableShare);
    fit.rates = ListNumbers(report, "rate ");
    fit.frequencies = ListNumbers(report, "freq ");
    return fit;
  }

  // Has Kestrel compute the likelihood at Tarpan's fit. The model commands must end with a
  // semicolon, or be a prefix that does, since an lset command follows them directly.
  void ExpectSameOfKestrel(const Rows& rows, const std::string& dataType, const std::string& model,
                           const Fit& fit) {
    const std::string sites =
        fit.variableShare == 1.0
            ? Format("lset rates=gamma; prset shapepr=fixed(%f)", fit.alpha)
            : Format("lset rates=invgamma; prset shapepr=fixed(%f) pinvarpr=fixed(%f)", fit.alpha,
                     1.0 - fit.variableShare);
    // The text in sites ends inside a prset command, which the frequencies continue and the
    // semicolon closes.
    const std::string commands = model + sites + " statefreqpr=fixed(" + fit.frequencies + ");";
    EXPECT_NEAR(LnLOfKestrel(rows, dataType, commands, fit.tree), fit.lnL,
                2e-5 * std::abs(fit.lnL));
  }
};

// Covers the general model with and without invariable sites. Kestrel is given Tarpan's rates, so
// it tests the likelihood alone, while Sorrel also has to find the rates.
TEST_F(FittedModelAgreementTest, HoldsForDna) {
  for (const std::string model : {"GTRGAMMA", "GTRGAMMAI"}) {
    const Fit fit = FitWithTarpan(kVariedDna, model);
    ExpectSameOfKestrel(kVariedDna, "dna", "lset nst=6; prset revmatpr=fixed(" + fit.rates + "); ",
                        fit);
    // Sorrel fits the rates itself, to the same height.
    const double lnL =
        LnLOfSorrel(kVariedDna,
                    {"-m", "GTR", "-f", "e", "-o", "r", "-a", Format("%f", fit.alpha), "-v",
                     Format("%f", 1.0 - fit.variableShare)},
                    fit.tree);
    // An absolute and wider limit, because two separate searches for the best rates do not stop at
    // the very same point.
    EXPECT_NEAR(lnL, fit.lnL, 0.01);
  }
}

// Kestrel alone checks this fit. Of the fitted values it gets the shape, the frequencies and the
// tree, and no rates.
TEST_F(FittedModelAgreementTest, HoldsForBinaryData) {
  ExpectSameOfKestrel(kVariedBinary, "restriction", "lset coding=all; ",
                      FitWithTarpan(kVariedBinary, "BINGAMMA"));
}

// Two of the tables exist in several forms: Sorrel rounds that of MtArt, and has another VT.
struct ProteinTableCase {
  // The middle part of Tarpan's model name: GAMMAWAG becomes PROTGAMMAWAGF.
  std::string tarpan, sorrel;
  double tolerance = 2e-5;  // relative
};
class ProteinAgreementTest : public FittedModelAgreementTest,
                             public testing::WithParamInterface<ProteinTableCase> {};

// The frequencies are counted, since the programs round those of the tables differently.
TEST_P(ProteinAgreementTest, HoldsForAllPrograms) {
  const Fit fit = FitWithTarpan(kVariedProtein, "PROT" + GetParam().tarpan + "F");
  // Kestrel gets the rates that Tarpan printed as a general model, so its own tables play no part.
  // This checks the computation and not the table.
  ExpectSameOfKestrel(kVariedProtein, "protein",
                      "prset aamodelpr=fixed(gtr) aarevmatpr=fixed(" + fit.rates + "); ", fit);
  // Sorrel uses its own table of the given name, so a difference between the two programs' tables
  // shows here. The share of invariable sites is passed in each case and is 0.000000 for a plain
  // gamma model.
  const double lnL =
      LnLOfSorrel(kVariedProtein,
                  {"-d", "aa", "-m", GetParam().sorrel, "-f", "e", "-a", Format("%f", fit.alpha),
                   "-v", Format("%f", 1.0 - fit.variableShare)},
                  fit.tree);
  EXPECT_NEAR(lnL, fit.lnL, GetParam().tolerance * std::abs(fit.lnL));
}
// Tests are named after Tarpan's model, as Sorrel's LG stands in two cases and test names must be
// unique. GAMMAILG is the one case with invariable sites.
INSTANTIATE_TEST_SUITE_P(
    Tables, ProteinAgreementTest,
    testing::Values(
        ProteinTableCase{"GAMMADAYHOFF", "Dayhoff"}, ProteinTableCase{"GAMMADCMUT", "DCMut"},
        ProteinTableCase{"GAMMAJTT", "JTT"}, ProteinTableCase{"GAMMAMTREV", "MtREV"},
        ProteinTableCase{"GAMMAWAG", "WAG"}, ProteinTableCase{"GAMMARTREV", "RtREV"},
        ProteinTableCase{"GAMMACPREV", "CpREV"}, ProteinTableCase{"GAMMABLOSUM62", "Blosum62"},
        ProteinTableCase{"GAMMAMTMAM", "MtMam"}, ProteinTableCase{"GAMMALG", "LG"},
        ProteinTableCase{"GAMMAILG", "LG"}, ProteinTableCase{"GAMMAMTART", "MtArt", 5e-4},
        ProteinTableCase{"GAMMAHIVB", "HIVb"}, ProteinTableCase{"GAMMAHIVW", "HIVw"}),
    [](const auto& test) { return test.param.tarpan; });

}  // namespace
