/*
 * Checks that a start keeps trees and values within the model and honours what the user has given.
 * Each test sets up a small model of six taxa by commands, then calls SetStartState directly with
 * a fixed seed. Most checks look at the second chain, so that work done for the first chain alone
 * would show. No test appends to an earlier run, so the checkpoint record stays unused.
 */
#include "kestrel/mcmc/start_state.hpp"

#include <set>

#include <gmock/gmock.h>

#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

class StartStateTest : public KestrelTest {
 protected:
  // Two divisions and two chains.
  void SetUpModel(const std::string& settings) {
    chainParams.numRuns = 1;
    chainParams.numChains = 2;
    ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGT", "c ACGT", "d ACGT", "e ACGT", "f ACGT"},
                                "datatype=mixed(dna:1-2,dna:3-4)") +
                      settings),
              NO_ERROR)
        << printed;
  }

  // The seed variable is the same at each call, so different outcomes come from the options and
  // the state before.
  void Start(const std::string& options) {
    ASSERT_EQ(Execute("mcmcp " + options + ";"), NO_ERROR);
    Seed seed = 1;
    CheckPointInfo earlier;
    ASSERT_EQ(SetStartState(seed, earlier), NO_ERROR);
  }

  // Goes through the branch length parameter, so that divisions with unlinked lengths each show
  // their own tree.
  static std::string Topology(int division, int chain) {
    return TextOf(GetTree(*modelSettings[division].brlensParam, chain, 0));
  }
};

struct ModelCase {
  std::string name, settings;
  bool isFixed = NO;
};
class PerturbationTest : public StartStateTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(PerturbationTest, KeepsTreesWithinTheModel) {
  SetUpModel(GetParam().settings);
  const std::string before = Topology(0, 1);
  Start("nperts=3");
  EXPECT_EQ(Topology(0, 1) == before, GetParam().isFixed);
  // The divisions share one topology, so their trees have to agree after the perturbation even if
  // each has its own branch lengths.
  EXPECT_EQ(Topology(0, 1), Topology(1, 1));
  for (const Param& param : params) {
    if (param.treeIndex >= 0) {
      EXPECT_TRUE(IsTreeConsistent(param, {1, 0})) << param.name;
    }
  }
}
// In the user's clock tree every tip lies 3 below the root: 1 + 1 + 1 for a to d, 1 + 2 for e and
// f.
INSTANTIATE_TEST_SUITE_P(
    Models, PerturbationTest,
    testing::Values(
        ModelCase{"SeveralBranchLengths", "unlink brlens=(all);"},
        ModelCase{"Constraint", "constraint pair=a b;\nprset topologypr=constraints(pair);"},
        ModelCase{"RelaxedClock", "prset brlenspr=clock:uniform clockvarpr=igr;"},
        ModelCase{"UserTreeWithAClockRate",
                  "prset brlenspr=clock:uniform clockratepr=fixed(0.01) treeagepr=fixed(9);\n"
                  "begin trees;\ntree t=(((a:1,b:1):1,(c:1,d:1):1):1,(e:1,f:1):2);\nend;\n"
                  "startvals tau=t v=t;"},
        ModelCase{"FixedTopology",
                  "begin trees;\ntree t=((a,b),((c,d),e),f);\nend;\nprset topologypr=fixed(t);",
                  YES}),
    [](const auto& test) { return test.param.name; });

TEST_F(StartStateTest, PerturbedTreesKeepAFixedAge) {
  SetUpModel("prset brlenspr=clock:uniform treeagepr=fixed(0.3);");
  Start("nperts=2");
  EXPECT_EQ(GetTreeFromIndex(0, 1, 0).root->left->nodeDepth, 0.3);
}

TEST_F(StartStateTest, ValuesAreKeptOrReset) {
  SetUpModel("lset rates=gamma;\nstartvals alpha=(3);");
  const auto shape = [] { return GetParamVals(*modelSettings[0].shape, 1, 0)[0]; };
  Start("startparams=current");
  EXPECT_EQ(shape(), 3.0);
  Start("startparams=reset");
  EXPECT_EQ(shape(), 100.0);
}

// Whatever the gene trees that an earlier seed had drawn for it.
TEST_F(StartStateTest, GeneTreesOfANewSeedMakeRoomForTheGivenSpeciesTree) {
  SetUpModel(
      "speciespartition sp = A: a b, B: c d, C: e f; set speciespartition=sp;\n"
      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;\n"
      "begin trees;\ntranslate 1 A, 2 B, 3 C;\ntree s = [&R] ((1:0.002,2:0.002):0.001,3:0.003);\n"
      "end;");
  const Param& species = *modelSettings[0].speciesTreeParam;
  std::set<std::string> starts;
  int accepted = 0;
  for (int seed = 1; seed <= 100; ++seed) {
    ASSERT_EQ(Execute("set seed=" + std::to_string(seed) + "; lset nst=1;"), NO_ERROR);
    // A seed may leave a state in which the species tree is refused; such a round is passed over.
    if (Execute("startvals spt=s;") != NO_ERROR) continue;
    ++accepted;
    // From here on each round has the same seed, so all accepted rounds must end with the same
    // trees.
    ASSERT_EQ(Execute("set seed=7;"), NO_ERROR);
    Start("nperts=0");
    EXPECT_TRUE(IsTreeConsistent(species, {1, 0}));
    // The depth that the user's tree gives: 0.002 + 0.001.
    EXPECT_EQ(GetTree(species, 1, 0).root->left->nodeDepth, 0.003);
    starts.insert(Topology(0, 0) + Topology(0, 1));
  }
  // With a single accepted seed the comparison below would prove nothing.
  EXPECT_GT(accepted, 1);
  EXPECT_EQ(starts.size(), 1);
}

}  // namespace
}  // namespace kestrel
