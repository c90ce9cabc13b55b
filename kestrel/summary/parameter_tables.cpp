/*
 * Turns samples into three tables, each printed on the screen and written to a file of its own:
 * parameters, model probabilities and marginal likelihoods. The public functions open their file
 * before they print the table, collect its text in a string while they print, and hand it to
 * SummaryFile::Finish at the end, whose status they return. Headers decide which table a column
 * belongs to, so the parameter and model tables don't share a column. With several runs the tables
 * get more columns or rows, and the headings, rules and rows must agree on that.
 */
#include "kestrel/summary/parameter_tables.hpp"

#include <algorithm>
#include <cmath>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/summary/model_indicators.hpp"
#include "kestrel/summary/summary_file.hpp"

namespace kestrel {
namespace {

using common::Format;

// At least one blank, so that a name as wide as its column still stands apart. The lower bound
// also matters because a negative count would become a huge length.
std::string Spaces(int count) { return std::string(std::max(count, 1), ' '); }
std::string Dashes(int count) { return std::string(std::max(count, 0), '-'); }

// What is left after the generation, the likelihood and the columns of model numbers. A header
// that is merely a prefix of "Gen" or "lnL" is still a parameter, as only kEqual rules it out.
bool IsParameter(const std::string& header) {
  return IsSame(header, "Gen") != kEqual && IsSame(header, "lnL") != kEqual &&
         ModelElementsOf(header).empty();
}

int NameWidth(const std::vector<std::string>& headers) {
  // Nine is the length of the heading "Parameter"; longer names widen the column.
  std::size_t width = 9;
  for (const std::string& header : headers) {
    if (IsParameter(header)) width = std::max(width, header.size());
  }
  return static_cast<int>(width);
}

// The heading is for the screen; PrintParamStats writes the one of the file. The blanks grow with
// the name column to keep the interval's title above Lower and Upper.
void PrintParameterHeading(int width, bool several) {
  KestrelPrint("\n");
  const std::string blanks = Spaces(width);
  if (sumpParams.hpd) {
    PrintMessage("%s                             95%% HPD Interval\n", blanks.c_str());
  } else {
    PrintMessage("%s                            95%% Cred. Interval\n", blanks.c_str());
  }
  PrintMessage("%s                           --------------------\n", blanks.c_str());
  PrintMessage("Parameter%s     Mean      Variance     Lower       Upper       Median    %s\n",
               Spaces(width - 9).c_str(), several ? "min ESS*  avg ESS    PSRF+ " : " ESS*");
}

void PrintParameterFooter(bool several) {
  if (several) {
    PrintMessage("* Convergence diagnostic (ESS = Estimated Sample Size); min and avg values\n");
    PrintMessage("  correspond to minimal and average ESS among runs. \n");
    PrintMessage("  ESS value below 100 may indicate that the parameter is undersampled. \n");
    PrintMessage("+ Convergence diagnostic (PSRF = Potential Scale Reduction Factor; Gelman\n");
    PrintMessage("  and Rubin, 1992) should approach 1.0 as runs converge.\n");
  } else {
    PrintMessage("* Convergence diagnostic (ESS = Estimated Sample Size); ESS value \n");
    PrintMessage("  below 100 may indicate that the parameter is undersampled. \n");
  }
  KestrelPrint("\n\n");
}

// Samples that are all equal have no sample size.
std::string ShownSize(KesFlt size) {
  // Both forms are ten characters wide, which keeps the columns behind them in place.
  return std::isnan(size) ? "        NA" : Format("  %8.2lf", size);
}
std::string FiledSize(KesFlt size) { return std::isnan(size) ? "NA" : KsPrintNum(size); }

// Replaces `screen` with one row but appends to `file`, which collects the whole table. The order
// of the values must match both headings. With a single run minESS serves as the ESS.
void AddParameter(const std::string& name, int width, const SummaryStats& stats, bool several,
                  std::string& screen, std::string& file) {
  screen = Format("%-*s %10.6lf  %10.6lf  %10.6lf  %10.6lf  %10.6lf", width, name.c_str(),
                  stats.mean, stats.variance, stats.lower, stats.upper, stats.median) +
           ShownSize(stats.minESS);
  file += name;
  for (const KesFlt value : {stats.mean, stats.variance, stats.lower, stats.upper, stats.median}) {
    file += '\t' + KsPrintNum(value);
  }
  file += '\t' + FiledSize(stats.minESS);
  if (several) {
    // A negative PSRF stands for none, and NaN fails the comparison too, so both are shown as NA.
    const bool hasPsrf = stats.PSRF >= 0.0;
    screen += ShownSize(stats.avgESS) + (hasPsrf ? Format("  %7.3lf", stats.PSRF) : "     NA   ");
    file += '\t' + FiledSize(stats.avgESS) + '\t' + (hasPsrf ? KsPrintNum(stats.PSRF) : "NA");
  }
  file += '\n';
}

// Share of a run's samples in each model, over the runs.
struct ModelFrequency {
  std::string name;
  KesFlt mean = 0.0;
  KesFlt deviation = 0.0;
  // The extremes start at the wrong ends of the range from 0 to 1, so the share of the first run
  // replaces both.
  KesFlt least = 1.0;
  KesFlt most = 0.0;
};

// Highest mean first. Models with equal means keep the order of their numbers because the sort is
// stable.
bool CompareModelProbs(const ModelFrequency& a, const ModelFrequency& b) { return a.mean > b.mean; }

// Counts the models in each run, turns the counts into shares and combines the shares over the
// runs, so that each run weighs the same whatever its length. A column without models gives an
// empty list. The result is sorted by falling mean, which PrintModelStats relies on.
std::vector<ModelFrequency> CountModels(const std::vector<std::string>& elements,
                                        const RunValues& runs) {
  std::vector<ModelFrequency> models(elements.size());
  std::vector<KesFlt> squares(elements.size());
  const KesFlt numRuns = static_cast<KesFlt>(runs.size());
  for (const std::span<const KesFlt> run : runs) {
    std::vector<int> counts(elements.size());
    for (const KesFlt value : run) {
      // The values are floating-point numbers, so 0.1 is added before the fraction is cut off:
      // 2.9999 counts as model 3, not 2. Numbers outside the list, and NaN, are not counted but
      // remain in the run's size, so the shares can then add up to less than 1.
      if (value > -0.1 && value + 0.1 < static_cast<KesFlt>(elements.size())) {
        ++counts[static_cast<std::size_t>(value + 0.1)];
      }
    }
    for (std::size_t i = 0; i < elements.size(); ++i) {
      const KesFlt share = counts[i] / static_cast<KesFlt>(run.size());
      models[i].mean += share / numRuns;
      squares[i] += share * share;
      models[i].least = std::min(models[i].least, share);
      models[i].most = std::max(models[i].most, share);
    }
  }
  for (std::size_t i = 0; i < elements.size(); ++i) {
    models[i].name = elements[i];
    // The sum of squared distances from the mean. Shares of 0.2 and 0.4 have the mean 0.3 and the
    // squares 0.04 + 0.16 = 0.2; 0.2 - 2 * 0.09 = 0.02, and the deviation is sqrt(0.02 / 1) =
    // 0.141.
    const KesFlt variance = squares[i] - models[i].mean * models[i].mean * numRuns;
    // A single run would divide by zero, and rounding can push the difference for equal shares
    // just below zero. The deviation stays 0 in both cases.
    if (runs.size() > 1 && variance > 0.0)
      models[i].deviation = std::sqrt(variance / (numRuns - 1));
  }
  std::ranges::stable_sort(models, CompareModelProbs);
  return models;
}

// The 2 is for the brackets: "aamodel[Mtrev]" takes 7 + 5 + 2 = 14. A width of 0 means that no
// column holds models, and PrintModelStats stops on it.
int LabelWidth(const std::vector<std::string>& headers) {
  std::size_t width = 0;
  for (const std::string& header : headers) {
    for (const std::string& element : ModelElementsOf(header)) {
      width = std::max(width, header.size() + element.size() + 2);
    }
  }
  return static_cast<int>(width);
}

void PrintModelHeading(int width, bool several) {
  // "Model" fills the first five characters of the label column.
  const std::string blanks = Spaces(width - 5);
  if (several) {
    PrintMessage("     %s        Posterior      Standard         Min.           Max.   \n",
                 blanks.c_str());
    PrintMessage("Model%s       Probability     Deviation     Probability    Probability\n",
                 blanks.c_str());
  } else {
    PrintMessage("     %s        Posterior\n", blanks.c_str());
    PrintMessage("Model%s       Probability\n", blanks.c_str());
  }
}

// Unlike AddParameter it prints its row itself; only the file's text goes back to the caller.
// Deviation, minimum and maximum compare runs, so they are left out for one run.
void AddModel(const std::string& label, int width, const ModelFrequency& model, bool several,
              std::string& file) {
  const std::string start = Format("%-*s          %1.3lf", width, label.c_str(), model.mean);
  file += label + '\t' + KsPrintNum(model.mean);
  if (several) {
    PrintMessage("%s          %1.3lf          %1.3lf          %1.3lf\n", start.c_str(),
                 model.deviation, model.least, model.most);
    for (const KesFlt value : {model.deviation, model.least, model.most}) {
      file += '\t' + KsPrintNum(value);
    }
  } else {
    PrintMessage("%s\n", start.c_str());
  }
  file += '\n';
}

struct MarginalLnL {
  KesFlt arithmetic = 0.0;
  KesFlt harmonic = 0.0;
  bool isWhole = YES;  // no value was too extreme
};

// An error from the means doesn't end the summary. It is kept as a flag, which later adds a star
// on the screen and a "yes" in the file.
MarginalLnL MarginalOf(std::span<const KesFlt> lnL) {
  MarginalLnL marginal;
  marginal.isWhole =
      HarmonicArithmeticMeanOnLogs(lnL, marginal.arithmetic, marginal.harmonic) == NO_ERROR;
  return marginal;
}

std::string ShownMeans(const MarginalLnL& marginal) {
  // " *" takes the place of two blanks, so starred and plain rows line up.
  return Format(marginal.isWhole ? "%9.2lf        %9.2lf" : "%9.2lf *      %9.2lf *",
                marginal.arithmetic, marginal.harmonic);
}
// The file's column asks whether values were discarded, the opposite of isWhole. The line break is
// included, so a caller may put a run number in front but nothing behind.
std::string FiledMeans(const MarginalLnL& marginal) {
  return KsPrintNum(marginal.arithmetic) + '\t' + KsPrintNum(marginal.harmonic) + '\t' +
         (marginal.isWhole ? "no\n" : "yes\n");
}

void PrintOneMarginal(const std::string& outputName, const MarginalLnL& marginal) {
  KestrelPrint("\n");
  PrintMessage("Estimated marginal likelihoods for run sampled in file \"%s.p\":\n",
               sumpParams.fileName.c_str());
  PrintMessage("   (Use the harmonic mean for Bayes factor comparisons of models)\n");
  PrintMessage("   (Values are saved to the file %s.lstat)\n\n", outputName.c_str());
  PrintMessage("Arithmetic mean   Harmonic mean\n");
  PrintMessage("--------------------------------\n");
  PrintMessage("  %s\n", ShownMeans(marginal).c_str());
  PrintMessage("--------------------------------\n");
}

// The file names in the text follow the pattern of several runs, with ".run1" and so on, while
// PrintOneMarginal names the file without a run number.
void PrintMarginals(const std::string& outputName, const std::vector<MarginalLnL>& runs,
                    const MarginalLnL& total) {
  const char* const name = sumpParams.fileName.c_str();
  KestrelPrint("\n");
  PrintMessage("Estimated marginal likelihoods for runs sampled in files\n");
  if (runs.size() == 2) {
    PrintMessage("   \"%s.run1.p\" and \"%s.run2.p\":\n", name, name);
  } else {
    PrintMessage("   \"%s.run1.p\", \"%s.run2.p\", etc:\n", name, name);
  }
  PrintMessage("   (Use the harmonic mean for Bayes factor comparisons of models)\n\n");
  PrintMessage("   (Values are saved to the file %s.lstat)\n\n", outputName.c_str());
  PrintMessage("Run   Arithmetic mean   Harmonic mean\n");
  PrintMessage("--------------------------------------\n");
  for (std::size_t run = 0; run < runs.size(); ++run) {
    PrintMessage("%3d     %s\n", static_cast<int>(run) + 1, ShownMeans(runs[run]).c_str());
  }
  PrintMessage("--------------------------------------\n");
  PrintMessage("TOTAL   %s\n", ShownMeans(total).c_str());
  PrintMessage("--------------------------------------\n");
}

}  // namespace

// Picks `count` neighbouring runs: first = 2 and count = 2 give the runs 2 and 3, counted from 0.
// The spans only refer to the values, so the samples must outlive the result.
RunValues SummarizedRuns::Values(int column) const {
  RunValues values;
  for (int run = first; run < first + count; ++run) values.push_back(samples.Column(column, run));
  return values;
}

Status PrintParamStats(const std::string& outputName, const SummarizedRuns& runs) {
  SummaryFile file;
  if (file.Open(outputName + ".pstat") != NO_ERROR) return ERROR;
  const std::vector<std::string>& headers = runs.samples.headers;
  const int width = NameWidth(headers);
  const bool several = runs.count > 1;
  // A row takes width + 69 characters: the name, a blank, a number of 10, four of 12 and the ESS
  // of 10. Several runs add 19, which is 10 for the average ESS and 9 for the PSRF. A width of 9
  // thus gives 79 or 98 dashes.
  const std::string rule = Dashes(width + 1 + 69 + (several ? 19 : 0));
  PrintParameterHeading(width, several);
  PrintMessage("%s\n", rule.c_str());
  // The names here must stay in the order in which AddParameter appends its values.
  std::string text = "Parameter\tMean\tVariance\tLower\tUpper\tMedian\t";
  text += several ? "minESS\tavgESS\tPSRF\n" : "ESS\n";
  for (std::size_t i = 0; i < headers.size(); ++i) {
    if (!IsParameter(headers[i])) continue;
    const SummaryStats stats = GetSummary(runs.Values(static_cast<int>(i)), sumpParams.hpd);
    std::string row;
    AddParameter(headers[i], width, stats, several, row, text);
    PrintMessage("%s\n", row.c_str());
  }
  PrintMessage("%s\n", rule.c_str());
  PrintParameterFooter(several);
  return file.Finish(text);
}

Status PrintModelStats(const std::string& outputName, const SummarizedRuns& runs) {
  const std::vector<std::string>& headers = runs.samples.headers;
  const int width = LabelWidth(headers);
  // Leaves before the file is opened, so samples without model columns give no ".mstat" file.
  if (width == 0) return NO_ERROR;
  const bool several = runs.count > 1;
  PrintMessage("Model probabilities above %1.3lf\n", sumpParams.minProb);
  PrintMessage("Estimates saved to file \"%s.mstat\".\n", outputName.c_str());
  SummaryFile file;
  if (file.Open(outputName + ".mstat") != NO_ERROR) return ERROR;
  KestrelPrint("\n");
  // The 45 dashes between the two cases are three more columns of 15 characters, ten blanks and a
  // number such as 0.889.
  const std::string rule = Dashes(width + (several ? 63 : 18));
  PrintModelHeading(width, several);
  PrintMessage("%s\n", rule.c_str());
  std::string text = "\n\nModel\tProbability";
  text += several ? "\tStd_dev\tMin_prob\tMax_prob\n" : "\n";
  for (std::size_t i = 0; i < headers.size(); ++i) {
    const std::vector<std::string>& elements = ModelElementsOf(headers[i]);
    for (const ModelFrequency& model : CountModels(elements, runs.Values(static_cast<int>(i)))) {
      // The models come sorted, so the first one that isn't above the limit ends the list, on the
      // screen and in the file. A mean equal to the limit is left out as well.
      if (!(model.mean > sumpParams.minProb)) break;
      AddModel(headers[i] + '[' + model.name + ']', width, model, several, text);
    }
  }
  PrintMessage("%s\n\n", rule.c_str());
  return file.Finish(text);
}

// Expects one span of log likelihoods for each run. A single run gets a short table; otherwise the
// file has a column for the run and a last row "all".
Status PrintMarginalLikelihoods(const std::string& outputName, const RunValues& lnL) {
  SummaryFile file;
  if (file.Open(outputName + ".lstat") != NO_ERROR) return ERROR;
  std::vector<MarginalLnL> runs;
  // The total is computed from the samples of all runs together, not from the means of the runs,
  // so a longer run weighs more in it.
  std::vector<KesFlt> pool;
  for (const std::span<const KesFlt> run : lnL) {
    runs.push_back(MarginalOf(run));
    pool.insert(pool.end(), run.begin(), run.end());
  }
  const MarginalLnL total = MarginalOf(pool);

  std::string text = "arithmetic_mean\tharmonic_mean\tvalues_discarded\n";
  if (runs.size() == 1) {
    PrintOneMarginal(outputName, runs[0]);
    text += FiledMeans(runs[0]);
  } else {
    PrintMarginals(outputName, runs, total);
    text = "run\t" + text;
    for (std::size_t run = 0; run < runs.size(); ++run) {
      text += Format("%d\t", static_cast<int>(run) + 1) + FiledMeans(runs[run]);
    }
    text += "all\t" + FiledMeans(total);
  }
  // The note explains the stars, so it is due as soon as one run or the total has one.
  const bool isWhole = total.isWhole && std::ranges::all_of(runs, [](const MarginalLnL& run) {
                         return run.isWhole;
                       });
  if (!isWhole) {
    PrintMessage("* These estimates may be unreliable because \n");
    PrintMessage("  some extreme values were excluded\n\n");
  } else {
    KestrelPrint("\n");
  }
  return file.Finish(text);
}

}  // namespace kestrel
