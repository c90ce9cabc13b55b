/*
 * Describes in one table what each kind of analysis needs, accepts and produces, so that other
 * code can ask for a trait instead of comparing modes. A row joins a mode with its title, the
 * trees and seeds it asks for, how it treats missing taxa and what becomes of its result file.
 * TraitsOf finds the row for the mode in the settings. The table is constant, so it can be read at
 * any time and from any thread.
 */
#include "tarpan/records/analyses.hpp"

#include <algorithm>
#include <array>
#include <cassert>

namespace tarpan {
namespace {

// A row names just the traits that differ from the defaults in AnalysisTraits; the ELW_TEST row,
// for example, sets a title, a tree set and a bootstrap seed and leaves the rest. A changed
// default therefore affects every row that doesn't name the trait. Within a row the traits must
// follow the order of their declaration, as C++ demands for designated initializers. The order of
// the rows is free, since they are found by mode.
constexpr auto kAnalyses = std::to_array<AnalysisTraits>({
    {.mode = MODEL_OPTIMIZATION, .resultFile = ResultFile::kTree},
    {.mode = ML_SEARCH,
     .buildsTrees = true,
     .takesBootstrapSeed = true,
     .takesModelFile = true,
     .resultFile = ResultFile::kSearch},
    {.mode = DRAW_SUPPORT, .needsTreeSet = true},
    {.mode = SPLIT_PARTITIONS, .takesBootstrapSeed = true, .computesLikelihood = false},
    {.mode = VERIFY_ALIGNMENT, .takesBootstrapSeed = true, .computesLikelihood = false},
    {.mode = SITE_LIKELIHOODS,
     .title = "\nTarpan computation of per-site log likelihoods\n",
     .needsTreeSet = true,
     .takesModelFile = true,
     .takesSiteTables = false,
     .listsColumns = true},
    {.mode = PARSIMONY_ADDITION,
     .title = "\nTarpan stepwise MP addition to incomplete starting tree\n\n",
     .alwaysDrawsTrees = true,
     .computesLikelihood = false,
     .missingTaxa = MissingTaxa::kExpected},
    {.mode = CLASSIFY_ML,
     .title = "\nTarpan likelihood-based placement algorithm\n\n",
     .needsTree = true,
     .missingTaxa = MissingTaxa::kPlaced},
    {.mode = PAIRWISE_DISTANCES,
     .title = "\nTarpan Computation of pairwise distances\n\n",
     .buildsTrees = true,
     .missingTaxa = MissingTaxa::kRefused},
    {.mode = BOOTSTRAP_ALIGNMENTS,
     .title = "\nTarpan BS replicate generation\n\n",
     .takesBootstrapSeed = true,
     .computesLikelihood = false},
    {.mode = ELW_TEST,
     .title = "\nTarpan ELW test\n\n",
     .needsTreeSet = true,
     .takesBootstrapSeed = true},
    {.mode = BOOTSTOP_ONLY,
     .title = "\nTarpan a posteriori Bootstrap convergence assessment\n\n",
     .needsTreeSet = true},
    {.mode = TREE_SET_LIKELIHOODS,
     .title = "\nTarpan computation of likelihoods for a set of trees\n\n",
     .needsTreeSet = true,
     .takesModelFile = true},
    {.mode = COMPARE_BIPARTITIONS,
     .title = "\nTarpan computation of bipartition support correlation on two sets of trees\n\n",
     .needsTreeSet = true,
     .needsTree = true},
    {.mode = RF_DISTANCES,
     .title = "\nTarpan computation of RF distances for all pairs of trees in a set of trees\n\n",
     .needsTreeSet = true},
    {.mode = MORPH_CALIBRATOR,
     .title = "\nTarpan morphological calibrator using Maximum Likelihood\n\n",
     .needsTree = true,
     .alwaysDrawsTrees = true,
     .takesSiteTables = false,
     .resultFile = ResultFile::kUnwanted},
    {.mode = CONSENSUS_TREE, .needsTreeSet = true},
    {.mode = MESH_SEARCH,
     .title = "\nTarpan experimental mesh tree search\n\n",
     .takesConstraints = false,
     .buildsTrees = true,
     .resultFile = ResultFile::kUnwanted},
    {.mode = FAST_SEARCH,
     .title = "\nTarpan experimental very fast tree search\n\n",
     .takesConstraints = false,
     .buildsTrees = true,
     .takesModelFile = true,
     .checksSequences = false},
    {.mode = PLACEMENT_BIAS,
     .title = "\nTarpan exprimental site-specfific phylogenetic placement bias analysis "
              "algorithm\n\n",
     .needsTree = true,
     .takesSiteTables = false},
    {.mode = SH_SUPPORTS,
     .title = "\nTarpan computation of SH-like support values on a given tree\n\n",
     .needsTree = true,
     .takesConstraints = false,
     .takesModelFile = true,
     .takesSiteTables = false,
     .checksSequences = false},
    {.mode = CLASSIFY_MP,
     .title = "\nTarpan parsimony-based placement algorithm\n\n",
     .needsTree = true,
     .computesLikelihood = false,
     .missingTaxa = MissingTaxa::kPlaced},
    {.mode = ANCESTRAL_STATES,
     .title = "\nTarpan marginal ancestral state computation\n\n",
     .takesSiteTables = false,
     .needsRoot = true,
     .listsColumns = true},
});

}  // namespace

// The result refers to the table itself, so it stays valid for the whole run and doesn't depend on
// `adef`. It does not follow a later change of the mode; ask again after one.
const AnalysisTraits& TraitsOf(const analysisDef& adef) {
  // The search takes the first row with the mode, so a second row for the same mode would have no
  // effect.
  const auto* const row = std::ranges::find(kAnalyses, adef.mode, &AnalysisTraits::mode);
  // Each mode that can be set needs a row, so a new analysis has to be added to the table as well.
  assert(row != kAnalyses.end());
  return *row;
}

}  // namespace tarpan
