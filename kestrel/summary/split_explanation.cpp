/*
 * Prints the help text that explains the split tables, followed by the numbered taxa. Two fixed
 * blocks of lines surround one line made at run time, which holds the current minPartFreq, and one
 * sentence runs from the first block through that line into the second. PrintExplanation takes the
 * lines one by one, a null entry standing for an empty line.
 */
#include <array>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/summary/split_statistics.hpp"

namespace kestrel {
namespace {

// The last line breaks off in mid-sentence and PrintSplitExplanation goes on with the formatted
// line, so nothing may be added at the end. The element type is named because null entries stand
// among the strings.
constexpr auto kWhatSplitsAre = std::to_array<const char*>({
    "In an unrooted tree, a taxon bipartition (split) is specified by removing a",
    "branch, thereby dividing the species into those to the left and those to the",
    "right of the branch. Here, taxa to one side of the removed branch are denoted",
    "'.' and those to the other side are denoted '*'. Specifically, the '.' symbol",
    "is used for the taxa on the same side as the outgroup.",
    nullptr,
    "In a rooted or clock tree, the tree is rooted using the model and not by",
    "reference to an outgroup. Each bipartition therefore corresponds to a clade,",
    "that is, a group that includes all the descendants of a particular branch in",
    "the tree.  Taxa that are included in each clade are denoted using '*', and",
    "taxa that are not included are denoted using the '.' symbol.",
    nullptr,
    "The output first includes a key to all the bipartitions with frequency larger",
    "or equual to (Minpartfreq) in at least one run. Minpartfreq is a paramiter to",
});
// Starts with the rest of the sentence about the table and ends with the heading for the taxa, so
// both ends must stay in place. Null and empty strings both look blank but take different paths in
// PrintExplanation.
constexpr auto kWhatTablesShow = std::to_array<const char*>({
    "with statistics for the informative bipartitions (those including at least",
    "two taxa), sorted from highest to lowest probability. For each bipartition,",
    "the table gives the number of times the partition or split was observed in all",
    "runs (#obs) and the posterior probability of the bipartition (Probab.), which",
    "is the same as the split frequency. If several runs are summarized, this is",
    "followed by the minimum split frequency (Min(s)), the maximum frequency",
    "(Max(s)), and the standard deviation of frequencies (Stddev(s)) across runs.",
    "The latter value should approach 0 for all bipartitions as MCMC runs converge.",
    nullptr,
    "This is followed by a table summarizing branch lengths, node heights (if a",
    "clock model was used) and relaxed clock parameters (if a relaxed clock model",
    "was used). The mean, variance, and 95 % credible interval are given for each",
    "of these parameters. If several runs are summarized, the potential scale",
    "reduction factor (PSRF) is also given; it should approach 1 as runs converge.",
    "Node heights will take calibration points into account, if such points were",
    "used in the analysis.",
    "",
    "Note that Stddev may be unreliable if the partition is not present in all",
    "runs (the last column indicates the number of runs that sampled the partition",
    "if more than one run is summarized). The PSRF is not calculated at all if",
    "the partition is not present in all runs.The PSRF is also sensitive to small",
    "sample sizes and it should only be considered a rough guide to convergence",
    "since some of the assumptions allowing one to interpret it as a true potential",
    "scale reduction factor are violated in Kestrel.",
    "",
    "List of taxa in bipartitions:",
    nullptr,
});

}  // namespace

void PrintSplitExplanation(const SampledTrees& trees) {
  PrintExplanation(nullptr);
  PrintExplanation("General explanation:");
  PrintExplanation(nullptr);
  for (const char* line : kWhatSplitsAre) PrintExplanation(line);
  // With minPartFreq 0.1 the text has 0.10 and is 74 characters long, which fits the 78 that
  // PrintExplanation pads to. The formatted string lives until the call is over, so its pointer
  // holds that long.
  PrintExplanation(
      common::Format("sumt command and currently it is set to %1.2lf.  This is followed by a "
                     "table",
                     sumtParams.minPartFreq)
          .c_str());
  for (const char* line : kWhatTablesShow) PrintExplanation(line);
  // Tips count from 1 here: taxon 3 is the third character of the patterns in the key.
  for (int i = 0; i < trees.numTaxa(); ++i) {
    PrintMessage("%4d -- %s\n", i + 1, trees.taxaNames[i].c_str());
  }
}

}  // namespace kestrel
