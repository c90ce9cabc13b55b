/*
 * Turns the current tree into Newick text and puts it into the files named by the global runFiles.
 * WriteWhole replaces a file, for results and checkpoints, while AppendResult adds to one that
 * collects trees or log lines. The analysis mode and the bootstrap seeds decide whether a call
 * writes at all, so callers needn't check that first.
 */
#include "tarpan/reports/result_files.hpp"

#include <cassert>
#include <cstdio>
#include <string>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_writer.hpp"

namespace tarpan {
namespace {

// Each of several searches has files of its own.
std::string PathOfRun(const std::string& path, const treeInstance& tr, const analysisDef& adef) {
  // With two runs, "result" becomes "result.RUN.0" and "result.RUN.1". A single run keeps the
  // plain name.
  return adef.numberOfRuns > 1 ? common::Format("%s.RUN.%d", path.c_str(), tr.currentRun) : path;
}

std::string WriteTopology(const treeInstance& tr, bool finalOutput) {
  return Tree2String(tr, tr.start->back, {.finalOutput = finalOutput});
}

std::string WriteLengths(const treeInstance& tr, bool finalOutput) {
  return Tree2String(tr, tr.start->back,
                     {.withLengths = true, .finalOutput = finalOutput, .perGene = ALL_BRANCH_SETS});
}

}  // namespace

void printResult(const treeInstance& tr, const analysisDef& adef, bool finalOutput) {
  std::string path = runFiles.resultFileName;
  switch (TraitsOf(adef).resultFile) {
    case ResultFile::kNone:
      // Refuse ends the run by an exception, so control doesn't fall into the next case.
      Refuse("FATAL ERROR call to printResult from undefined STATE %d\n", adef.mode);
    case ResultFile::kUnwanted:
      return;
    case ResultFile::kTree:
      break;
    case ResultFile::kSearch:
      // Standard bootstrap trees belong in the bootstrap file and must not overwrite the result of
      // a search.
      if (adef.boot != 0) return;
      path = PathOfRun(path, tr, adef);
      // Lengths under CAT can't be compared with others.
      if (!finalOutput || tr.rateHetModel == CAT) {
        WriteWhole(path, WriteTopology(tr, finalOutput));
        return;
      }
  }
  // Reached by final trees of a search under a gamma model, and by kTree whether the output is
  // final or not.
  WriteWhole(path, WriteLengths(tr, finalOutput));
  if (adef.perGeneBranchLengths) printTreePerGene(tr, adef, path, false);
}

void printBootstrapResult(const treeInstance& tr, const analysisDef& adef, bool finalOutput) {
  // Either kind of bootstrap will do, standard (boot) or rapid (rapidBootstrapSeed). A call
  // outside both ends the run.
  if (adef.mode != ML_SEARCH || (adef.boot == 0 && adef.rapidBootstrapSeed == 0)) {
    Refuse("FATAL ERROR in  printBootstrapResult\n");
  }
  if (!adef.bootstrapBranchLengths) {
    AppendResult(runFiles.bootstrapFileName, WriteTopology(tr, finalOutput));
    return;
  }
  AppendResult(runFiles.bootstrapFileName, WriteLengths(tr, finalOutput));
  if (adef.perGeneBranchLengths) printTreePerGene(tr, adef, runFiles.bootstrapFileName, true);
}

void printBipartitionResult(const treeInstance& tr, const analysisDef& /*adef*/, bool finalOutput) {
  // Both calls append, so a second call adds a tree to each file and doesn't replace the first.
  AppendResult(runFiles.bipartitionsFileName,
               Tree2String(tr, tr.start->back, {.rellTree = true, .finalOutput = finalOutput}));
  AppendResult(
      runFiles.bipartitionsFileNameBranchLabels,
      Tree2String(tr, tr.start->back, {.finalOutput = finalOutput, .branchLabelSupport = true}));
}

void printStartingTree(const treeInstance& tr, const analysisDef& adef, bool finalOutput) {
  if (adef.boot != 0) return;
  const std::string& path =
      adef.randomStartingTree ? runFiles.randomFileName : runFiles.permFileName;
  AppendResult(PathOfRun(path, tr, adef), WriteTopology(tr, finalOutput));
}

void printLog(treeInstance& tr, const analysisDef& adef, bool finalOutput) {
  std::string line = common::Format("%f %f", gettime() - tr.masterTime, tr.likelihood);
  switch (adef.mode) {
    case MODEL_OPTIMIZATION:
      AppendResult(runFiles.logFileName, line + "\n");
      std::printf("%s\n", line.c_str());
      return;
    case ML_SEARCH:
      // Bootstrap searches leave neither log lines nor checkpoints.
      if (adef.boot != 0 || adef.rapidBootstrapSeed != 0) return;
      if (adef.writeIntermediateTrees) {
        // The number goes into the line before the path below advances it, so a line that ends in
        // 0 belongs to checkpoint.0. In the other order the log would be one ahead of the files.
        line += common::Format(" %d", tr.checkpointNumber);
        const std::string path = PathOfRun(runFiles.checkpointFileName, tr, adef) +
                                 common::Format(".%d", tr.checkpointNumber++);
        WriteWhole(path, WriteTopology(tr, finalOutput));
      }
      AppendResult(PathOfRun(runFiles.logFileName, tr, adef), line + "\n");
      return;
    default:
      // This mode logs nothing.
      assert(adef.mode == MORPH_CALIBRATOR);
  }
}

}  // namespace tarpan
