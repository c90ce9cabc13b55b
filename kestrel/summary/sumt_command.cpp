/*
 * Carries out the sumt command and stores its options. DoSumtParm takes one option at a time
 * through kOptions into the shared sumtParams, and DoSumt later works from what is stored there.
 * For each tree parameter, SummarizeTree opens one file per run, counts splits and topologies in a
 * single pass over the trees, and only then opens the output files and prints. Samples that can't
 * be used are therefore refused before that parameter's output files are opened.
 */
#include "kestrel/summary/sumt_command.hpp"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/overwrite_permission.hpp"
#include "kestrel/samples/tree_files.hpp"
#include "kestrel/summary/consensus_trees.hpp"
#include "kestrel/summary/sample_origin.hpp"
#include "kestrel/summary/split_statistics.hpp"
#include "kestrel/summary/summary_options.hpp"
#include "kestrel/summary/sumt_files.hpp"
#include "kestrel/summary/tree_probabilities.hpp"
#include "kestrel/summary/tree_summary.hpp"
#include "kestrel/trees/packed_trees.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

// Both the options and the command ask this first, so without a matrix not even an option can be
// stored.
Status CheckMatrix() {
  if (characters.defMatrix) return NO_ERROR;
  return Refuse("A matrix must be specified before sumt can be used\n");
}

// The tree files of one tree parameter, one for each run.
Status OpenTreeFiles(int treeNo, std::vector<TreeFile>& files) {
  const int numRuns = sumtParams.numRuns;
  const int numTrees = sumtParams.numTrees;
  const std::string ofTree = numTrees > 1 ? " for tree " + std::to_string(treeNo + 1) : "";
  PrintMessage("Examining %sfile%s ...\n", numRuns > 1 ? "first " : "", ofTree.c_str());
  for (int run = 0; run < numRuns; ++run) {
    // The reference holds only until the next emplace_back, which may move the files, so each run
    // fetches its own.
    TreeFile& file = files.emplace_back();
    const std::string name = TreeFileName(sumtParams.sumtFileName, treeNo, numTrees, run, numRuns);
    if (run == 0) {
      // The first run stands for all runs in this check, and the notice below is limited further
      // to the first tree parameter, so it comes at most once per command.
      if (RefuseStepSamples(sumtParams.sumtFileName, name) != NO_ERROR) return ERROR;
      if (treeNo == 0) TellOfNewerSamples(sumtParams.sumtFileName, name);
    }
    if (file.Open(name) != NO_ERROR) return ERROR;
    const int count = file.NumTrees();
    // The first file is compared with itself and passes. Later files must match it, since
    // ReadTrees applies the first file's count and burn-in to every run.
    if (count != files[0].NumTrees()) {
      return Refuse("Found %d trees in first file but %d trees in file \"%s\"\n",
                    files[0].NumTrees(), count, name.c_str());
    }
    if (run > 0) continue;
    // A burn-in equal to the count gets through here and is refused in ReadTrees, when no tree is
    // left. With one tree in the file, burnin=2 stops here and burnin=1 stops there.
    if (BurninOf(count) > count) {
      PrintMessage(
          "No trees are sampled as the burnin exceeds the number of trees in last block\n");
      return Refuse("Try setting burnin to a number less than %d\n", count);
    }
    if (file.NumTreeBlocks() == 1) {
      PrintMessage("Found one tree block in file \"%s\" with %d trees in last block\n",
                   name.c_str(), count);
    } else {
      PrintMessage("Found %d tree blocks in file \"%s\" with %d trees in last block\n",
                   file.NumTreeBlocks(), name.c_str(), count);
      PrintMessage("Only the %d trees in last tree block will be summarized\n", count);
    }
    if (numRuns > 1) {
      PrintMessage("Expecting the same number of trees in the last tree block of all files\n");
    }
  }
  return NO_ERROR;
}

// Such a tree can't be packed, but its splits tell it from all others.
void CountUnresolved(const PolyTree& tree, TreeSummary& summary) {
  std::vector<BitSet> splits;
  for (const PolyNode* node : tree.intDownPass) {
    splits.emplace_back(node->split.begin(), node->split.end());
  }
  // Nodes of equal trees can come in different orders. Without sorting, one topology could get
  // several keys and be counted as several.
  std::ranges::sort(splits);
  BitSet key = {~BitsLong{0}};  // no packed tree starts with it
  for (const BitSet& split : splits) key.insert(key.end(), split.begin(), split.end());
  // Add gives the number of the topology, which leads to its example tree. The example is null
  // only the first time, and then a copy of the tree is kept, because a key made of splits can't
  // be unpacked into a tree as a stored order can.
  PolyTreePtr& example = summary.unresolved[summary.topologies.Add(key, 0)];
  if (example != nullptr) return;
  example = AllocatePolyTree(summary.trees.numTaxa());
  CopyToPolyTreeFromPolyTree(*example, tree);
}

// Resolved trees are counted by their packed order and all others by their list of splits, both in
// the same set of topologies, so their frequencies can be compared.
void CountTopology(const PolyTree& tree, TreeSummary& summary) {
  const int basalBranches = tree.isRooted ? 2 : 3;
  // Tells whether each inner node splits in two, apart from the three branches at the base of an
  // unrooted tree. With five taxa, a resolved unrooted tree has 3 inner nodes and 8 nodes in all,
  // and 2 * 3 + 3 - 1 = 8. The tree (1,2,3,(4,5)) has 2 inner nodes and 7 in all, but the formula
  // gives 6, so it counts as unresolved.
  if (tree.nNodes != 2 * tree.nIntNodes + basalBranches - 1) return CountUnresolved(tree, summary);
  std::vector<int> order(summary.trees.orderLen());
  if (tree.isRooted) {
    StoreRPolyTopology(tree, order);
  } else {
    StoreUPolyTopology(tree, order);
  }
  // Each number of the order becomes one word of the key. The word of ones at the head of an
  // unresolved key keeps the two kinds apart.
  summary.topologies.Add(BitSet(order.begin(), order.end()), 0);
}

// Needs files that OpenTreeFiles has accepted, because the count and the burn-in of the first one
// are used for all. On success the summary holds the counts of all runs together with the number
// sampled from each.
Status ReadTrees(int treeNo, std::vector<TreeFile>& files, TreeSummary& summary) {
  const int numRuns = summary.numRuns;
  const int numInFile = files[0].NumTrees();
  const int burnin = BurninOf(numInFile);
  KestrelPrint("\n");
  if (sumtParams.numTrees > 1) {
    PrintMessage("Tree reading status for tree %d:\n\n", treeNo + 1);
  } else {
    PrintMessage("Tree reading status:\n\n");
  }
  // Progress is measured over the trees of all runs, burn-in included. With two runs of 4 trees
  // the total is 8, and the second run starts at 4.
  ReadingStatus status(numInFile * numRuns);
  status.PrintRuler();
  for (int run = 0; run < numRuns; ++run) {
    // Each tree goes into both counts as it is read, with its run noted for the splits only.
    // Topologies are pooled over the runs.
    const auto take = [&](const PolyTree& tree) {
      summary.splits.Add(tree, summary.trees, run);
      CountTopology(tree, summary);
    };
    if (ReadSampledTrees(files[run], burnin, run * numInFile, summary.trees, status, take) !=
        NO_ERROR) {
      return ERROR;
    }
  }
  status.Complete();
  // This is the number for one run. Two files of 4 trees with a burn-in of 1 give 3 here, and 6
  // trees sampled in all.
  summary.numSampled = numInFile - burnin;
  summary.paramName = files[0].ParamName();
  if (summary.numSampled == 0) return Refuse("No trees read in\n");
  if (treeNo == 0) PrintSumtTaxaInfo(summary.trees);
  if (numRuns == 1) {
    PrintMessage("Read %d trees from last tree block (sampling %d of them)\n", numInFile,
                 summary.numSampled);
  } else {
    PrintMessage("Read a total of %d trees in %d files (sampling %d of them)\n",
                 numInFile * numRuns, numRuns, summary.numTreesSampled());
    PrintMessage("   (Each file contained %d trees of which %d were sampled)\n", numInFile,
                 summary.numSampled);
  }
  return NO_ERROR;
}

// From three runs on, only the first two names and the last are shown. With several tree
// parameters the number goes before the run, as in x.tree1.run1.t.
void PrintIntention(int treeNo) {
  std::string name = sumtParams.sumtFileName;
  if (sumtParams.numTrees > 1) name += ".tree" + std::to_string(treeNo + 1);
  const char* const base = name.c_str();
  if (sumtParams.numRuns == 1) {
    PrintMessage("Summarizing trees in file \"%s.t\"\n", base);
  } else if (sumtParams.numRuns == 2) {
    PrintMessage("Summarizing trees in files \"%s.run1.t\" and \"%s.run2.t\"\n", base, base);
  } else {
    PrintMessage("Summarizing trees in files \"%s.run1.t\", \"%s.run2.t\",...,\"%s.run%d.t\"\n",
                 base, base, base, sumtParams.numRuns);
  }
  PrintBurnin("sampled trees");
  PrintMessage("Writing statistics to files %s.<parts|tstat|vstat|trprobs|con>\n",
               sumtParams.sumtOutfile.c_str());
}

// While it lives, trees are drawn with the names and the outgroup of the samples.
class DrawnTaxa {
 public:
  // Each exchange puts the new value in place and keeps the old one in a single step, for the
  // destructor to put back on whichever way the scope is left.
  DrawnTaxa(const TranslateTable& table, int outgroup)
      : table_(std::exchange(translateTable, table)),
        outgroup_(std::exchange(localTaxa.localOutGroup, outgroup)) {}
  ~DrawnTaxa() {
    translateTable = std::move(table_);
    localTaxa.localOutGroup = outgroup_;
  }
  // A copy would put the old values back a second time, perhaps after others had been set.
  DrawnTaxa(const DrawnTaxa&) = delete;
  DrawnTaxa& operator=(const DrawnTaxa&) = delete;

 private:
  TranslateTable table_;
  int outgroup_;
};

// The switches table and summary guard only the headings here. PrintSplitStatistics is called in
// any case and gets the files along with the listed splits, and those same splits are used again
// for the branch lengths.
Status PrintSummaries(int treeNo, const TreeSummary& summary, const SumtFiles& files) {
  if (treeNo == 0 && sumtParams.table) PrintSplitExplanation(summary.trees);
  if (sumtParams.numTrees > 1 && (sumtParams.table || sumtParams.summary)) {
    KestrelPrint("\n\n");
    PrintMessage("Results for tree number %d\n", treeNo + 1);
    PrintMessage("==========================\n\n");
  }
  const std::vector<int> listed = ListSplits(summary);
  PrintSplitStatistics(summary, listed, treeNo, files);
  if (sumtParams.showConsensus && ConTree(summary, files.fpCon.get()) != NO_ERROR) return ERROR;
  // Without Calctreeprobs the file passed here is null, because OpenSumtFiles leaves it unopened.
  if (TreeProb(summary, files.fpTrees.get()) != NO_ERROR) return ERROR;
  if (!sumtParams.printBrLens) return NO_ERROR;
  // Only the trees themselves show whether they have lengths, so this refusal comes after the
  // other results have been printed.
  if (!summary.trees.brlensDef) return Refuse("The trees have no branch lengths to print\n");
  return PrintBrlensToFile(summary, listed, treeNo);
}

// The order matters: all trees are read before any output file is opened, so a bad sample or a
// burn-in that leaves nothing doesn't cost the user earlier results.
Status SummarizeTree(int treeNo, const OverwritePermission& permission) {
  PrintIntention(treeNo);
  std::vector<TreeFile> treeFiles;
  TreeSummary summary(sumtParams.numRuns);
  if (OpenTreeFiles(treeNo, treeFiles) != NO_ERROR) return ERROR;
  if (ReadTrees(treeNo, treeFiles, summary) != NO_ERROR) return ERROR;
  SumtFiles files;
  if (OpenSumtFiles(treeNo, files) != NO_ERROR) return ERROR;
  // Tree parameters count from 0, so with three of them the permission ends at treeNo 2, after the
  // last set has been opened.
  if (treeNo + 1 == sumtParams.numTrees) permission.End();
  // The first run's table of names serves for all runs. The object must live through
  // PrintSummaries, which draws the trees.
  const DrawnTaxa drawn(treeFiles[0].Translation(), summary.trees.localOutGroup);
  const Status printed = PrintSummaries(treeNo, summary, files);
  // The files are closed even when printing has failed. An error in printing is returned first,
  // and otherwise one in closing still makes the command fail.
  const Status closed = CloseSumtFiles(treeNo, files);
  return printed == NO_ERROR ? closed : printed;
}

// Each entry joins an option's name and the kind of value it takes with a function that checks the
// text and stores it in sumtParams. The functions capture nothing, so the table can be a constant.
constexpr auto kOptions = std::to_array<ValueOption>({
    {"Filename", kWholeWord,
     [](const std::string& text) {
       if (CheckNameLength(text) != NO_ERROR) return ERROR;
       // The output name follows the file name, so Outputname has to be given after Filename to
       // have an effect.
       sumtParams.sumtFileName = sumtParams.sumtOutfile = text;
       PrintMessage("Setting sumt filename and outputname to %s\n", text.c_str());
       return NO_ERROR;
     }},
    {"Outputname", kWholeWord,
     [](const std::string& text) {
       if (CheckNameLength(text) != NO_ERROR) return ERROR;
       sumtParams.sumtOutfile = text;
       PrintMessage("Setting sumt output file name to \"%s\"\n", text.c_str());
       return NO_ERROR;
     }},
    {"Nruns", kNumberValue,
     [](const std::string& text) { return StoreNumRuns(sumtParams.numRuns, text, "sumt"); }},
    {"Ntrees", kNumberValue,
     [](const std::string& text) {
       const std::optional<int> number = WholeNumber(text);
       if (!number) return ERROR;
       // With 0 the loop in DoSumt would do nothing and still report success.
       if (*number < 1) return Refuse("Ntrees must be at least 1\n");
       sumtParams.numTrees = *number;
       PrintMessage("Setting sumt ntrees to %d\n", *number);
       return NO_ERROR;
     }},
    {"Contype", kWordValue,
     [](const std::string& text) {
       std::string value;
       if (IsArgValid(text, value) != NO_ERROR) return NO_ERROR;
       sumtParams.sumtConType = value;
       PrintMessage("Setting sumt contype to %s\n", value.c_str());
       return NO_ERROR;
     }},
    {"Conformat", kWordValue,
     [](const std::string& text) {
       std::string value;
       if (IsArgValid(text, value) != NO_ERROR) return ERROR;
       // The comparison is with the spelling IsArgValid hands back, not with the user's text. Any
       // other accepted value, such as the simple format, turns the FigTree format off.
       sumtParams.figtreeFormat = value == "Figtree";
       PrintMessage("Setting sumt conformat to %s\n", value.c_str());
       return NO_ERROR;
     }},
    {"Calctreeprobs", kWordValue,
     [](const std::string& text) {
       return StoreFlag(
           sumtParams.calcTreeprobs, text,
           {"calctreeprobs", "Setting calctreeprobs to yes", "Setting calctreeprobs to no"});
     }},
    {"Showtreeprobs", kWordValue,
     [](const std::string& text) {
       return StoreFlag(
           sumtParams.showSumtTrees, text,
           {"showtreeprobs", "Setting showtreeprobs to yes", "Setting showtreeprobs to no"});
     }},
    {"Hpd", kWordValue,
     [](const std::string& text) {
       return StoreFlag(sumtParams.HPD, text,
                        {"Hpd", "Reporting 95 % region of Highest Posterior Density (HPD).",
                         "Reporting median interval containing 95 % of values."});
     }},
    {"Printbrlens", kWordValue,
     [](const std::string& text) {
       return StoreFlag(sumtParams.printBrLens, text,
                        {"printbrlens", "Setting printbrlens to yes", "Setting printbrlens to no"});
     }},
    {"Brlensgeq", kNumberValue,
     [](const std::string& text) {
       const std::optional<KesFlt> number = RealNumber(text);
       if (!number) return ERROR;
       sumtParams.brlensFreqDisplay = *number;
       PrintMessage("Printing branch lengths to file for partitions with probability >= %lf\n",
                    *number);
       return NO_ERROR;
     }},
    {"Ordertaxa", kWordValue,
     [](const std::string& text) {
       return StoreFlag(sumtParams.orderTaxa, text,
                        {"ordertaxa", "Setting ordertaxa to yes", "Setting ordertaxa to no"});
     }},
    {"Table", kWordValue,
     [](const std::string& text) {
       // Table, Summary and Consensus are the switches DoSumt looks at before it starts; at least
       // one has to stay on.
       return StoreFlag(sumtParams.table, text,
                        {"Table (valid arguments are 'yes' and 'no')",
                         "Setting sumt to compute table of partition frequencies",
                         "Setting sumt not to compute table of partition frequencies"});
     }},
    {"Summary", kWordValue,
     [](const std::string& text) {
       return StoreFlag(
           sumtParams.summary, text,
           {"'Summary' (valid arguments are 'yes' and 'no')", "Setting sumt to summary statistics",
            "Setting sumt not to compute summary statistics"});
     }},
    {"Consensus", kWordValue,
     [](const std::string& text) {
       return StoreFlag(
           sumtParams.showConsensus, text,
           {"Consensus (valid arguments are 'yes' and 'no')",
            "Setting sumt to show consensus trees", "Setting sumt not to show consensus trees"});
     }},
    {"Minpartfreq", kNumberValue,
     [](const std::string& text) { return StoreMinPartFreq(sumtParams.minPartFreq, text); }},
});

}  // namespace

Status DoSumtParm(std::string_view parmName, const std::string& tkn) {
  if (CheckMatrix() != NO_ERROR) return ERROR;
  return TakeSummaryOption(kOptions, parmName, tkn);
}

// Only the root process reads and writes. The others return success at once, before any check.
Status DoSumt() {
  if (!IsRoot()) return NO_ERROR;
  if (CheckMatrix() != NO_ERROR) return ERROR;
  // Printbrlens or Calctreeprobs alone doesn't count as something to do. The refusal comes before
  // any file is touched.
  if (!sumtParams.table && !sumtParams.summary && !sumtParams.showConsensus) {
    return Refuse("Nothing to do, all output parameters (Table, Summary, Consensus) set to 'NO'\n");
  }
  const OverwritePermission permission;  // until the last files are open
  for (int treeNo = 0; treeNo < sumtParams.numTrees; ++treeNo) {
    // The first failure ends the command, while the files of tree parameters already finished stay
    // as they are.
    if (SummarizeTree(treeNo, permission) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
