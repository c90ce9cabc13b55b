/*
 * Prints the tables of likelihood settings, priors and report options, once per division or once
 * with the defaults. The three public functions hand a table printer to PrintDivisionTables, which
 * calls it with each ModelParams to show. A printer writes row by row through its SettingsTable,
 * giving a name, the possible options and the current value. For most priors the options come from
 * the PriorRow and the value from PriorOf; helpers such as Topology and BranchLengths build the
 * values that need more than that. The model is only read.
 */
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/help/page_layout.hpp"
#include "kestrel/help/settings_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

using common::Format;

// One table for each division, or one with the defaults.
void PrintDivisionTables(const char* defaultTitle, const char* title,
                         void (*printTable)(const ModelParams&)) {
  const int numDivisions = characters.numCurrentDivisions;
  // With no divisions the loop still runs once, for the defaults. Otherwise i counts from 0 while
  // the title shows i + 1.
  for (int i = 0; i < std::max(numDivisions, 1); ++i) {
    const bool isDefault = numDivisions == 0;
    // The default title brings its own colon. The other title must come without one, as the number
    // and the colon are added here.
    PrintTextLine(isDefault ? defaultTitle : Format("%s %d:", title, i + 1));
    PrintBlankLine();
    printTable(isDefault ? defaultModel : modelParams[i]);
    PrintBlankLine();
  }
}

// "Uniform(0.0,200.0)"
std::string Value(const PriorRow& row, const ModelParams& m, int decimals = 1) {
  const Prior prior = PriorOf(m, row);
  const std::string keyword(prior.form->distribution->keyword);
  return prior.numbers.empty() ? keyword : keyword + InParentheses(prior.numbers, decimals);
}

std::string TreeName(int index) {
  // An index outside the list of user trees gives "()" instead of an access out of range.
  const bool exists = index >= 0 && index < numUserTrees();
  return '(' + (exists ? userTree[index]->name : "") + ')';
}

std::string AminoAcidRates(const ModelParams& m) {
  const std::span<const KesFlt> rates = PriorOf(m, kAaRevMatPr).numbers;
  // Rates within 0.00001 of the first count as equal, and the first is then shown twice to stand
  // for all: rates of 1.0 give "(1.0,1.0,...)". The list must not be empty, since rates[0] is
  // read.
  const bool allEqual = std::ranges::all_of(
      rates, [&](KesFlt rate) { return AreDoublesEqual(rate, rates[0], 0.00001); });
  if (!allEqual) return m.aaRevMatPr + " (use 'Showmodel' to see values set by user)";
  return m.aaRevMatPr + Format("(%1.1lf,%1.1lf,...)", rates[0], rates[0]);
}

std::string StateFrequencies(const ModelParams& m) {
  // Numbers are shown only for four single nucleotides or the two restriction states. For other
  // data, and for nucleotide models other than 4by4, the name of the prior stands alone. The prior
  // must hold at least as many numbers as are shown, because first() does not check.
  std::size_t shown = 0;
  if ((m.dataType == DNA || m.dataType == RNA) && m.nucModel == "4by4") shown = 4;
  if (m.dataType == RESTRICTION) shown = 2;
  if (shown == 0) return m.stateFreqPr;
  return m.stateFreqPr + InParentheses(PriorOf(m, kStateFreqPr).numbers.first(shown), 1);
}

std::string Topology(const ModelParams& m) {
  if (m.topologyPr == "Fixed") return m.topologyPr + TreeName(m.topologyFix);
  if (m.topologyPr != "Constraints") return m.topologyPr;
  std::string numbers;
  for (std::size_t i = 0; i < m.activeConstraints.size(); ++i) {
    if (m.activeConstraints[i] != YES) continue;
    // The comma depends on whether a number was already written, not on i, so inactive constraints
    // at the start leave no stray comma. Flags YES, NO, YES give "Constraints(1,3)", and no active
    // constraint gives "Constraints()".
    numbers += Format(numbers.empty() ? "%d" : ",%d", static_cast<int>(i) + 1);
  }
  return m.topologyPr + '(' + numbers + ')';
}

std::string BranchLengths(const ModelParams& m) {
  if (m.brlensPr == "Fixed") return m.brlensPr + TreeName(m.brlensFix);
  if (m.brlensPr == "Clock") {
    return m.brlensPr + ':' + m.clockPrior + (m.clockPrior == "Fixed" ? TreeName(m.brlensFix) : "");
  }
  if (m.brlensPr != "Unconstrained") return m.brlensPr;
  const Prior prior = PriorOf(m, kUnconstrainedPr);
  // Only the first three letters of the distribution are shown, so a keyword Exponential with the
  // number 10 gives "Unconstrained:Exp(10.0)".
  const std::string form(prior.form->distribution->keyword.substr(0, 3));
  return m.brlensPr + ':' + form + InParentheses(prior.numbers, 1);
}

constexpr SettingsTable kLset(13, 38, 66);
constexpr SettingsTable kPrset(17, 29, 66);
constexpr SettingsTable kReport(16, 25, 56);

void PrintLset(const ModelParams& m) {
  kLset.PrintHeading();
  kLset.Row("Nucmodel", "4by4/Doublet/Codon/Protein", m.nucModel);
  kLset.Row("Nst", "1/2/6/Mixed", m.nst);
  kLset.Row("Code", "Universal/Vertmt/Mycoplasma/", "Yeast/Ciliates/Metmt", m.geneticCode);
  kLset.Row("Ploidy", "Haploid/Diploid/Zlinked", m.ploidy);
  kLset.Row("Rates", "Equal/Gamma/Propinv/Invgamma/Adgamma", m.ratesModel);
  kLset.Row("Ngammacat", kNumber, std::to_string(m.numGammaCats));
  kLset.Row("Nbetacat", kNumber, std::to_string(m.numBetaCats));
  kLset.Row("Omegavar", "Equal/Ny98/M3", m.omegaVar);
  kLset.Row("Covarion", "No/Yes", m.covarionModel);
  kLset.Row("Coding", "All/Variable/Noabsencesites/", "Nopresencesites", m.coding);
  kLset.Row("Parsmodel", "No/Yes", m.parsModel);
  kLset.PrintTableRule();
}

// The keywords of a prior, and what goes to the next line because the column is full.
std::pair<std::string, std::string> OptionsOf(const PriorRow& row) {
  constexpr std::size_t kColumn = 28;
  const std::string keywords = row.Keywords('/');
  // The cut falls behind the last slash within the first 28 characters, so no keyword is split and
  // the slash shows that more follows. "Fixed/Uniform/Exponential/Gamma" has 31 characters and its
  // last such slash at index 25, so 26 characters stay and "Gamma" moves down. Without a slash
  // there, rfind returns npos, npos + 1 wraps to 0, and the whole text goes to the second line.
  const std::size_t end =
      keywords.size() > kColumn ? keywords.rfind('/', kColumn - 1) + 1 : keywords.size();
  return {keywords.substr(0, end), keywords.substr(end)};
}

void PrintPrior(const PriorRow& row, const std::string& value) {
  const auto [options, moreOptions] = OptionsOf(row);
  kPrset.Row(row.name, options, value);
  // The value stands on the first line, so the second has neither name nor value.
  if (!moreOptions.empty()) kPrset.Row("", moreOptions, std::string());
}

void PrintPriors(const ModelParams& m, std::initializer_list<const PriorRow*> rows,
                 int decimals = 1) {
  for (const PriorRow* row : rows) PrintPrior(*row, Value(*row, m, decimals));
}

void PrintSubstitutionPriors(const ModelParams& m) {
  PrintPriors(m, {&kTratioPr, &kRevMatPr});
  kPrset.Row("Aamodelpr", "Fixed/Mixed",
             m.aaModelPr + (m.aaModelPr == "Fixed" ? '(' + m.aaModel + ')' : ""));
  PrintPrior(kAaRevMatPr, AminoAcidRates(m));
  PrintPriors(m, {&kOmegaPr, &kNy98Omega1Pr, &kNy98Omega3Pr, &kM3OmegaPr, &kCodonCatFreqPr});
  PrintPrior(kStateFreqPr, StateFrequencies(m));
}

void PrintSiteRatePriors(const ModelParams& m) {
  PrintPriors(m, {&kShapePr, &kRateCorrPr, &kPinvarPr, &kCovSwitchPr});
  // A symmetric Dirichlet distribution approaches equal frequencies as its parameter grows without
  // limit, so equal frequencies are shown as infinity instead of a number.
  PrintPrior(kSymDirPr, HasEqualStandardFreqs(m) ? "Fixed(Infinity)" : Value(kSymDirPr, m));
}

void PrintTreePriors(const ModelParams& m) {
  kPrset.Row("Topologypr", "Uniform/Constraints/Fixed", Topology(m));
  kPrset.Row("Brlenspr", "Unconstrained/Clock/Fixed", BranchLengths(m));
  PrintPriors(m, {&kTreeAgePr, &kSpeciationPr, &kExtinctionPr});
  kPrset.Row("SampleStrat", "Random/Diversity/Cluster", m.sampleStrat);
  kPrset.Row("Sampleprob", kNumber, Format("%1.2lf", m.sampleProb));
  PrintPriors(m, {&kPopSizePr});
  kPrset.Row("Popvarpr", "Equal/Variable", m.popVarPr);
}

void PrintClockPriors(const ModelParams& m) {
  kPrset.Row("Nodeagepr", "Unconstrained/Calibrated", m.nodeAgePr);
  const auto [options, moreOptions] = OptionsOf(kClockRatePr);
  // Unlike in PrintPrior, the value goes to the second line, beside the remaining options. That
  // line is therefore printed by hand, and its width of 29 equals the second number given to
  // kPrset.
  kPrset.Row(kClockRatePr.name, options, std::string());
  KestrelPrint("%s                    %-29s%s\n", settings.spacer, moreOptions.c_str(),
               Value(kClockRatePr, m, 2).c_str());
  kPrset.Row("Clockvarpr", "Strict/Cpp/TK02/Igr", m.clockVarPr);
  PrintPriors(m, {&kCppRatePr, &kCppMultDevPr, &kTk02VarPr, &kIgrVarPr}, 2);
  // Only one Dirichlet parameter is stored here, the one of this division; the dots stand for the
  // other divisions. A value of 1 gives "Dirichlet(...,1.0,...)".
  kPrset.Row("Ratepr", "Fixed/Variable=Dirichlet",
             m.ratePr + (m.ratePr == "Dirichlet" ? Format("(...,%1.1lf,...)", m.ratePrDir) : ""));
}

void PrintPrset(const ModelParams& m) {
  kPrset.PrintHeading();
  PrintSubstitutionPriors(m);
  PrintSiteRatePriors(m);
  PrintTreePriors(m);
  PrintClockPriors(m);
  kPrset.PrintTableRule();
}

void PrintReport(const ModelParams& m) {
  kReport.PrintHeading();
  kReport.Row("Tratio", "Ratio/Dirichlet", m.tratioFormat);
  kReport.Row("Revmat", "Ratio/Dirichlet", m.revmatFormat);
  kReport.Row("Ratemult", "Scaled/Ratio/Dirichlet", m.ratemultFormat);
  kReport.Row("Tree", "Brlens/Topology", m.treeFormat);
  kReport.Row("Ancstates", kYesNo, m.reportAncStates);
  kReport.Row("Siterates", kYesNo, m.reportSiteRates);
  kReport.Row("Possel", kYesNo, m.reportPosSel);
  kReport.Row("Siteomega", kYesNo, m.reportSiteOmegas);
  PrintBlankLine();
  kPrset.PrintTableRule();  // the three pages end alike
}

}  // namespace

void PrintLsetTables() {
  PrintDivisionTables("Default model settings:", "Model settings for partition", PrintLset);
}
void PrintPrsetTables() {
  PrintDivisionTables("Default model settings:", "Model settings for partition", PrintPrset);
}
void PrintReportTables() {
  PrintDivisionTables("Default report settings:", "Current report settings for partition",
                      PrintReport);
}

}  // namespace kestrel
