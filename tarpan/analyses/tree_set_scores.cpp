/*
 * Scores every tree of a file under one shared model. The first tree sets the model's parameters,
 * unless a binary model file supplies them, and later trees get new branch lengths only, which
 * keeps their likelihoods comparable. Both analyses read the trees in file order into the same
 * `tr`, so whatever is needed later is copied out or written before the next read.
 */
#include "tarpan/analyses/tree_set_scores.hpp"

#include <algorithm>
#include <functional>
#include <vector>

#include "common/format.hpp"
#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/start/tree_reader.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"

namespace tarpan {
namespace {

// Fits the branch lengths to the tree that was just read, and for the first one the model too,
// unless it comes from a file.
void FitTree(treeInstance& tr, const analysisDef& adef, bool isFirst) {
  if (isFirst) testGapped(tr);
  if (isFirst && !adef.useBinaryModelFile) {
    modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
    return;
  }
  // The model has to be in place before the lengths are fitted, because the best lengths depend on
  // it.
  if (isFirst) readBinaryModel(tr);
  FitLengthsOnly(tr);
}

std::string TextWithLengths(const treeInstance& tr) {
  return Tree2String(tr, tr.start->back,
                     {.withLengths = true, .finalOutput = true, .perGene = ALL_BRANCH_SETS});
}

}  // namespace

void computeAllLHs(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName) {
  struct Score {
    int tree;
    double likelihood;
  };
  std::vector<Score> scores;
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  for (int i = 0; i < tr.treeCount; ++i) {
    treeReadLen(file.get(), tr, adef, true);
    FitTree(tr, adef, i == 0);
    if (i == 0) printBothOpen("Model optimization on first Tree: %f\n", tr.likelihood);
    // The next tree overwrites `tr.likelihood`, and the number is kept because sorting loses the
    // file order.
    scores.push_back({i, tr.likelihood});
    AppendResult(runFiles.resultFileName, TextWithLengths(tr));
    printBothOpen("Tree %d Likelihood %f Tree-Length %f\n", i, tr.likelihood,
                  treeLength(tr, ALL_BRANCH_SETS));
  }

  // Best first, and trees that tie stay in file order: -10.5, -9.0, -10.5 lists trees 1, 0, 2.
  std::ranges::stable_sort(scores, std::greater<>(), &Score::likelihood);
  printBothOpen("\n");
  for (const Score& score : scores) printBothOpen("%d %f\n", score.tree, score.likelihood);
  printBothOpen("\n\nAll evaluated trees with branch lengths written to File: %s\n",
                runFiles.resultFileName.c_str());
  printBothOpen("\nTotal execution time: %f\n", gettime() - tr.masterTime);
}

void computePerSiteLLs(treeInstance& tr, const analysisDef& adef,
                       const std::string& treeSetFileName) {
  // Maps each column to its pattern. Likelihoods exist once per pattern, so columns with patterns
  // 0, 1, 0 get three numbers, the first and third alike.
  const std::vector<int> patterns = PatternsOfColumns(tr.cdta);
  const File file = getNumberOfTrees(tr, treeSetFileName, adef);
  AppendResult(runFiles.perSiteLLsFileName,
               common::Format("  %d  %zu\n", tr.treeCount, patterns.size()));
  for (int i = 0; i < tr.treeCount; ++i) {
    treeReadLen(file.get(), tr, adef, true);
    FitTree(tr, adef, i == 0);
    // Every tree is evaluated from the same node, wherever the fit left the start.
    tr.start = tr.nodep[1];
    evaluateGenericVector(tr, tr.start);
    printBothOpen("Tree %d: %f\n", i, tr.likelihood);
    // Names in the file count from 1, while the screen counts from 0: tree 0 is tr1.
    std::string line = common::Format("tr%d\t", i + 1);
    for (const int pattern : patterns) line += common::Format("%f ", tr.perSiteLL[pattern]);
    AppendResult(runFiles.perSiteLLsFileName, line + "\n");
  }
}

}  // namespace tarpan
