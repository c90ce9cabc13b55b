/*
 * Compares the trees of two files and writes the results to a ".pairs" and a ".dists" file. The
 * options fill comptreeParams beforehand; DoCompareTree then opens the output files, reads both
 * samples into one ComparedTrees and passes that to the reports. The reports need trees from both
 * files, so the run ends with an error as soon as one of them can't be opened or read, or leaves
 * no trees after the burnin.
 */
#include "kestrel/summary/comparetree_command.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/overwrite_permission.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/summary/comparetree_report.hpp"
#include "kestrel/summary/sampled_trees.hpp"
#include "kestrel/summary/summary_file.hpp"
#include "kestrel/summary/summary_options.hpp"

namespace kestrel {
namespace {

// The field is a template argument, so one function serves the three names and the lambdas in the
// table need no capture. A name that fails the length check leaves the old one in place.
template <std::string ComptreeParams::*field>
Status StoreName(const std::string& text, const char* shown) {
  if (CheckNameLength(text) != NO_ERROR) return ERROR;
  comptreeParams.*field = text;
  PrintMessage("Setting comparetree %s to %s\n", shown, text.c_str());
  return NO_ERROR;
}

constexpr auto kOptions = std::to_array<ValueOption>({
    {"Filename1", kWholeWord,
     [](const std::string& text) {
       return StoreName<&ComptreeParams::filename1>(text, "filename 1");
     }},
    {"Filename2", kWholeWord,
     [](const std::string& text) {
       return StoreName<&ComptreeParams::filename2>(text, "filename 2");
     }},
    {"Outputname", kWholeWord,
     [](const std::string& text) {
       return StoreName<&ComptreeParams::outputName>(text, "output file");
     }},
    kPlainBurnin,
    {"Minpartfreq", kNumberValue,
     [](const std::string& text) { return StoreMinPartFreq(comptreeParams.minPartFreq, text); }},
});

struct ComptFiles {
  SummaryFile pairs;
  SummaryFile dists;
};

// Asks once for both files.
Status OpenComptFiles(ComptFiles& files) {
  const std::string pairsName = comptreeParams.outputName + ".pairs";
  const std::string distsName = comptreeParams.outputName + ".dists";
  const OverwritePermission permission;
  // Both names are tested before either file is opened for writing, so a refusal comes before
  // anything is touched. With noWarn set there is no test and no question.
  if (!settings.noWarn &&
      (TestOpenTextFileR(pairsName) != nullptr || TestOpenTextFileR(distsName) != nullptr)) {
    PrintMessage("There are previous compare results saved using the same filenames.\n");
    if (!MayReplaceResults()) {
      return Refuse(
          "Please specify a different output file name before running the comparetree command.\n");
    }
  }
  const Status status = files.pairs.Open(pairsName);
  return status == NO_ERROR ? files.dists.Open(distsName) : status;
}

void PrintIntention() {
  PrintMessage("Summarizing trees in files \"%s\" and \"%s\"\n", comptreeParams.filename1.c_str(),
               comptreeParams.filename2.c_str());
  if (chainParams.relBurnin) {
    // A fraction of 0.25 is shown as "25 %" and as "burninfrac=0.25".
    PrintMessage(
        "Using relative burnin ('relburnin=yes'), discarding the first %.0f %% ('burninfrac=%1.2f') "
        "of sampled trees\n",
        100.0 * chainParams.burninFrac, chainParams.burninFrac);
  } else {
    PrintMessage(
        "Using absolute burnin ('relburnin=no'), discarding the first %d ('burnin=%d') sampled "
        "trees\n",
        chainParams.burnin, chainParams.burnin);
  }
  PrintMessage("Writing statistics to file %s\n", comptreeParams.outputName.c_str());
  KestrelPrint("\n");
  PrintMessage("Tree reading status:\n\n");
}

Status ReadBothFiles(ComparedTrees& compared) {
  PrintMessage("Examining files ...\n");
  std::array<TreeFile, 2> files;
  // Both files are opened before any tree is read, because the progress ruler needs the total
  // number of trees.
  if (files[0].Open(comptreeParams.filename1) != NO_ERROR) return ERROR;
  if (files[1].Open(comptreeParams.filename2) != NO_ERROR) return ERROR;
  compared.trees.mayDifferInBranches = YES;
  PrintIntention();
  ReadingStatus status(files[0].NumTrees() + files[1].NumTrees());
  status.PrintRuler();
  // Trees in the files already finished, the discarded ones included, to match the total given to
  // ReadingStatus. After a first file of 100 trees the second goes on from 100.
  int numRead = 0;
  for (int i = 0; i < 2; ++i) {
    // An absolute burnin can exceed the number of trees: 500 becomes 100 for a file of 100 trees.
    // Nothing is sampled then, and the check for empty samples below refuses the file.
    const int burnin = std::min(BurninOf(files[i].NumTrees()), files[i].NumTrees());
    // Files each sampled tree under the number of its file, 0 or 1, while both files share the
    // tables in compared.trees.
    const auto take = [&](const PolyTree& tree) { compared.Add(tree, i); };
    if (ReadSampledTrees(files[i], burnin, numRead, compared.trees, status, take) != NO_ERROR) {
      return ERROR;
    }
    if (compared.samples[i].empty()) return Refuse("No trees read in\n");
    numRead += files[i].NumTrees();
    compared.burnin = burnin;
  }
  status.Complete();
  for (int i = 0; i < 2; ++i) {
    PrintMessage("Read %d trees from last tree block of file \"%s\" (sampling %d of them)\n",
                 files[i].NumTrees(), files[i].Name().c_str(), compared.NumSampled(i));
  }
  return NO_ERROR;
}

}  // namespace

Status DoCompareTreeParm(std::string_view parmName, const std::string& tkn) {
  return TakeSummaryOption(kOptions, parmName, tkn);
}

Status DoCompareTree() {
  // The other processes of a parallel run have nothing to do here and report success at once.
  if (!IsRoot()) return NO_ERROR;
  if (!taxa.isTaxsetDef) {
    return Refuse(
        "A matrix or set of taxon labels must be specified before comparetree can be used\n");
  }
  ComptFiles files;
  // Comes before the reading, so a user who won't replace old results doesn't wait for the trees
  // first.
  if (OpenComptFiles(files) != NO_ERROR) return ERROR;
  ComparedTrees compared;
  if (ReadBothFiles(compared) != NO_ERROR) return ERROR;

  // A failure here doesn't stop the rest: the plot, the distances and their means still follow.
  // The status is kept for the end, where an error with the pairs file takes precedence over one
  // with the distances.
  const Status pairsWritten = files.pairs.Finish(PrintSplitPairs(compared));
  PrintBivariatePlot(compared);
  const Status distsWritten = files.dists.Finish(PrintTreeDistances(compared));
  PrintMeanDistances(compared);
  return pairsWritten == NO_ERROR ? distsWritten : pairsWritten;
}

}  // namespace kestrel
