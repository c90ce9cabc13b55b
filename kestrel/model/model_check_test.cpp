/*
 * Runs CheckModel on a small hand-made state, once for each CheckCase. The fixture fills the
 * global settings, divisions and trees, the function of the case adjusts them, and the test
 * compares the status and the printed text. The destructor empties the globals again, because they
 * outlive the fixture and would carry over into the next case.
 */
#include "kestrel/model/model_check.hpp"

#include <functional>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Two divisions with a tree each, whose nodes are a tip and the root, and a species tree.
struct CheckCase {
  std::string name;
  // Gets division 1 and tree 1; cases that need more reach for the globals themselves.
  std::function<void(ModelParams& model, BinaryTree& tree)> set;
  // When empty, nothing may be printed; otherwise it is enough that the output contains it.
  std::string message;
  Status status;
};

class CheckModelTest : public testing::TestWithParam<CheckCase> {
 protected:
  CheckModelTest() {
    // Lets warnings pass without a question, which would wait for an answer.
    settings.noWarn = YES;
    characters.numCurrentDivisions = 2;
    modelParams.resize(2);
    chainStates.mcmcTree.Allocate(1, 3);
    for (int i = 0; i < 3; ++i) {
      TreePtr& tree = chainStates.mcmcTree.Row(0, 0)[i];
      tree = std::make_unique<BinaryTree>();
      // Gives divisions 0, 1 and 0, so the species tree, the last of the three, reads the settings
      // of division 0.
      tree->divisions = {i % 2};
      tree->isClock = YES;
      // Comes before the addresses are taken, since resizing can move the nodes.
      tree->nodes.resize(2);
      tree->allDownPass = {&tree->nodes[0], &tree->nodes[1]};
    }
  }
  ~CheckModelTest() override {
    settings = {};
    characters = {};
    modelParams.clear();
    chainStates = {};
    constraints = {};
  }
};

TEST_P(CheckModelTest, LooksAtClocksAndCalibrations) {
  GetParam().set(modelParams[1], GetTreeFromIndex(1, 0, 0));
  testing::internal::CaptureStdout();
  EXPECT_EQ(CheckModel(), GetParam().status);
  const std::string text = testing::internal::GetCapturedStdout();
  if (GetParam().message.empty()) {
    EXPECT_THAT(text, IsEmpty());
  } else {
    EXPECT_THAT(text, HasSubstr(GetParam().message));
  }
}

void Fold(ModelParams& model) {
  model.topologyPr = "Speciestree";
  model.clockPrior = "Speciestreecoalescence";
  // A clock rate that isn't fixed to 1 keeps the coalescent warning out of the cases built on
  // this.
  model.clockRatePr = "Exponential";
}

INSTANTIATE_TEST_SUITE_P(
    Models, CheckModelTest,
    testing::Values(
        CheckCase{"CalibratedWithoutAClockRate",
                  [](auto& /*model*/, auto& tree) { tree.isCalibrated = YES; },
                  "   WARNING: You have calibrated the tree but the clock rate is fixed to 1.0.\n",
                  NO_ERROR},
        CheckCase{"CalibratedWithAClockRate",
                  [](auto& model, auto& tree) {
                    // The dated tip passes under the default clock prior; under Birthdeath the
                    // same date is refused further down.
                    tree.isCalibrated = tree.nodes[0].isDated = YES;
                    // The rate is still fixed, but away from 1, so the warning stays out.
                    model.clockRateFix = 2.0;
                  },
                  "", NO_ERROR},
        CheckCase{"CalibrationOutsideTheTopologyPrior",
                  [](auto& model, auto& /*tree*/) {
                    model.nodeAgePr = "Calibrated";
                    constraints.constraintNames = {"apes"};
                    // Calibrated but attached to no node, while the trees have clocks: the message
                    // blames the topology prior.
                    constraints.nodeCalibration = {{.prior = CALIB_FIXED}};
                  },
                  "   WARNING: The calibration of 'apes' has no effect", NO_ERROR},
        CheckCase{"CalibrationWithoutAClock",
                  [](auto& model, auto& /*tree*/) {
                    model.nodeAgePr = "Calibrated";
                    constraints.constraintNames = {"apes"};
                    constraints.nodeCalibration = {{.prior = CALIB_FIXED}};
                    // Takes the clock from all three trees, since a single clock tree would be
                    // enough to get the other wording.
                    for (int i = 0; i < 3; ++i) GetTreeFromIndex(i, 0, 0).isClock = NO;
                  },
                  "'apes' has no effect, since no tree has a\n"
                  "      clock ('prset brlenspr=clock:uniform').\n",
                  NO_ERROR},
        CheckCase{"CalibrationInTheTree",
                  [](auto& model, auto& tree) {
                    model.nodeAgePr = "Calibrated";
                    constraints.constraintNames = {"apes"};
                    constraints.nodeCalibration = {{.prior = CALIB_FIXED}};
                    // Points at the element itself, as IsUsed compares addresses, so the vector
                    // has to be filled first.
                    tree.nodes[0].calib = &constraints.nodeCalibration[0];
                  },
                  "", NO_ERROR},
        CheckCase{"Coalescence",
                  [](auto& model, auto& /*tree*/) { model.clockPrior = "Coalescence"; },
                  "   WARNING: You are using a coalescent model but the clock rate is fixed to "
                  "1.0.\n",
                  NO_ERROR},
        CheckCase{"CoalescenceWithoutAClock",
                  [](auto& model, auto& tree) {
                    model.clockPrior = "Coalescence";
                    // The prior alone would give the warning of the case before.
                    tree.isClock = NO;
                  },
                  "", NO_ERROR},
        CheckCase{"DatedTipUnderBirthDeath",
                  [](auto& model, auto& tree) {
                    tree.isCalibrated = tree.nodes[0].isDated = YES;
                    // The clock rate is still fixed to 1, so a warning precedes the error; with
                    // noWarn the check goes on to reach it.
                    model.clockPrior = "Birthdeath";
                  },
                  "          interior nodes under the Birthdeath clock prior.\n", ERROR},
        CheckCase{"OneGeneOutsideTheSpeciesTree", [](auto& model, auto& /*tree*/) { Fold(model); },
                  "   ERROR: If one gene tree has a speciestree prior then all\n", ERROR},
        CheckCase{"NoSpeciesTree",
                  [](auto& model, auto& /*tree*/) {
                    Fold(model);
                    // With no division folding, CheckModel looks for a missing species tree and
                    // finds the clock prior that Fold has left.
                    model.topologyPr = "Uniform";
                  },
                  "   ERROR: The speciestreecoalescence prior is for gene trees that fold into a\n",
                  ERROR},
        CheckCase{"GenesInTheSpeciesTree",
                  [](auto& /*model*/, auto& /*tree*/) {
                    for (ModelParams& model : modelParams) Fold(model);
                  },
                  "", NO_ERROR},
        CheckCase{"DatedGeneTree",
                  [](auto& /*model*/, auto& tree) {
                    for (ModelParams& model : modelParams) Fold(model);
                    tree.isCalibrated = tree.nodes[0].isDated = YES;
                  },
                  "   ERROR: Gene trees cannot be individually calibrated\n", ERROR},
        CheckCase{"GeneTreeOfAnotherPrior",
                  [](auto& model, auto& /*tree*/) {
                    for (ModelParams& each : modelParams) Fold(each);
                    // Both topology priors still say Speciestree, so the count passes and
                    // CheckGeneTrees stops at tree 1.
                    model.clockPrior = "Birthdeath";
                  },
                  "   ERROR: All gene trees must have a speciestreecoalescence prior\n", ERROR},
        CheckCase{"GeneTreeOfAnotherPopulation",
                  [](auto& model, auto& /*tree*/) {
                    for (ModelParams& each : modelParams) {
                      Fold(each);
                      // Population sizes apply under a clock only; without this, CheckPopulations
                      // would skip the division.
                      each.brlensPr = "Clock";
                    }
                    model.popSizeLognormal[0] = 1.0;
                  },
                  "   ERROR: All gene trees must have the same population size prior\n", ERROR}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
