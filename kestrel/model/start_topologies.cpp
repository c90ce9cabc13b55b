/*
 * Draws the start trees of a range of chains, or takes them from the user, and puts all that
 * depends on them in place. FillTreeParams first prepares each topology once, then fills it chain
 * by chain: topology, labels, locks and dates, and finally branch lengths. The species tree comes
 * last, because it has to fit below the gene trees of its chain. Where given values are kept, a
 * given species tree stays and the drawn gene trees are lifted above it if possible.
 */
#include "kestrel/model/start_topologies.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/constraint_tests.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/model/start_branch_lengths.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/constraint_tree.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/random_resolution.hpp"
#include "kestrel/trees/start_trees.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// The first division of the tree speaks for all of them. A tree can be flagged as calibrated
// without this setting, and its node and tip dates are then left unused.
bool HasCalibrations(const BinaryTree& tree) {
  return tree.isCalibrated && modelParams[tree.divisions[0]].nodeAgePr == "Calibrated";
}

Status TakeUserTopology(BinaryTree& tree, int index) {
  const PolyTreePtr poly = PrunedUserTree(index);
  if (poly == nullptr) return ERROR;
  const char* name = userTree[index]->name.c_str();
  // The number of interior nodes reveals both polytomies and another rooting: with six taxa, a
  // resolved rooted tree has 5 and an unrooted one 4. The rooting is compared next only to choose
  // the message.
  if (poly->nIntNodes != tree.nIntNodes) {
    if (poly->isRooted == tree.isRooted) {
      return Refuse("Could not fix topology because user tree '%s' is not fully resolved.\n", name);
    }
    PrintMessage(
        "Could not fix topology because user tree '%s' differs in rootedness with the model "
        "tree.\n",
        name);
    return Refuse("The user tree %s is%srooted, while expected model tree is%srooted.\n", name,
                  poly->isRooted ? " " : " not ", tree.isRooted ? " " : " not ");
  }
  if (CopyToTreeFromPolyTree(tree, *poly) == NO_ERROR) return NO_ERROR;
  return Refuse("Could not fix topology according to user tree '%s'\n", name);
}

Status DrawTopology(BinaryTree& tree, Seed& seed) {
  if (tree.isRooted) {
    BuildRandomRTopology(tree, seed);
    return NO_ERROR;
  }
  BuildRandomUTopology(tree, seed);
  // An unrooted tree can be computed from whichever tip serves as its root; the outgroup is made
  // that tip.
  return MoveCalculationRoot(tree, localTaxa.localOutGroup);
}

// The partial and negative constraints may lead to a dead end.
Status DrawConstrainedTopology(BinaryTree& tree, const PolyTree& constraintTree, Seed& seed) {
  // AllocatePolyTree takes a number of tips, and half of memnodes leads back to it.
  const PolyTreePtr poly = AllocatePolyTree(constraintTree.memnodes() / 2);
  for (int tries = 0; tries < 100; ++tries) {
    // Resolving changes the tree, so each try starts again from the bare constraint tree.
    CopyToPolyTreeFromPolyTree(*poly, constraintTree);
    const ResolveResult result = RandResolve(&tree, *poly, seed, tree.isRooted);
    if (result == kResolveFailed) return ERROR;
    // A dead end costs one try, while a failure above ends the search at once.
    if (result != kResolved) continue;
    if (CopyToTreeFromPolyTree(tree, *poly) != NO_ERROR) return ERROR;
    // The constraint tree holds just the hard constraints, so the finished tree is tested against
    // the partial and negative ones too.
    if (DoesTreeSatisfyConstraints(tree)) return NO_ERROR;
  }
  return Refuse("Could not build a starting tree satisfying all constraints\n");
}

// The start trees of one topology in a range of chains.
class StartTopology {
 public:
  // Keeps a reference, so the parameter has to outlive this object.
  explicit StartTopology(const Param& topology) : topology_(topology) {}

  const Param& Topology() const { return topology_; }

  // All chains share the tree of the hard constraints, and its warnings are given once.
  Status Prepare(int fromChain, int toChain) {
    BinaryTree& tree = GetTree(topology_, fromChain, 0);
    // constraintTree_ stays null here, which tells Draw to draw freely.
    if (!tree.hasConstraints) return NO_ERROR;
    constraintTree_ = AllocatePolyTree(NumTips(tree));
    if (BuildConstraintTree(tree, *constraintTree_, localTaxa.localTaxonNames) != NO_ERROR) {
      return ERROR;
    }
    if (HasCalibrations(tree) && CheckDates(tree) != NO_ERROR) return ERROR;
    // Building the constraint tree has set the flags and the number of locked nodes in one tree
    // only. Both copies of each chain need them, as a chain switches between its copies during a
    // run.
    for (int chain = fromChain; chain < toChain; ++chain) {
      for (const Param* param : topology_.subParams) {
        for (const int copy : {0, 1}) {
          BinaryTree& other = GetTree(*param, chain, copy);
          other.constraintFlags = tree.constraintFlags;
          other.nLockedNodes = tree.nLockedNodes;
        }
      }
    }
    return NO_ERROR;
  }

  // The order matters: locks and dates need the topology, and the start lengths need the dates.
  // The trees of further branch lengths are copied from this one at the end, when it has its
  // labels and dates.
  Status Fill(int chain, Seed& seed) const {
    BinaryTree& tree = GetTree(topology_, chain, 0);
    if (Draw(tree, seed) != NO_ERROR) return ERROR;
    if (LabelTree(tree, localTaxa.localTaxonNames) != NO_ERROR) return ERROR;
    if (InitializeTreeCalibrations(tree) != NO_ERROR) return ERROR;
    return FillTopologySubParams(topology_, chain, seed);
  }

 private:
  Status Draw(BinaryTree& tree, Seed& seed) const {
    const ModelParams& settings = SettingsOf(topology_);
    // A user tree takes precedence over constraints; whether it obeys them shows later, when Fill
    // sets the calibrations.
    if (settings.topologyPr == "Fixed") return TakeUserTopology(tree, settings.topologyFix);
    if (constraintTree_ != nullptr) return DrawConstrainedTopology(tree, *constraintTree_, seed);
    return DrawTopology(tree, seed);
  }

  const Param& topology_;
  // Null without constraints.
  PolyTreePtr constraintTree_;
};

// Gene trees without a clock are no model for a run, only a step on the way to one.
Status DrawSpeciesTree(const Param& param, int chain, Seed& seed) {
  const std::vector<std::string>& species = taxa.speciesNameSets[taxa.speciespartitionNum].names;
  // Views of the names in taxa, which must stay unchanged while the tree is labelled.
  const std::vector<std::string_view> names(species.begin(), species.end());
  BinaryTree& tree = GetTree(param, chain, 0);
  BuildRandomRTopology(tree, seed);
  if (InitClockBrlens(tree) != NO_ERROR || LabelTree(tree, names) != NO_ERROR) return ERROR;
  tree.userBrlens = YES;
  return NO_ERROR;
}

// Looks through all levels of dependent parameters. Under parsimony a topology is listed among its
// own, and without the test against itself the search would never end.
bool IsOrBearsGiven(const Param& param, int chain) {
  return IsGiven(param, chain) || std::ranges::any_of(param.subParams, [&](const Param* below) {
           return below != &param && IsOrBearsGiven(*below, chain);
         });
}

// Or bears population sizes that are.
bool IsSpeciesTreeGiven(const Param& speciesTree, int chain) {
  // A single population size holds for the whole tree, but several belong to its branches and
  // would lose their meaning with another species tree.
  const Param* const sizes = ModelOf(speciesTree).popSize;
  return IsGiven(speciesTree, chain) ||
         (sizes != nullptr && sizes->nValues > 1 && IsGiven(*sizes, chain));
}

// Lifts a clock tree by the height of the species tree, which it then contains.
void Lift(const Param& topology, const BinaryTree& speciesTree, int chain) {
  BinaryTree& tree = GetTree(topology, chain, 0);
  // Tips stay where they are. With a species tree of height 0.02, gene nodes at 0.004 and 0.01
  // move to 0.024 and 0.03, so that all of them lie above the species root.
  for (TreeNode* node : tree.intDownPass) node->nodeDepth += speciesTree.root->left->nodeDepth;
  // Lengths follow from the depths, ages from depths and clock rate, and relaxed clocks from the
  // lengths, hence this order.
  SetClockBrlens(tree);
  const Param* clockRate = ModelOf(topology).clockRateParam;
  if (tree.isCalibrated) SetNodeAges(tree, GetParamVals(*clockRate, chain, 0)[0]);
  for (const Param* brlens : topology.subParams) FillBrlensSubParams(*brlens, chain);
}

// Gene trees that were drawn make room for the species tree that the user has given. Where dates
// or given trees leave none, it gives way.
void KeepSpeciesTree(const Param& speciesTree, int chain) {
  const BinaryTree& tree = GetTree(speciesTree, chain, 0);
  if (IsBelowGeneTrees(tree, {chain, 0})) return;
  for (const Param* topology : speciesTree.subParams) {
    const bool isDrawn = !IsOrBearsGiven(*topology, chain);
    // Lifting would move dated nodes away from their dates, so calibrated trees are left alone.
    if (isDrawn && !HasCalibrations(GetTree(*topology, chain, 0))) Lift(*topology, tree, chain);
  }
  RefitSpeciesTree(chain);
}

}  // namespace

Status FillTreeParams(Seed& seed, int fromChain, int toChain, bool keepGiven) {
  // Constraints must be reduced to the included taxa before trees are built from them.
  PruneConstraintPartitions();
  std::vector<StartTopology> topologies;
  for (const Param& param : params) {
    if (param.paramType == PARAM_TOPOLOGY) topologies.emplace_back(param);
  }
  // All topologies are checked before the first tree is drawn, so a contradiction among
  // constraints or dates shows up before the chains are touched.
  for (StartTopology& topology : topologies) {
    if (topology.Prepare(fromChain, toChain) != NO_ERROR) return ERROR;
  }
  for (int chain = fromChain; chain < toChain; ++chain) {
    for (const StartTopology& topology : topologies) {
      // Redrawing the topology would also overwrite given values further down, such as branch
      // lengths, so these protect it too.
      if (keepGiven && IsOrBearsGiven(topology.Topology(), chain)) continue;
      if (topology.Fill(chain, seed) != NO_ERROR) return ERROR;
    }
  }
  // Waits until all gene trees are in place, since their heights limit the species tree.
  const Param* speciesTree = FindSpeciesTree();
  if (speciesTree == nullptr) return NO_ERROR;
  const bool hasClock = std::ranges::all_of(speciesTree->subParams, [](const Param* topology) {
    return GetTree(*topology, 0, 0).isClock;
  });
  for (int chain = fromChain; chain < toChain; ++chain) {
    if (keepGiven && IsSpeciesTreeGiven(*speciesTree, chain)) {
      KeepSpeciesTree(*speciesTree, chain);
      continue;
    }
    // One chain at a time, because its neighbours may keep a given species tree.
    const Status status = hasClock ? FillSpeciesTreeParams(seed, chain, chain + 1)
                                   : DrawSpeciesTree(*speciesTree, chain, seed);
    if (status != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

Status InitializeTreeCalibrations(BinaryTree& tree) {
  // Goes first: it matches the constraints with the nodes and dates the interior ones, which the
  // loop then leaves as they are.
  if (CheckSetConstraints(tree) != NO_ERROR) return ERROR;
  const bool hasCalibrations = HasCalibrations(tree);
  for (TreeNode* node : tree.allDownPass) {
    if (hasCalibrations && node->right != nullptr) continue;  // dated with its constraint
    node->isDated = NO;
    node->calib = nullptr;
    // The root of a rooted tree is no taxon, so its index must not be used to look up a tip date.
    if (!hasCalibrations || node == tree.root) continue;
    const Calibration& calibration = *localTaxa.localTaxonCalibration[node->index];
    if (calibration.prior == CALIB_UNCONSTRAINED) continue;
    node->isDated = YES;
    // Points into localTaxa, so the calibrations there must outlive the tree's use of them.
    node->calib = &calibration;
  }
  return NO_ERROR;
}

}  // namespace kestrel
