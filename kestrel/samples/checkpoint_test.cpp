/*
 * Checks that a checkpoint brings back what the chains held when it was written. Start loads a
 * tiny data set and sets up the analysis, so it has to come first; SampleValues then moves the
 * chains away from their starting state. The tests write the checkpoint with PrintCheckPoint and
 * either execute it after a fresh SetUpAnalysis and compare, or read back its header and text. The
 * parameterized test repeats the full round trip for many models, because each brings other
 * parameters into the file.
 */
#include "kestrel/samples/checkpoint.hpp"

#include <gmock/gmock.h>

#include "common/testing/full_disk.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/state_prior.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/samples/tree_lines.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// Everything that a chain has sampled, apart from the numbers of interior nodes.
struct ChainContents {
  std::vector<std::string> trees;
  std::vector<KesFlt> values;
  KesFlt lnPrior = 0.0;
};

// Per-branch values are indexed by node, and interior nodes may be numbered differently after a
// restore. ContentsOf therefore leaves these parameters out of its position-by-position list. A
// population size counts as one of them if it has more than one value.
bool IsByBranch(const Param& param) {
  return param.paramType == PARAM_CPPEVENTS || param.paramType == PARAM_TK02BRANCHRATES ||
         param.paramType == PARAM_IGRBRANCHLENS ||
         (param.paramType == PARAM_POPSIZE && param.nValues > 1);
}

ChainContents ContentsOf(int slot) {
  const ChainState state = CurrentState(slot);
  ChainContents contents;
  for (const Param* tree : PrintedTrees()) contents.trees.push_back(PrintTree(*tree, state, 0));
  for (const Param& param : params) {
    if (IsByBranch(param)) continue;
    // The rows differ in element type, so each is converted to KesFlt while it is appended. The
    // order follows params, which lets two results be compared by position.
    const auto add = [&contents](auto row) {
      contents.values.insert(contents.values.end(), row.begin(), row.end());
    };
    add(state.Values(param));
    add(state.SubValues(param));
    add(state.IntValues(param));
    add(state.StdStateFreqs(param));
  }
  contents.lnPrior = LogPrior(state);
  return contents;
}

// The name becomes part of the test's name, so it has to be unique and made of letters and digits.
// The format goes into the data block as its datatype, and the commands are executed right after
// that block.
struct ModelCase {
  std::string name;
  std::string format;
  std::string commands;
};

// Two runs of two chains.
class CheckpointTest : public KestrelTest, public testing::WithParamInterface<ModelCase> {
 protected:
  void Start(const std::string& format, const std::string& commands) {
    // DNA and protein can share the same rows, since A, C, G and T also stand for amino acids. All
    // rows have six characters, which the partitions of the model cases rely on; a codon model
    // sees two codons.
    const std::vector<std::string> rows =
        format == "standard"
            ? std::vector<std::string>{"ape 001011", "bat 011001", "cat 110101", "dog 100122"}
            : std::vector<std::string>{"ape ACGACA", "bat-2 ACTAGA", "cat AAGACA", "dog ACGTCA"};
    ASSERT_EQ(Execute(DataBlock(rows, "datatype=" + format) + commands), NO_ERROR) << printed;
    chainParams.chainFileName = "b";
    chainParams.numChains = 2;
    chainParams.runWithData = NO;
    chainParams.orderTaxa = YES;
    ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
    settings.precision = 10;
    // After some swaps.
    chainStates.numLocalChains = 4;
    // Slot 0 holds chain 1, slot 1 chain 3, slot 2 chain 2 and slot 3 chain 0. A mix-up of slots
    // and chain ids would thus show in the comparison.
    chainStates.chainId = {1, 3, 2, 0};
  }

  // Fills the branch values directly, because SampleValues doesn't run the moves of all
  // parameters. The values are written raw, which is why RefreshDerived has to follow for each
  // parameter changed here.
  static void DrawBranchValues(Seed& seed, int slot) {
    EditableState state(slot, 0);
    for (const Param& param : params) {
      // In a clock tree the branch lengths follow from the node depths, so they can't be drawn one
      // by one.
      if (param.paramType == PARAM_BRLENS && !GetTree(param, slot, 0).isClock) {
        for (TreeNode* node : GetTree(param, slot, 0).allDownPass) {
          // The root has no branch below it.
          if (node->anc != nullptr) node->length = RandomNumber(seed);
        }
      }
      if (!IsByBranch(param)) continue;
      const std::span<KesFlt> values = GetParamVals(param, slot, 0);
      for (KesFlt& value : values) value = RandomNumber(seed);
      // Population sizes have neither a fixed entry nor events, so the draws above are all they
      // need.
      if (param.paramType == PARAM_POPSIZE) continue;
      if (!values.empty()) values[GetTree(param, slot, 0).root->left->index] = 1.0;
      const std::span<BranchEvents> events = GetParamEvents(param, slot, 0);
      for (const TreeNode* node : GetTree(param, slot, 0).allDownPass) {
        // A branch without length can't hold events. The others get index % 3 equal copies of one
        // event: node 3 gets none, node 4 one and node 5 two, so empty and filled lists both
        // occur.
        if (events.empty() || node->length == 0.0) continue;
        events[node->index].assign(node->index % 3, {RandomNumber(seed), 2.0});
      }
      RefreshDerived(param, state);
    }
  }

  // Gives the chains something to remember.
  static void SampleValues() {
    SetUsedMoves();
    // Keeps the moves whose parameter has columns and comes before PARAM_CPPMULTDEV in the
    // enumeration; the rest would change values that DrawBranchValues sets.
    std::erase_if(usedMoves, [](const McmcMove* move) {
      return !HasColumns(*move->parm) || move->parm->paramType >= PARAM_CPPMULTDEV;
    });
    // The fixed seed makes a failure repeatable. It runs on from slot to slot, so the chains don't
    // all get the same draws.
    Seed seed = 1;
    for (int slot = 0; slot < chainStates.numLocalChains; ++slot) {
      DrawBranchValues(seed, slot);
      RunningChain chain(slot);
      for (McmcMove* move : usedMoves) {
        for (int i = 0; i < 20; ++i) chain.Step(*move, {}, seed);
      }
    }
  }
};

TEST_P(CheckpointTest, HoldsTheWholeState) {
  Start(GetParam().format, GetParam().commands);
  SampleValues();
  std::vector<ChainContents> saved(4);
  // Stored by chain id, not by slot: slot 1 holds chain 3, so its contents go to saved[3].
  for (int slot = 0; slot < 4; ++slot) saved[chainStates.chainId[slot]] = ContentsOf(slot);
  ASSERT_EQ(PrintCheckPoint(100, {}), NO_ERROR);

  // Sets the chains up anew, so that the values compared below have to come from the file and not
  // from memory.
  ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
  ASSERT_EQ(Execute("execute b.ckp;"), NO_ERROR) << printed << Read("b.ckp");
  for (int id = 0; id < 4; ++id) {
    // After the fresh setup, slot and chain id are expected to agree, so the id serves as the
    // slot.
    const ChainContents restored = ContentsOf(id);
    EXPECT_EQ(restored.trees, saved[id].trees);
    // Pointwise also fails when the two lists differ in length, so a lost value can't go
    // unnoticed.
    EXPECT_THAT(restored.values, testing::Pointwise(testing::DoubleNear(1e-12), saved[id].values));
    EXPECT_NEAR(restored.lnPrior, saved[id].lnPrior, 1e-8);
  }
}

// The cases with partitions divide the six characters, for example 1-3 and 4-6, and unlink
// parameters so that several trees or frequency sets must be restored. The dated cases calibrate
// tips or a constrained node, and the last lambda names each test after its case.
INSTANTIATE_TEST_SUITE_P(
    Models, CheckpointTest,
    testing::Values(
        ModelCase{"Rates", "dna", "lset nst=6 rates=invgamma covarion=yes;"},
        ModelCase{"GroupedRates", "dna", "lset nst=mixed rates=adgamma;"},
        ModelCase{"Kappa", "dna", "lset nst=2;"},
        ModelCase{"OmegaClasses", "dna", "lset nucmodel=codon omegavar=m3;"},
        ModelCase{"OmegaDistributions", "dna", "lset nucmodel=codon omegavar=m10;"},
        ModelCase{"ProteinModels", "protein", "prset aamodelpr=mixed;"},
        ModelCase{"Divisions", "dna",
                  "partition halves = 2: 1-3, 4-6; set partition=halves; prset ratepr=variable; "
                  "unlink topology=(all) brlens=(all) statefreq=(all);"},
        ModelCase{"Parsimony", "standard", "lset parsmodel=yes;"},
        ModelCase{"StandardFrequencies", "standard", "prset symdirihyperpr=exponential(1);"},
        ModelCase{"BirthDeath", "dna", "prset brlenspr=clock:birthdeath clockratepr=exp(1);"},
        ModelCase{"Coalescence", "dna", "prset brlenspr=clock:coalescence growthpr=normal(0,1);"},
        ModelCase{"DatedTips", "dna",
                  "calibrate ape=fixed(0.5) cat=uniform(0.1,0.9); prset brlenspr=clock:uniform "
                  "nodeagepr=calibrated clockratepr=lognormal(0,1);"},
        ModelCase{"DatedTipInSeveralTrees", "dna",
                  "partition genes = 3: 1-2, 3-4, 5-6; set partition=genes; "
                  "unlink topology=(all) brlens=(all); calibrate ape=fixed(0.1); "
                  "prset brlenspr=clock:uniform nodeagepr=calibrated clockratepr=exp(10);"},
        ModelCase{"DatedNode", "dna",
                  "constraint pair=ape cat; calibrate pair=uniform(0.5,2); prset "
                  "topologypr=constraints(pair) brlenspr=clock:uniform nodeagepr=calibrated "
                  "clockvarpr=igr clockratepr=exp(10);"},
        ModelCase{"BranchRates", "dna", "prset brlenspr=clock:uniform clockvarpr=tk02;"},
        ModelCase{"BranchLengths", "dna", "prset brlenspr=clock:uniform clockvarpr=igr;"},
        ModelCase{"RateChanges", "dna", "prset brlenspr=clock:uniform clockvarpr=cpp;"},
        ModelCase{"SpeciesTree", "dna",
                  "speciespartition species = A: ape bat-2, B: cat, C: dog; "
                  "set speciespartition=species; partition genes = 2: 1-3, 4-6; "
                  "set partition=genes; unlink topology=(all) brlens=(all); "
                  "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence "
                  "popvarpr=variable clockratepr=exp(10);"}),
    [](const auto& test) { return test.param.name; });

TEST_F(CheckpointTest, HoldsTheTuningOfProposals) {
  Start("dna", "lset rates=gamma;");
  SetUsedMoves();
  const std::string name = usedMoves[0]->name;
  // Chain 2 sits in slot 2, so the index means the same chain either way. The check of chains[1]
  // at the end shows that the value wasn't spread over the other chains.
  usedMoves[0]->chains[2].tuningParam[0] = 123.0;
  ASSERT_EQ(PrintCheckPoint(100, {}), NO_ERROR);
  ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
  ASSERT_EQ(Execute("execute b.ckp;"), NO_ERROR) << printed;
  // The list is built again after the new setup. Comparing the name first makes sure that the
  // tuning is read from the same move.
  SetUsedMoves();
  EXPECT_EQ(usedMoves[0]->name, name);
  EXPECT_EQ(usedMoves[0]->chains[2].tuningParam[0], 123.0);
  EXPECT_NE(usedMoves[0]->chains[1].tuningParam[0], 123.0);
}

TEST_F(CheckpointTest, SaysWhereTheRunStands) {
  Start("dna", "");
  chainParams.isSS = YES;
  stamp = "0123456789";
  // One sum for each of the two runs; ReadCheckPointInfo has to return them in this order.
  ASSERT_EQ(PrintCheckPoint(100, {-2.5, 0.0}), NO_ERROR);
  CheckPointInfo info;
  ASSERT_EQ(ReadCheckPointInfo("b.ckp", info), NO_ERROR);
  EXPECT_EQ(info.generation, 100);
  EXPECT_THAT(info.stepSums, testing::ElementsAre(-2.5, 0.0));
  // The file still holds two sums, so a reader that expects three must fail with a message.
  chainParams.numRuns = 3;
  testing::internal::CaptureStdout();
  EXPECT_EQ(ReadCheckPointInfo("b.ckp", info), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Not enough values"));
}

TEST_F(CheckpointTest, KeepsTheOneBefore) {
  Start("dna", "");
  // Each checkpoint pushes the one before into "b.ckp~": after 300 the backup is that of 200, and
  // that of 100 is gone.
  for (const int generation : {100, 200, 300}) {
    ASSERT_EQ(PrintCheckPoint(generation, {}), NO_ERROR);
  }
  EXPECT_THAT(Read("b.ckp"), HasSubstr("[generation: 300]"));
  EXPECT_THAT(Read("b.ckp~"), HasSubstr("[generation: 200]"));

  const std::string whole = Read("b.ckp");
  // While this object lives, writing the checkpoint is expected to fail. The file of generation
  // 300 must then be unchanged to the last byte.
  const common::FullDisk fullDisk(500);
  testing::internal::CaptureStdout();
  EXPECT_EQ(PrintCheckPoint(400, {}), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("checkpoint"));
  EXPECT_EQ(Read("b.ckp"), whole);
}

}  // namespace
}  // namespace kestrel
