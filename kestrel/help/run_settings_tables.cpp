/*
 * Prints the tables of options and current values that help pages show for a run and for the
 * commands that summarize it. A public function picks a table layout, prints its heading and sends
 * it one row after another, with the values turned into text first. The values are read from the
 * global parameter records at the moment of printing, and nothing here changes them. Burn-in rows
 * come from chainParams in each table that has them, so a run and its summaries show the same
 * burn-in settings.
 */
#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/help/page_layout.hpp"
#include "kestrel/help/settings_table.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// Rows start with three blanks, so values begin after 3 + 16 + 22 = 41 characters here and after 3
// + 16 + 25 = 44 in kSummary. An option text must stay shorter than its column: padding never cuts
// it, and a longer one pushes the value to the right.
constexpr SettingsTable kMcmc(16, 22, 53);
constexpr SettingsTable kSummary(16, 25, 56);

std::string Whole(int number) { return Format("%d", number); }
std::string Real(KesFlt number) { return Format("%1.2lf", number); }

void PrintCurrentSettings(const SettingsTable& table) {
  PrintTextLine("Current settings:");
  PrintBlankLine();
  table.PrintHeading();
}

void BurninRows(const SettingsTable& table) {
  table.Row("Relburnin", kYesNo, PrintYesNo(chainParams.relBurnin));
  table.Row("Burnin", kNumber, Whole(chainParams.burnin));
  table.Row("Burninfrac", kNumber, Real(chainParams.burninFrac));
}

// The file name is the one in sumpParams for every caller; only the number of runs is the caller's
// own. With the name "x", 1 run gives "x<.p>" and 2 runs give "x<.run<i>.p>".
std::string ParameterFiles(int numRuns) {
  return sumpParams.fileName + (numRuns == 1 ? "<.p>" : "<.run<i>.p>");
}

void ChainRows(const ChainParams& c) {
  kMcmc.Row("Ngen", kNumber, Whole(c.numGen));
  kMcmc.Row("Nruns", kNumber, Whole(c.numRuns));
  kMcmc.Row("Nchains", kNumber, Whole(c.numChains));
  kMcmc.Row("Temp", kNumber, Format("%lf", c.chainTemp));
  kMcmc.Row("Reweight", "<number>,<number>",
            Format("%1.2lf v %1.2lf ^", c.weightScheme[0], c.weightScheme[1]));
  kMcmc.Row("Swapfreq", kNumber, Whole(c.swapFreq));
  kMcmc.Row("Nswaps", kNumber, Whole(c.numSwaps));
  kMcmc.Row("Samplefreq", kNumber, Whole(c.sampleFreq));
  kMcmc.Row("Printfreq", kNumber, Whole(c.printFreq));
  kMcmc.Row("Printall", kYesNo, PrintYesNo(c.printAll));
  kMcmc.Row("Printmax", kNumber, Whole(c.printMax));
}

void DiagnosticRows(const ChainParams& c) {
  kMcmc.Row("Mcmcdiagn", kYesNo, PrintYesNo(c.mcmcDiagn));
  kMcmc.Row("Diagnfreq", kNumber, Whole(c.diagnFreq));
  // Any value other than AVGSTDDEV shows as Maxstddev.
  kMcmc.Row("Diagnstat", "Avgstddev/Maxstddev",
            c.diagnStat == AVGSTDDEV ? std::string("Avgstddev") : "Maxstddev");
  kMcmc.Row("Minpartfreq", kNumber, Real(c.minPartFreq));
  kMcmc.Row("Allchains", kYesNo, PrintYesNo(c.allChains));
  kMcmc.Row("Allcomps", kYesNo, PrintYesNo(c.allComps));
  BurninRows(kMcmc);
  kMcmc.Row("Stoprule", kYesNo, PrintYesNo(c.stopRule));
  kMcmc.Row("Stopval", kNumber, Real(c.stopVal));
  kMcmc.Row("Savetrees", kYesNo, PrintYesNo(c.saveTrees));
  kMcmc.Row("Checkpoint", kYesNo, PrintYesNo(c.checkPoint));
  kMcmc.Row("Checkfreq", kNumber, Whole(c.checkFreq));
}

void StartRows(const ChainParams& c) {
  kMcmc.Row("Filename", kName, c.chainFileName + ".<p/t>");
  kMcmc.Row("Startparams", "Current/Reset", c.startParams);
  // The full list "Current/Random/Parsimony" has 24 characters and would overrun the 22 of its
  // column, so it goes on in the next row. Two plain rows keep the value on the first line, where
  // the Row with moreOptions would put it on the second.
  kMcmc.Row("Starttree", "Current/Random/", c.startTree);
  kMcmc.Row("", "Parsimony", std::string());
  kMcmc.Row("Nperts", kNumber, Whole(c.numStartPerts));
  kMcmc.Row("Data", kYesNo, PrintYesNo(c.runWithData));
  kMcmc.Row("Ordertaxa", kYesNo, PrintYesNo(c.orderTaxa));
  kMcmc.Row("Append", kYesNo, PrintYesNo(c.append));
  kMcmc.Row("Autotune", kYesNo, PrintYesNo(c.autotune));
  kMcmc.Row("Tunefreq", kNumber, Whole(c.tuneFreq));
}

// What the names of the tree files end in; none for counts that no analysis has.
const char* TreeFileEnding() {
  // Callers must test for nullptr before they join the ending to a name. 2 runs with 1 tree give
  // "<.run<i>.t>", and 2 runs with 3 trees give "<.tree<i>.run<i>.t>".
  if (sumtParams.numRuns < 1 || sumtParams.numTrees < 1) return nullptr;
  if (sumtParams.numRuns == 1) return sumtParams.numTrees == 1 ? "<.t>" : "<.tree<i>.t>";
  return sumtParams.numTrees == 1 ? "<.run<i>.t>" : "<.tree<i>.run<i>.t>";
}

}  // namespace

void PrintSettings(std::string_view command) {
  // The comparison is exact, so "mcmc" prints nothing either.
  if (command != "Mcmc") return;
  kMcmc.PrintHeading();
  ChainRows(chainParams);
  DiagnosticRows(chainParams);
  StartRows(chainParams);
  // The empty string is padded to a line of 80 blanks.
  KestrelPrint("%80s\n", "");
}

void PrintSsTable() {
  constexpr SettingsTable kSs(19, 22, 56);
  PrintCurrentSettings(kSs);
  kSs.Row("Alpha", kNumber, Real(chainParams.alphaSS));
  kSs.Row("BurninSS", kNumber, Whole(chainParams.burninSS));
  kSs.Row("Nsteps", kNumber, Whole(chainParams.numStepsSS));
  // Written without Row: the option text starts one character further right than in the rows
  // above, while the value still lands after 3 + 19 + 22 = 44 characters like theirs. New widths
  // for kSs must be carried over to this text by hand.
  KestrelPrint("   FromPrior           Yes/No               %s\n",
               PrintYesNo(chainParams.startFromPriorSS).c_str());
}

void PrintSumpTable() {
  PrintCurrentSettings(kSummary);
  BurninRows(kSummary);
  kSummary.Row("Nruns", kNumber, Whole(sumpParams.numRuns));
  kSummary.Row("Filename", kName, ParameterFiles(sumpParams.numRuns));
  kSummary.Row("Outputname", kName, sumpParams.outputName + "<.pstat etc>");
  kSummary.Row("Hpd", kYesNo, PrintYesNo(sumpParams.hpd));
  // Three decimals, because Real would show a setting such as 0.001 as 0.00.
  kSummary.Row("Minprob", kNumber, Format("%1.3lf", sumpParams.minProb));
}

void PrintSumssTable() {
  PrintCurrentSettings(kSummary);
  kSummary.Row("Allruns", kYesNo, PrintYesNo(sumssParams.allRuns));
  kSummary.Row("Askmore", kYesNo, PrintYesNo(sumssParams.askMore));
  BurninRows(kSummary);
  kSummary.Row("Discardfrac", kNumber, Real(sumssParams.discardFrac));
  kSummary.Row("Filename", kName, ParameterFiles(sumssParams.numRuns));
  kSummary.Row("Nruns", kNumber, Whole(sumssParams.numRuns));
  kSummary.Row("Steptoplot", kNumber, Whole(sumssParams.stepToPlot));
  kSummary.Row("Smoothing", kNumber, Whole(sumssParams.smoothing));
}

void PrintSumtTable() {
  PrintCurrentSettings(kSummary);
  BurninRows(kSummary);
  kSummary.Row("Nruns", kNumber, Whole(sumtParams.numRuns));
  kSummary.Row("Ntrees", kNumber, Whole(sumtParams.numTrees));
  // Without an ending the whole row is left out, as a null pointer must not be added to a string.
  if (const char* ending = TreeFileEnding()) {
    kSummary.Row("Filename", kName, sumtParams.sumtFileName + ending);
  }
  kSummary.Row("Minpartfreq", kNumber, Real(sumtParams.minPartFreq));
  kSummary.Row("Contype", "Halfcompat/Allcompat", sumtParams.sumtConType);
  kSummary.Row("Conformat", "Figtree/Simple",
               sumtParams.figtreeFormat ? std::string("Figtree") : "Simple");
  kSummary.Row("Outputname", kName, sumtParams.sumtOutfile + "<.parts etc>");
  kSummary.Row("Calctreeprobs", kYesNo, PrintYesNo(sumtParams.calcTreeprobs));
  kSummary.Row("Showtreeprobs", kYesNo, PrintYesNo(sumtParams.showSumtTrees));
  kSummary.Row("Hpd", kYesNo, PrintYesNo(sumtParams.HPD));
}

void PrintComparetreeTable() {
  PrintCurrentSettings(kSummary);
  BurninRows(kSummary);
  kSummary.Row("Minpartfreq", kNumber, Real(comptreeParams.minPartFreq));
  kSummary.Row("Filename1", kName, comptreeParams.filename1);
  kSummary.Row("Filename2", kName, comptreeParams.filename2);
  kSummary.Row("Outputname", kName, comptreeParams.outputName);
}

void PrintPlotTable() {
  // "Perfect/Consistentwith/All" has 26 characters, one more than the options column of kSummary
  // holds, so this table has a wider one.
  constexpr SettingsTable kPlot(16, 29, 60);
  PrintCurrentSettings(kPlot);
  BurninRows(kPlot);
  kPlot.Row("Filename", kName, plotParams.fileName);
  kPlot.Row("Parameter", kName, plotParams.parameter);
  kPlot.Row("Match", "Perfect/Consistentwith/All", plotParams.match);
}

}  // namespace kestrel
