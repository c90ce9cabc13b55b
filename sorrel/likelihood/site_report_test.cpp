/*
 * Checks the report by reading it back: the table with and without rate classes and invariable
 * sites, likelihoods too small for a double, and the trace. Report builds a small analysis,
 * computes its likelihood and returns the text, while Table prints a tree that a test has prepared
 * itself. The numbers read are compared with each other and with the likelihood of the tree.
 */
#include "sorrel/likelihood/site_report.hpp"

#include <array>
#include <cmath>
#include <sstream>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class SiteReportTest : public testing::Test {
 protected:
  // The analysis and the tree are gone when this returns, so what the tests compare with is kept
  // in `lnL` and `freqOfA`. Lk has to run before the table is made, as the report takes its
  // logarithms from the tree.
  std::string Report(Model_Code code, int classes, double pinvar, bool trace) {
    Analysis analysis = MakeAnalysis({{"a", "AACA", {}}, {"b", "AACA", {}}, {"c", "AGCA", {}}},
                                     code, classes, pinvar);
    analysis.options->print_site_lnl = true;
    analysis.options->print_trace = trace;
    const auto tree = TreeFor(analysis, "(a:0.1,b:0.1,c:0.1)");
    Lk(*tree);
    lnL = tree->c_lnL;
    freqOfA = analysis.options->model->freqs[0];
    return Table(*tree);
  }
  static std::string Table(Phylo_Tree& tree) {
    const FileStream file(std::tmpfile());
    Print_Site_Lk(tree, file.get());
    std::rewind(file.get());
    std::string text;
    for (int c; (c = std::fgetc(file.get())) != EOF;) text += static_cast<char>(c);
    return text;
  }
  // Of a number like 1.2e-812.
  static double Logarithm(const std::string& text) {
    // Works on the text because such a number would be 0 as a double: 1.2e-812 gives log(1.2) -
    // 812 * log(10), about -1869.52. The text must contain an exponent.
    const std::size_t end = text.find('e');
    return std::log(std::stod(text.substr(0, end))) +
           std::log(10.0) * std::stod(text.substr(end + 1));
  }
  double lnL = 0.0;
  double freqOfA = 0.0;
};

TEST_F(SiteReportTest, HasALineForEachSiteInTheOrderOfTheAlignment) {
  std::istringstream table(Report(kHKY85, 2, 0.25, false));
  std::string line;
  // Skips the note, the three lines about rate classes and two empty lines.
  for (int i = 0; i < 6; ++i) std::getline(table, line);
  std::getline(table, line);
  EXPECT_THAT(line, testing::StartsWith("Site   P(D|M)          P(D|M,rr[1]=0."));
  EXPECT_THAT(line, testing::EndsWith("Posterior mean        P(D|M,rr[0]=0)  "));
  double sum = 0.0;
  for (int site = 1; site <= 4; ++site) {
    int number = 0;
    double likelihood = 0.0;
    double slow = 0.0;
    double fast = 0.0;
    double mean = 0.0;
    double invariable = 0.0;
    table >> number >> likelihood >> slow >> fast >> mean >> invariable;
    EXPECT_EQ(number, site);
    // The two classes are equally likely and share the 0.75 that pinvar leaves.
    EXPECT_NEAR(0.75 * (slow + fast) / 2.0 + 0.25 * invariable, likelihood, 1e-6);
    // Site 2 is A, A, G and can't be invariable. Site 3 is C in all three sequences, and C makes
    // up 3 of the 12 characters, hence 0.25. Sites 1 and 4 are all A.
    EXPECT_NEAR(invariable, site == 2 ? 0.0 : site == 3 ? 0.25 : freqOfA, 1e-2);
    sum += std::log(likelihood);
  }
  EXPECT_NEAR(sum, lnL, 1e-4);
}

// So many sequences without a common word make every site less likely than a double can say.
TEST_F(SiteReportTest, WritesAnyLikelihood) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 700, .sites = 3, .length = 5.0}));
  analysis.options->print_site_lnl = true;
  const auto tree = RandomTreeFor(analysis);
  Lk(*tree);
  std::istringstream table(Table(*tree));
  std::string line;
  // Six lines of text and the line of column names.
  for (int i = 0; i < 7; ++i) std::getline(table, line);
  for (int site = 0; site < 3; ++site) {
    int number = 0;
    std::string likelihood;
    std::array<double, 4> ofClass{};
    double mean = 0.0;
    table >> number >> likelihood;
    for (double& value : ofClass) {
      std::string text;
      table >> text;
      value = Logarithm(text);
    }
    table >> mean;
    const double logarithm = tree->log_site_lk[tree->data->site_to_pattern[site]];
    // Below about -745, exp gives 0, so this makes sure that the case is really reached.
    EXPECT_LT(logarithm, -745.0);
    EXPECT_NEAR(Logarithm(likelihood), logarithm, 1e-4);
    double expected = 0.0;
    for (int c = 0; c < 4; ++c) {
      expected += tree->model->gamma_rates[c] * std::exp(ofClass[c] - logarithm) / 4.0;
    }
    EXPECT_NEAR(mean, expected, 1e-4);
  }
}

TEST_F(SiteReportTest, HasTwoColumnsForAPlainModel) {
  // Dots stand for the bar and the parentheses, which have a meaning of their own in a regular
  // expression.
  EXPECT_THAT(
      Report(kJC69, 1, 0.0, false),
      testing::MatchesRegex("Note : [^\n]*\n\n\nSite   P.D.M.          \n1      0[.0-9]* *\n"
                            "2 .*\n3 .*\n4 .*\n"));
}

TEST_F(SiteReportTest, IsOneLineOfLogarithmsInATrace) {
  std::istringstream line(Report(kJC69, 1, 0.0, true));
  double sum = 0.0;
  for (double value; line >> value;) sum += value;
  // Each of the four values is rounded to two decimals and is off by up to 0.005, which makes 0.02
  // together.
  EXPECT_NEAR(sum, lnL, 0.02);
}

}  // namespace
}  // namespace sorrel
