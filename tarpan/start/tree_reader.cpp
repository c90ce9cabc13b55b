/*
 * Reads starting trees and decides, by the traits of the analysis, what a missing or a surplus
 * taxon means: an error, a taxon to place later or one to add by parsimony now. ReadTreeFile sends
 * -g trees through the random resolution of groups and all others through treeReadLen. Both finish
 * with ComputeVectors, once no taxon is to be added any more; only placement returns earlier.
 */
#include "tarpan/start/tree_reader.hpp"

#include <cstdint>
#include <random>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/parsimony/parsimony_tree.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/grouping_reader.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"

namespace tarpan {
namespace {

const char* NameOfPlacement(const analysisDef& adef) {
  return TraitsOf(adef).computesLikelihood ? "maximum likelihood" : "parsimony";
}

// A tree with all taxa leaves nothing to do for some analyses.
void RefuseCompleteTree(const analysisDef& adef) {
  const MissingTaxa missing = TraitsOf(adef).missingTaxa;
  if (missing == MissingTaxa::kExpected) {
    printBothOpen("Error you want to add sequences to a trees via MP stepwise addition, but \n");
  } else if (missing == MissingTaxa::kPlaced) {
    printBothOpen("Error you want to place query sequences into a tree using %s, but\n",
                  NameOfPlacement(adef));
  } else {
    return;
  }
  printBothOpen("you have provided an input tree that already contains all taxa\n");
  errorExit(-1);
}

// Returns quietly if neither the caller nor the mode insists on a complete tree; the missing taxa
// are then placed or added.
void RefuseIncompleteTree(const treeInstance& tr, const analysisDef& adef, bool requireAllTaxa) {
  if (requireAllTaxa) RequireAllTaxa(tr);
  if (TraitsOf(adef).missingTaxa == MissingTaxa::kRefused) {
    printBothOpen(
        "Error: pairwise distance computation only allows for complete, i.e., containing all taxa\n"
        "bifurcating starting trees\n");
    errorExit(-1);
  }
}

// With 7 taxa in the tree and 10 in the alignment, 3 query taxa are reported.
void ReportPlacement(const treeInstance& tr, const analysisDef& adef) {
  printBothOpen(
      "Tarpan placement algorithm: You provided a reference tree with %d taxa; alignmnet has %d "
      "taxa\n"
      "%d query taxa will be placed using %s\n",
      tr.ntips, tr.mxtips, tr.mxtips - tr.ntips, NameOfPlacement(adef));
}

void ComputeVectors(treeInstance& tr) {
  setupPointerMesh(tr);
  onlyInitrav(tr, tr.start);
}

// What resolves the groups of -g in the run at hand. -g needs no seed.
std::mt19937 GeneratorForGroups(const treeInstance& tr, const analysisDef& adef) {
  std::int64_t seed = tr.parsimonySeed;
  // Falls back on the bootstrap seeds, -b before -x, and works with 0 if none is given.
  if (seed == 0) seed = adef.boot != 0 ? adef.boot : adef.rapidBootstrapSeed;
  // seed_seq keeps 32 bits of each number, so the seed goes in as two halves. Seed 5 in run 2
  // gives {5, 0, 2}; the last number alone makes the runs differ.
  std::seed_seq seeds{seed & 0xffffffff, seed >> 32, std::int64_t{tr.currentRun}};
  return std::mt19937(seeds);
}

}  // namespace

void treeReadLen(std::FILE* file, treeInstance& tr, const analysisDef& adef, bool requireAllTaxa) {
  const AnalysisTraits& analysis = TraitsOf(adef);
  const bool placesTaxa = analysis.missingTaxa == MissingTaxa::kPlaced;
  // Without likelihoods, the lengths in the file are all there is.
  ReadTree(file, tr, placesTaxa && !analysis.computesLikelihood, false);
  // Whether the tree has a root is known only once it is read, so this can't be checked earlier.
  if (analysis.needsRoot && !tr.inputWasRooted) {
    Refuse(
        "Error: The ancestral state computation mode requires a rooted tree as input, exiting "
        "....\n");
  }
  // Has to see the tree as it was read. After the parsimony step below, it would also hold taxa
  // that the constraint doesn't name.
  if (adef.binaryConstraint) NoteBackbone(tr);
  if (tr.ntips == tr.mxtips) {
    RefuseCompleteTree(adef);
  } else {
    RefuseIncompleteTree(tr, adef, requireAllTaxa);
    // Leaves before the parsimony step, which would add the very taxa that are to be placed, and
    // before the vectors are computed.
    if (placesTaxa) return ReportPlacement(tr, adef);
    printBothOpen("You provided an incomplete starting tree %d alignmnet has %d taxa\n", tr.ntips,
                  tr.mxtips);
    makeParsimonyTreeIncomplete(tr, adef);
  }
  ComputeVectors(tr);
}

void CheckTreeSet(treeInstance& tr, const std::string& path) {
  const int count = CountTrees(path);
  const File file = myfopen(path, "rb");
  for (int i = 0; i < count; ++i) {
    // Each tree overwrites the one before, and the first that lacks a taxon ends the loop and the
    // run.
    ReadTree(file.get(), tr, false, false);
    RequireAllTaxa(tr);
  }
}

void ReadTreeFile(treeInstance& tr, const analysisDef& adef) {
  const File file = myfopen(runFiles.tree_file, "rb");
  if (!adef.groupingConstraint) {
    // A mode that needs a root also demands all taxa, so it never gets a tree that parsimony has
    // completed.
    treeReadLen(file.get(), tr, adef, TraitsOf(adef).needsRoot);
    return;
  }
  // Made afresh on each call, so a run's tree doesn't depend on how many trees were drawn before
  // it.
  std::mt19937 random = GeneratorForGroups(tr, adef);
  treeReadLenMULT(file.get(), tr, random);
  if (tr.ntips < tr.mxtips) makeParsimonyTreeIncomplete(tr, adef);
  ComputeVectors(tr);
}

}  // namespace tarpan
