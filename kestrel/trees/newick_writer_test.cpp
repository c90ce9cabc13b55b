/*
 * Compares the text of small trees with what the writer should give for lengths, clock values,
 * events and population sizes. The fixture fills the global arrays with values that follow from
 * the node index, so a number in the expected text shows which parameter and which node it came
 * from.
 */
#include "kestrel/trees/newick_writer.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

// A state with the branch lengths `brlens`, with two relaxed clocks, and species with a population
// size for each branch.
class NewickWriterTest : public testing::Test {
 protected:
  // Used both to fill the arrays and to read them, so that the writer sees the values set here.
  static constexpr ChainState kState = {1, 1};

  NewickWriterTest() {
    settings.precision = 3;
    settings.scientific = NO;
    chainStates.paramValues.Allocate(2, 30);
    chainStates.cppEvents.Allocate(2, 10);
    modelSettings.resize(1);
    for (Param* param : {&events_, &rates_, &popSize_, &brlens_, &species_}) param->relParts = {0};
    events_.name = "Cppevents";
    events_.paramType = PARAM_CPPEVENTS;
    events_.nSubValues = events_.nEventNodes = 10;
    rates_.name = "Igrbrlens";
    rates_.paramType = PARAM_IGRBRANCHLENS;
    // The three parameters share one array of 30 values: events from 0, rates from 10 and
    // population sizes from 20, ten places each.
    rates_.valuesAt = 10;
    rates_.nSubValues = 10;
    popSize_.name = "Popsize";
    popSize_.paramType = PARAM_POPSIZE;
    popSize_.valuesAt = 20;
    popSize_.nValues = 10;
    modelSettings[0].popSize = &popSize_;
    species_.paramType = PARAM_SPECIESTREE;
    brlens_.paramType = PARAM_BRLENS;
    // Node i gets i, 10 + i and 20 + i, so 13.000 is the rate of node 3.
    for (int i = 0; i < 10; ++i) {
      GetParamSubVals(events_, kState.Slot(), kState.Copy())[i] = i;
      GetParamSubVals(rates_, kState.Slot(), kState.Copy())[i] = 10 + i;
      GetParamVals(popSize_, kState.Slot(), kState.Copy())[i] = 20 + i;
    }
    // Node 3 is the clade (1,2) in the three-tip trees below; the other branches have no events.
    GetParamEvents(events_, kState.Slot(), kState.Copy())[3] = {{0.25, 2.0}, {0.5, 0.5}};
  }
  // The settings, chain states and model settings are global, and modelSettings points to popSize_
  // here, so they are cleared before the members go.
  ~NewickWriterTest() override {
    settings = {};
    chainStates = {};
    modelSettings.clear();
  }

  std::string Write(const Param& param, const TreePtr& tree, bool showBrlens) {
    return TreeText(param, kState, tree->root->left, showBrlens, tree->isRooted);
  }

  Param events_, rates_, popSize_, brlens_, species_;
};

TEST_F(NewickWriterTest, UnrootedTreesEndWithTheRootTip) {
  const TreePtr tree = TreeFrom("((3:3,1:1):4,4:0.25,2:2)");
  // The last 2.000 is the length of the top's branch, written behind root tip 2.
  EXPECT_EQ(Write(brlens_, tree, YES), "((3:3.000,1:1.000):4.000,4:0.250,2:2.000)");
  EXPECT_EQ(Write(brlens_, tree, NO), "((3,1),4,2)");
  EXPECT_EQ(Write(brlens_, TreeFrom("(2,3,1)"), NO), "(2,3,1)");
}

TEST_F(NewickWriterTest, BranchesCarryTheirClockValues) {
  // The clocks are written in this order, behind the length.
  brlens_.subParams = {&events_, &rates_};
  const TreePtr tree = TreeFrom("((1:1,2:1):1,3:2)");
  EXPECT_EQ(Write(brlens_, tree, YES),
            "((1:1.000[&E Cppevents 0][&B Cppevents 0.000][&B Igrbrlens 10.000]"
            ",2:1.000[&E Cppevents 0][&B Cppevents 1.000][&B Igrbrlens 11.000])"
            ":1.000[&E Cppevents 2][&B Cppevents 3.000][&B Igrbrlens 13.000]"
            ",3:2.000[&E Cppevents 0][&B Cppevents 2.000][&B Igrbrlens 12.000])");

  // For a clock with events this function writes the events in place of the value, so "[&B
  // Cppevents" is missing here.
  EXPECT_EQ(EventTreeText(tree->root->left, kState, brlens_, YES),
            "((1:1.000[&E Cppevents 0][&B Igrbrlens 10.000],2:1.000[&E Cppevents 0]"
            "[&B Igrbrlens 11.000]):1.000[&E Cppevents 2: (0.250 2.000,0.500 0.500)]"
            "[&B Igrbrlens 13.000],3:2.000[&E Cppevents 0][&B Igrbrlens 12.000])");
}

TEST_F(NewickWriterTest, SpeciesTreesCarryPopulationSizes) {
  const TreePtr tree = TreeFrom("(1:1,2:1)");
  // Tips 1 and 2 are nodes 0 and 1, and the top is node 2, whose size of 22 stands behind the last
  // bracket.
  EXPECT_EQ(Write(species_, tree, YES),
            "(1:1.000[&N Popsize 20.000],2:1.000[&N Popsize 21.000])[&N Popsize 22.000]");
  // One size for all branches leaves no comments.
  popSize_.nValues = 1;
  EXPECT_EQ(Write(species_, tree, YES), "(1:1.000,2:1.000)");
}

TEST_F(NewickWriterTest, WritesOnStandardOutput) {
  const TreePtr tree = TreeFrom("((1:1,2:1):1,3:2)");
  testing::internal::CaptureStdout();
  // The events have no values of their own, so the means use the branch values: (0 + 3) / 2 = 1.5
  // for tip 1 and (3 + 4) / 2 = 3.5 for the clade.
  WriteEventTree(tree->root->left, kState, events_);
  // The lengths 10 to 13 are those of rates_; the tree's own lengths of 1 and 2 don't show.
  WriteEvolTree(tree->root->left, kState, rates_);
  // Written as rooted, so no root tip is added. None of the three functions ends its text with a
  // line break, which is why the expected texts follow each other directly.
  WriteTopologyToFile(stdout, tree->root->left, YES);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "((1:1.000[&E Cppevents 0][&B Cppevents 1.500],2:1.000[&E Cppevents 0]"
            "[&B Cppevents 2.000]):1.000[&E Cppevents 2: (0.250 2.000,0.500 0.500)]"
            "[&B Cppevents 3.500],3:2.000[&E Cppevents 0][&B Cppevents 3.000])"
            "((1:10.000,2:11.000):13.000,3:12.000)"
            "((1,2),3)");
}

}  // namespace
}  // namespace kestrel
