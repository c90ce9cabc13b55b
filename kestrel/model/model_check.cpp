/*
 * Looks over the trees and settings before a run and lets it go on, warns or refuses. CheckModel
 * first reports calibrations without effect, then asks about doubtful clock rates, and last picks
 * the checks for runs with or without a species tree. Trees come from the global chain states and
 * their settings from modelParams, so both must be set up beforehand. The checks change neither,
 * and the first that returns ERROR ends the sequence.
 */
#include "kestrel/model/model_check.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_links.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

const BinaryTree& TreeOfFirstChain(int tree) { return GetTreeFromIndex(tree, 0, 0); }
// The first division speaks for the whole tree, which therefore must have at least one.
const ModelParams& SettingsOf(const BinaryTree& tree) { return modelParams[tree.divisions[0]]; }

bool IsClockRateFixedToOne(const ModelParams& model) {
  // A prior that isn't fixed gives no value, and the 0.0 in its place can't pass for 1.
  return AreDoublesEqual(FixedValue(model, kClockRatePr).value_or(0.0), 1.0, 1e-6);
}

// After a warning.
Status AskWhetherToRun() {
  if (settings.noWarn) return NO_ERROR;
  // One process asks; the others pass false to AnyFailed, so the answer given at the root decides.
  const bool isRefused = IsRoot() && !WantTo("Do you want to continue with the run regardless");
  if (AnyFailed(isRefused)) return Refuse("Stopping the run...\n\n");
  PrintMessage("Continuing with the run...\n\n");
  return NO_ERROR;
}

Status CheckCalibratedClockRate() {
  for (int i = 0; i < numTrees(); ++i) {
    const BinaryTree& tree = TreeOfFirstChain(i);
    if (!tree.isCalibrated) continue;
    // The first calibrated tree settles the matter, so the question comes up at most once.
    if (!IsClockRateFixedToOne(SettingsOf(tree))) return NO_ERROR;
    PrintMessage("WARNING: You have calibrated the tree but the clock rate is fixed to 1.0.\n");
    PrintMessage("   This means that time is measured in expected changes per time unit. If\n");
    PrintMessage("   the calibrations use a different time scale, you need to modify the model\n");
    PrintMessage("   by introducing a prior for the clock rate ('prset clockratepr').\n");
    return AskWhetherToRun();
  }
  return NO_ERROR;
}

Status CheckCoalescentClockRate() {
  for (int i = 0; i < numTrees(); ++i) {
    const BinaryTree& tree = TreeOfFirstChain(i);
    const ModelParams& model = SettingsOf(tree);
    const bool isCoalescent =
        model.clockPrior == "Coalescence" || model.clockPrior == "Speciestreecoalescence";
    if (!tree.isClock || !isCoalescent || !IsClockRateFixedToOne(model)) continue;
    PrintMessage("WARNING: You are using a coalescent model but the clock rate is fixed to 1.0.\n");
    PrintMessage(
        "   This is likely to be incorrect unless you have set the population size prior\n");
    PrintMessage("   ('prset popsizepr') to reflect an appropriate prior on theta. \n");
    // Asked again for each tree that fits, and one refusal ends the check.
    if (AskWhetherToRun() != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

// Whether a tip or an interior node carries a calibration.
bool HasDatedNodes(const BinaryTree& tree) {
  return tree.isCalibrated && std::ranges::any_of(tree.allDownPass, [&tree](const TreeNode* node) {
           // The down pass ends with the root, whose date doesn't count here.
           return node != tree.allDownPass.back() && node->isDated;
         });
}

// The sizes belong to the species tree.
Status CheckPopulations() {
  const ModelParams& first = modelParams[0];
  for (int i = 1; i < characters.numCurrentDivisions; ++i) {
    bool applies = NO;
    bool appliesToo = NO;
    // The rule for PARAM_POPSIZE compares the prior but not popVarPr, hence the extra comparison.
    const bool isSame = IsModelSame(PARAM_POPSIZE, 0, i, applies, appliesToo) &&
                        modelParams[i].popVarPr == first.popVarPr;
    // IsModelSame also says NO when a division has no population size; the flags keep such a
    // division from being refused.
    if (isSame || !applies || !appliesToo) continue;
    PrintMessage("ERROR: All gene trees must have the same population size prior\n");
    return Refuse("       if they fold into a species tree.\n");
  }
  return NO_ERROR;
}

Status CheckGeneTrees() {
  if (taxa.numSpecies == 1) return Refuse("ERROR: A species tree needs more than one species\n");
  for (int i = 0; i < numTrees() - 1; ++i) {  // the last one is the species tree
    const BinaryTree& tree = TreeOfFirstChain(i);
    if (!tree.isClock || SettingsOf(tree).clockPrior != "Speciestreecoalescence") {
      PrintMessage("ERROR: All gene trees must have a speciestreecoalescence prior\n");
      return Refuse("       if they fold into a species tree.\n");
    }
    if (HasDatedNodes(tree)) {
      PrintMessage("ERROR: Gene trees cannot be individually calibrated\n");
      return Refuse("       if they fold into a species tree.\n");
    }
  }
  return CheckPopulations();
}

Status CheckForMissingSpeciesTree() {
  for (int i = 0; i < numTrees(); ++i) {
    const BinaryTree& tree = TreeOfFirstChain(i);
    // The clock prior has no say in a tree without a clock, so such a tree passes whatever the
    // setting.
    if (!tree.isClock || SettingsOf(tree).clockPrior != "Speciestreecoalescence") continue;
    PrintMessage("ERROR: The speciestreecoalescence prior is for gene trees that fold into a\n");
    return Refuse("       species tree ('prset topologypr=speciestree').\n");
  }
  return NO_ERROR;
}

Status CheckCalibrations() {
  for (int i = 0; i < numTrees(); ++i) {
    const BinaryTree& tree = TreeOfFirstChain(i);
    const std::string& clockPrior = SettingsOf(tree).clockPrior;
    // Uniform is the one prior that takes dated tips and interior nodes; under the others a date
    // on the root still passes.
    if (clockPrior == "Uniform" || !HasDatedNodes(tree)) continue;
    PrintMessage("ERROR: Kestrel does not yet suppport calibration of tips or\n");
    return Refuse("       interior nodes under the %s clock prior.\n", clockPrior.c_str());
  }
  return NO_ERROR;
}

template <class Condition>
bool HoldsForSomeTree(Condition condition) {
  for (int i = 0; i < numTrees(); ++i) {
    if (condition(TreeOfFirstChain(i))) return YES;
  }
  return NO;
}

// Whether the calibration of a constraint dates a node, or would if another one didn't.
bool IsUsed(int constraint) {
  return HoldsForSomeTree([constraint](const BinaryTree& tree) {
    const std::vector<int>& flags = tree.constraintFlags;
    // There may be fewer flags than constraints; a constraint beyond their end counts as not
    // flagged.
    const bool isSame = constraint < std::ssize(flags) && flags[constraint] == kSameAsAnother;
    if (isSame && tree.isCalibrated) return YES;
    const Calibration* calibration = &constraints.nodeCalibration[constraint];
    // Compares addresses, not contents: a dated node points into constraints.nodeCalibration, so
    // two constraints with equal dates stay apart.
    return std::ranges::find(tree.allDownPass, calibration, &TreeNode::calib) !=
           tree.allDownPass.end();
  });
}

// A calibrated constraint dates a node only when a clock tree has to satisfy it.
void TellUnusedCalibrations() {
  // Calibrations may be defined without a division that asks for calibrated node ages; then there
  // is nothing to tell.
  if (std::ranges::find(modelParams, "Calibrated", &ModelParams::nodeAgePr) == modelParams.end()) {
    return;
  }
  const bool hasClock = HoldsForSomeTree([](const BinaryTree& tree) { return tree.isClock; });
  for (int i = 0; i < constraints.numDefinedConstraints(); ++i) {
    if (constraints.nodeCalibration[i].prior == CALIB_UNCONSTRAINED || IsUsed(i)) continue;
    // The sentence runs over both messages: with a clock it ends in "no topology prior has this
    // constraint", without one in "no tree has a clock".
    PrintMessage("WARNING: The calibration of '%s' has no effect, since no %s\n",
                 constraints.constraintNames[i].c_str(),
                 hasClock ? "topology prior" : "tree has a");
    PrintMessage("   %s.\n", hasClock ? "has this constraint ('prset topologypr=constraints(...)')"
                                      : "clock ('prset brlenspr=clock:uniform')");
  }
}

}  // namespace

Status CheckModel() {
  TellUnusedCalibrations();
  if (CheckCalibratedClockRate() != NO_ERROR) return ERROR;
  if (CheckCoalescentClockRate() != NO_ERROR) return ERROR;
  const auto numGeneTrees =
      std::ranges::count(modelParams, "Speciestree", &ModelParams::topologyPr);
  if (numGeneTrees == 0) {
    return CheckForMissingSpeciesTree() == NO_ERROR ? CheckCalibrations() : ERROR;
  }
  // With two divisions, a count of 1 is refused here and a count of 2 goes on to CheckGeneTrees.
  if (numGeneTrees < characters.numCurrentDivisions) {
    PrintMessage("ERROR: If one gene tree has a speciestree prior then all\n");
    return Refuse("       gene trees must have the same prior.\n");
  }
  return CheckGeneTrees();
}

}  // namespace kestrel
