/*
 * Checks RegraftCosts against tree lengths counted by a textbook method. For each pair of nodes
 * that Regraft accepts, the cost of the new place less that of the former one must equal the cost
 * of a change times the growth of the whole tree.
 */
#include "kestrel/moves/regraft_costs.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/testing/textbook_parsimony.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/moves/testing/bench_model.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/testing/regraft.hpp"

namespace kestrel {
namespace {

// Counts each character once, whatever its weight. The seven columns in WithSites all differ.
int TextbookLength(const BinaryTree& tree) {
  int length = 0;
  for (int site = 0; site < modelSettings[0].numCompChars; ++site) {
    std::vector<std::uint64_t> tips;
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      tips.push_back(TipStates(modelSettings[0], taxon, site));
    }
    length += TextbookParsimony(tips).Length(tree);
  }
  return length;
}

class RegraftCostsTest : public testing::TestWithParam<BenchModel> {
 protected:
  RegraftCostsTest() {
    MakeBenchModel(GetParam());
    modelSettings[0].parsMoveInUse = YES;
    InitParsSets();
  }
  ~RegraftCostsTest() override {
    FreeParsSets();
    FreeBenchModel();
  }
};

TEST_P(RegraftCostsTest, CountTheChangesThatEachPlaceAdds) {
  // Half of -ln(0.0645 / 4), about 2.06, since the warp below is 0.5.
  const KesFlt costOfChange = -0.5 * std::log((1.0 - std::exp(-4.0 / 3.0 * 0.05)) / 4.0);
  ChainCopies copies(0);
  const Param& topology = params[0];
  const int numNodes = copies.Now().Tree(topology).nNodes;
  int compared = 0;
  // The quotient picks the subtree and the remainder the place: with 12 nodes, 29 stands for node
  // 2 onto node 5.
  for (int i = 0; i < numNodes * numNodes; ++i) {
    copies.Begin();
    BinaryTree& tree = copies.Now().Edit(topology);
    if (Regraft(tree, tree.nodes[i / numNodes], tree.nodes[i % numNodes])) {
      // The costs are computed on the tree before the regraft. It can't be const, as the
      // constructor takes it apart for a while.
      BinaryTree& former = GetTree(topology, 0, copies.Before().Copy());
      const TreeNode& subtree = former.nodes[i / numNodes];
      Seed seed = 1;
      Try attempt = {.now = copies.Now(),
                     .before = copies.Before(),
                     .param = topology,
                     .tuning = {},
                     .seed = seed};
      // Reweighting stays 0, which leaves the weights exact, as the comparison needs.
      const RegraftCosts costs(former, subtree, {.warp = 0.5}, attempt);
      EXPECT_NEAR(costs.Of(former.nodes[i % numNodes]) - costs.Of(Sibling(subtree)),
                  costOfChange * (TextbookLength(tree) - TextbookLength(former)), 1e-9);
      ++compared;
    }
    copies.Reject();
  }
  // Fails if Regraft turns down so many pairs that hardly anything was compared.
  EXPECT_GT(compared, 50);
}

BenchModel WithSites(BenchModel model) {
  // R is A or G and Y is C or T, so some tips have sets of two states.
  model.sequences = {"AACAGTA", "ACCAGAA", "CCAATAR", "CAACTAY", "CARCTTC", "AACCGGA", "CGTACGC"};
  return model;
}

INSTANTIATE_TEST_SUITE_P(Trees, RegraftCostsTest,
                         testing::Values(WithSites(UnrootedTree("((1,(2,3)),((4,5),6),7)")),
                                         WithSites(ClockTree("((1,(2,3)),((4,5),(6,7)))"))),
                         [](const auto& test) { return test.index == 0 ? "Unrooted" : "Rooted"; });

}  // namespace
}  // namespace kestrel
