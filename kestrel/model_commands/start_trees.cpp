/*
 * Starts a chain from a tree of the user, or takes from that tree the values that belong to its
 * branches. SetStartTree fetches the user tree in a form that fits the data, and a TreeStart turns
 * it into a tree shaped like the chain's and picks the steps for the type of parameter. Topologies
 * and lengths are built and checked on a copy before the chain's tree is overwritten. Branch
 * lengths, relaxed clocks and population sizes need a chain that already has the topology of the
 * user tree, so the topology has to be set first.
 */
#include "kestrel/model_commands/start_trees.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/constraint_tests.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/relaxed_clocks.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/model/start_branch_lengths.hpp"
#include "kestrel/model/start_topologies.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/calibrated_clock.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/node_listings.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/tree_comparison.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// The tips of a species tree have the names of species, or else the numbers of species.
PolyTreePtr SpeciesUserTree(int index) {
  const PolyTree& original = *userTree[index];
  const std::vector<std::string>& species = taxa.speciesNameSets[taxa.speciespartitionNum].names;
  // A rooted tree in which each split is in two has one interior node less than tips, so 3 species
  // need 2. Trees with larger splits have fewer and are refused. SetStartTree prints the message
  // for a null result.
  if (!original.isRooted || original.nIntNodes != taxa.numSpecies - 1) return nullptr;
  PolyTreePtr tree = AllocatePolyTree(original.memnodes() / 2);
  // Labels and indices change below, so this works on a copy and the stored user tree can be used
  // again.
  CopyToPolyTreeFromPolyTree(*tree, original);
  const PolyNode* stranger = FindForeignTip(*tree, species);
  if (stranger == nullptr) {
    // The tips have names of species, and their indices become the places of these names in the
    // list.
    ResetTipIndices(*tree, species);
  } else if (FindForeignTip(*tree, taxa.taxaNames) != nullptr) {  // no numbers either
    PrintMessage("Tree '%s' has the tip '%s', which is no species of the data\n",
                 tree->name.c_str(), stranger->label.c_str());
    return nullptr;
  }
  for (PolyNode* node : tree->allDownPass) {
    if (node->left != nullptr) continue;
    // Where the tips were known as taxa, their index is read as the number of a species. With 3
    // species, index 2 is the third and index 3 is refused.
    if (node->index >= taxa.numSpecies) return nullptr;
    node->label = species[node->index];
  }
  ResetIntNodeIndices(*tree);
  return tree;
}

// Branches need some length, which the user's may lack.
void LengthenBranches(BinaryTree& tree) {
  if (!tree.isClock) {
    for (TreeNode* node : tree.allDownPass) {
      if (node == tree.root) continue;
      // The root is left out because no branch leads down from it. Lengths that are too long are
      // cut as well.
      node->length = std::clamp(node->length, kMinBranchLength, kMaxBranchLength);
    }
    return;
  }
  // Under a clock the heights are moved and the lengths follow from them. Children come before
  // their parents in this order, so a node that was raised pushes up those below it in turn. With
  // children at 0 and 0.5, a node at 0.5 moves up by kMinBranchLength.
  for (TreeNode* node : tree.intDownPass) {
    const KesFlt youngest = std::max(node->left->nodeDepth, node->right->nodeDepth);
    node->nodeDepth = std::max(node->nodeDepth, youngest + kMinBranchLength);
  }
  SetClockBrlens(tree);
}

// One chain's start from a user tree. Its own tree changes once all checks are passed.
class TreeStart {
 public:
  // Members are initialized in the order in which they are declared: finding the tree needs
  // param_, and Copy needs tree_. Keep that order when members are added. Population sizes have no
  // tree of their own and use that of their species tree parameter.
  TreeStart(const Param& param, int chain, PolyTree& user)
      : param_(param),
        chain_(chain),
        tree_(GetTree(IsOfSpecies() ? *ModelOf(param).speciesTreeParam : param, chain, 0)),
        user_(user),
        given_(Copy()) {}

  Status Set() {
    if (IsOfSpecies()) {
      // given_ began as a copy of the chain's tree and now takes over the user's. A gene tree that
      // differs in rootedness is refused here.
      CopyToSpeciesTreeFromPolyTree(*given_, user_);
    } else if (CopyToTreeFromPolyTree(*given_, user_) != NO_ERROR) {
      return ERROR;
    }
    switch (param_.paramType) {
      case PARAM_TOPOLOGY:
        return SetTopology();
      case PARAM_BRLENS:
        return SetBranchLengths();
      case PARAM_SPECIESTREE:
        return SetSpeciesTree();
      case PARAM_POPSIZE:
        return SetPopSizes();
      default:
        // Reached by the parameters of relaxed clocks. A type that is added to StartsFromTree
        // needs its own case here, or it is handled as one of them.
        return SetRelaxedClock();
    }
  }

 private:
  bool IsOfSpecies() const {
    return param_.paramType == PARAM_SPECIESTREE || param_.paramType == PARAM_POPSIZE;
  }
  const char* UserName() const { return user_.name.c_str(); }
  const char* Name() const { return param_.name.c_str(); }

  // With the constraints and calibrations of the chain's tree.
  TreePtr Copy() const {
    TreePtr copy = AllocateFixedTree(NumTips(tree_), tree_.isRooted);
    CopyToTreeFromTree(*copy, tree_);
    return copy;
  }

  Status SetTopology() {
    const TreePtr result = Copy();
    // Only the branching comes from the user. The result is a copy of the chain's tree so that the
    // calibrations and constraints can be tested on it.
    ResetTopologyFromTree(*result, *given_);
    if (InitializeTreeCalibrations(*result) != NO_ERROR || !DoesTreeSatisfyConstraints(*result)) {
      return Refuse("Could not set the constraints for topology parameter '%s'\n", Name());
    }
    CopyToTreeFromTree(tree_, *result);
    // Parameters that hang on the topology had values for the former tree, so they are filled
    // again.
    if (FillTopologySubParams(param_, chain_, settings.globalSeed) != NO_ERROR) return ERROR;
    // Comes last, since the species tree has to fit the gene tree as it is now.
    return RenewSpeciesTree(param_.paramId == kTopologyOfGeneTree);
  }

  Status SetBranchLengths() {
    if (!user_.hasBrlens) {
      return Refuse(
          "User tree '%s' does not have branch lengths so it cannot be used in setting parameter "
          "'%s'\n",
          UserName(), Name());
    }
    const TreePtr result = Copy();
    // Lengths can only be handed over between trees of the same topology, so this also serves as
    // the check for it.
    if (ResetBrlensFromTree(*result, *given_) != NO_ERROR) {
      return Refuse("Topology of user tree '%s' wrong in setting parameter '%s'\n", UserName(),
                    Name());
    }
    // The order matters: the clock is checked on the user's own lengths, before short branches are
    // stretched, and the calibrations on the lengths that the chain will really get.
    if (result->isClock && CheckClock(*result) != NO_ERROR) return ERROR;
    LengthenBranches(*result);
    if (result->isCalibrated && CheckCalibrations(*result) != NO_ERROR) return ERROR;
    CopyToTreeFromTree(tree_, *result);
    // SetRelaxedClock asks for this mark on calibrated trees.
    tree_.userBrlens = YES;
    FillBrlensSubParams(param_, chain_);
    return RenewSpeciesTree(param_.paramId == kBrlensClockSpeciesTree);
  }

  Status CheckClock(BinaryTree& tree) const {
    const ModelParams& model = SettingsOf(param_);
    const std::optional<KesFlt> treeAge = FixedValue(model, kTreeAgePr);
    const std::optional<KesFlt> clockRate = FixedValue(model, kClockRatePr);
    // Height is age times rate. When both are fixed, the user's root height can't stand: an age of
    // 6 and a rate of 0.1 put the root at 0.6.
    const bool hasFixedHeight =
        model.clockPrior == "Uniform" && treeAge && clockRate && !tree.root->left->isDated;
    if (hasFixedHeight && ResetRootHeight(tree, *treeAge * *clockRate) != NO_ERROR) {
      return Refuse("Could not set parameter '%s' from user tree '%s'\n", Name(), UserName());
    }
    if (IsClockSatisfied(tree, 0.001)) return NO_ERROR;
    PrintMessage(
        "Non-calibrated tips are not at the same level after setting up starting tree branch "
        "lengthes(%s) from user tree '%s'.\n",
        Name(), UserName());
    ShowNodes(tree.root, 0, YES);
    return ERROR;
  }

  Status CheckCalibrations(BinaryTree& tree) const {
    const ModelParams& model = SettingsOf(param_);
    KesFlt minRate = 0.0;
    KesFlt maxRate = 0.0;
    // Besides its verdict this gives the range of clock rates under which the heights meet the
    // calibrations. A node at height 1 with an age from 1 to 2 allows rates from 0.5 to 1.
    if (!IsCalibratedClockSatisfied(tree, minRate, maxRate, 0.001)) {
      return Refuse("Problem setting calibrated tree parameters\n");
    }
    const std::optional<KesFlt> clockRate = FixedValue(model, kClockRatePr);
    // A rate that isn't fixed can still be moved into the range, so only a fixed one is held
    // against it.
    if (!clockRate || IsRateWithin(*clockRate, minRate, maxRate)) return NO_ERROR;
    return Refuse("Fixed branch lengths do not satisfy fixed clockrate");
  }

  Status SetRelaxedClock() {
    // The values refer to the lengths of the chain's tree. On a calibrated tree these must have
    // come from the user, otherwise the user tree itself has to satisfy the clock.
    if (tree_.isCalibrated && !tree_.userBrlens) {
      return Refuse(
          " Set starting values for branch lenghtes first! Starting value of relaxed paramiters "
          "could be set up only for trees where branch lengths are already set up from user "
          "tree.\n");
    }
    if (!tree_.isCalibrated && !IsClockSatisfied(*given_, 1e-4)) {
      PrintMessage(
          "Branch lengths of the user tree '%s' do not satisfy clock in setting parameter '%s'\n",
          UserName(), Name());
      ShowNodes(given_->root, 0, YES);
      return ERROR;
    }
    // The values belong to branches, so each branch of the user tree needs its counterpart in the
    // chain's.
    if (CheckTopology() != NO_ERROR) return ERROR;
    SetRelaxedClockParam(param_, chain_, user_);
    return NO_ERROR;
  }

  Status SetPopSizes() {
    if (CheckTopology() != NO_ERROR) return ERROR;
    if (user_.popSizeSet && SetPopSizeParam(param_, chain_, user_) == NO_ERROR) return NO_ERROR;
    return Refuse("Could not set parameter '%s' from user tree '%s'\n", Name(), UserName());
  }

  Status CheckTopology() const {
    if (AreTopologiesSame(*given_, tree_)) return NO_ERROR;
    return Refuse("Topology of user tree '%s' is wrong in setting parameter '%s'\n", UserName(),
                  Name());
  }

  Status SetSpeciesTree() {
    // Tested against the gene trees that the chain has now. Genes of two species can't join before
    // the species do, so the order of settings matters.
    if (!IsSpeciesTreeConsistent(*given_, {chain_, 0})) {
      PrintMessage("User-specified species tree '%s' is inconsistent with gene trees\n",
                   UserName());
      return Refuse(
          "   They start at random: first set some that join species later ('startvals "
          "tau=<tree> v=<tree>').\n");
    }
    CopyToTreeFromTree(tree_, *given_);
    return NO_ERROR;
  }

  // The species tree has to contain the gene trees.
  Status RenewSpeciesTree(bool isGeneTree) const {
    // The range of chains is half open, so this fills just the one.
    return isGeneTree ? FillSpeciesTreeParams(settings.globalSeed, chain_, chain_ + 1) : NO_ERROR;
  }

  const Param& param_;
  int chain_;
  BinaryTree& tree_;
  PolyTree& user_;
  // Must stay behind tree_, from which the constructor makes it.
  TreePtr given_;  // the user's tree in the form of the chain's
};

}  // namespace

bool StartsFromTree(const Param& param) {
  switch (param.paramType) {
    case PARAM_TOPOLOGY:
    case PARAM_BRLENS:
    case PARAM_CPPEVENTS:
    case PARAM_TK02BRANCHRATES:
    case PARAM_IGRBRANCHLENS:
    case PARAM_SPECIESTREE:
      return YES;
    default:
      // A single population size is given as a number. Several belong to the branches of a species
      // tree and are read from there.
      return param.paramType == PARAM_POPSIZE && param.nValues > 1;
  }
}

Status SetStartTree(const Param& param, int userTreeIndex, int chain) {
  const bool isOfSpecies = param.paramType == PARAM_SPECIESTREE || param.paramType == PARAM_POPSIZE;
  const PolyTreePtr user =
      isOfSpecies ? SpeciesUserTree(userTreeIndex) : PrunedUserTree(userTreeIndex);
  if (user != nullptr) return TreeStart(param, chain, *user).Set();
  // For other parameters nothing is added here to what PrunedUserTree reports.
  if (!isOfSpecies) return ERROR;
  return Refuse("Topology of user tree '%s' is wrong in setting parameter '%s'\n",
                userTree[userTreeIndex]->name.c_str(), param.name.c_str());
}

}  // namespace kestrel
