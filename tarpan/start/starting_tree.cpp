/*
 * Reads a starting tree or builds one at random or by parsimony, then evaluates it and smooths its
 * branches. Modes that expect missing taxa, and runs that want just the parsimony tree, leave
 * before that last step.
 */
#include "tarpan/start/starting_tree.hpp"

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/parsimony/parsimony_tree.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/start/tree_reader.hpp"
#include "tarpan/trees/random_tree.hpp"

namespace tarpan {
namespace {

void BuildStartingTree(treeInstance& tr, const analysisDef& adef) {
  // A file that doesn't fit ends the run before the tree is written.
  if (adef.useBinaryModelFile) readBinaryModel(tr);
  if (adef.randomStartingTree) {
    makeRandomTree(tr, adef);
  } else {
    makeParsimonyTree(tr, adef);
  }
  printStartingTree(tr, adef, adef.parsimonyTreeOnly);
  setupPointerMesh(tr);
}

}  // namespace

void getStartingTree(treeInstance& tr, const analysisDef& adef) {
  // This value stays in place on the early returns below, where nothing is evaluated.
  tr.likelihood = unlikely;
  if (adef.restart) {
    ReadTreeFile(tr, adef);
    const MissingTaxa missing = TraitsOf(adef).missingTaxa;
    if (missing == MissingTaxa::kExpected || missing == MissingTaxa::kPlaced) return;
  } else {
    BuildStartingTree(tr, adef);
    if (adef.parsimonyTreeOnly) return;
  }
  // treeEvaluate starts from vectors and a likelihood that fit the tree, so the full evaluation
  // comes first.
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  tr.start = tr.nodep[1];
}

}  // namespace tarpan
