/*
 * Checks that the proposals for gene trees and species trees sample the prior. Simulation draws
 * populations, species tree and gene trees straight from the model, without any of the proposals.
 * ExpectWhatIsSimulated averages a few quantities over many such draws and hands them to the
 * MoveBench as the values that the chain has to reach. A further test looks at the clock rate,
 * whose expected mean is known without simulation.
 */
#include "kestrel/moves/gene_trees.hpp"

#include <algorithm>
#include <cmath>

#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/moves/tree_process.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// No gene tree gets deeper. All species trees below this depth are equally likely.
constexpr KesFlt kMaxDepth = 1000.0;

// Each record gets its own place as index again. JoinTwo and MakeRoot then link the records anew,
// and MakeRoot finds the root by that index.
void Clear(BinaryTree& tree) {
  for (TreeNode& node : tree.nodes) {
    ResetTreeNode(node);
    node.index = node.memIndex;
  }
  ClearLinks(tree);
}

// The root is the record right after the top node. With two species the tips are 0 and 1, their
// ancestor is 2 and the root 3. The passes can be worked out only once all links are set, so
// GetDownPass comes last.
void MakeRoot(BinaryTree& tree, TreeNode& top) {
  tree.root = &tree.nodes[top.index + 1];
  tree.root->left = &top;
  top.anc = tree.root;
  top.length = 0.0;
  GetDownPass(tree);
}

// Joins two of the nodes at random. The next free record becomes their ancestor.
void JoinTwo(std::vector<TreeNode*>& nodes, TreeNode& ancestor, KesFlt depth, Seed& seed) {
  ancestor.nodeDepth = depth;
  // The first choice is erased before the second is made, so a node can't be joined to itself. The
  // list must hold at least two nodes, and it ends up one shorter, with the ancestor in place of
  // both.
  for (TreeNode** child : {&ancestor.left, &ancestor.right}) {
    const auto chosen = nodes.begin() + RandomIndex(static_cast<int>(nodes.size()), seed);
    *child = *chosen;
    (*chosen)->anc = &ancestor;
    (*chosen)->length = depth - (*chosen)->nodeDepth;
    nodes.erase(chosen);
  }
  nodes.push_back(&ancestor);
}

// A chain's state drawn from the model itself: first the sizes of populations, then the species
// tree, then the gene trees back in time.
class Simulation {
 public:
  explicit Simulation(Seed seed) : seed_(seed) {}

  // If a gene tree gets too deep, everything is drawn again, sizes and species tree included.
  // Repeating only the gene trees would favour species trees and sizes that seldom give room for
  // them.
  void Draw() {
    do {
      const Param& popSize = MoveBench::ParamOf(PARAM_POPSIZE);
      for (KesFlt& size : GetParamVals(popSize, 0, 0)) {
        size = popSize.min + RandomNumber(seed_) * (popSize.max - popSize.min);
      }
      DrawSpeciesTree();
    } while (!DrawGeneTrees());
  }

 private:
  static BinaryTree& SpeciesTree() { return GetTree(MoveBench::ParamOf(PARAM_SPECIESTREE), 0, 0); }

  void DrawSpeciesTree() {
    BinaryTree& tree = SpeciesTree();
    Clear(tree);
    // Sorted ages make each ancestor older than the nodes it joins, so no branch gets a negative
    // length.
    std::vector<KesFlt> depths(tree.nIntNodes);
    for (KesFlt& depth : depths) depth = RandomNumber(seed_) * kMaxDepth;
    std::ranges::sort(depths);
    std::vector<TreeNode*> nodes;
    // A tree with nIntNodes interior nodes has one tip more than that, and the tips come first
    // among the records.
    for (int i = 0; i <= tree.nIntNodes; ++i) nodes.push_back(&tree.nodes[i]);
    int next = tree.nIntNodes + 1;
    for (const KesFlt depth : depths) JoinTwo(nodes, tree.nodes[next++], depth, seed_);
    MakeRoot(tree, *nodes[0]);
  }

  bool DrawGeneTrees() {
    // Stops at the first gene tree that is too deep. The others may then be left from an earlier
    // draw, which does no harm because Draw starts over.
    return std::ranges::all_of(MoveBench::ParamOf(PARAM_SPECIESTREE).subParams,
                               [this](const Param* gene) {
                                 BinaryTree& tree = GetTree(*gene, 0, 0);
                                 DrawGeneTree(tree);
                                 return tree.root->left->nodeDepth < kMaxDepth;
                               });
  }

  void DrawGeneTree(BinaryTree& tree) {
    Clear(tree);
    const BinaryTree& species = SpeciesTree();
    const std::span<const KesFlt> sizes = GetParamVals(MoveBench::ParamOf(PARAM_POPSIZE), 0, 0);
    // For each species tree node, the gene lineages that are present in the branch above it.
    std::vector<std::vector<TreeNode*>> lineages(species.nodes.size());
    for (int tip = 0; tip < taxa.numTaxa; ++tip) {
      lineages[taxa.SpeciesOf(tip)].push_back(&tree.nodes[tip]);
    }
    int next = taxa.numTaxa;
    // Children have to come before their ancestors, since each branch passes the lineages it has
    // left on to the next one.
    for (const TreeNode* branch : species.allDownPass) {
      if (branch == species.root) continue;
      std::vector<TreeNode*>& nodes = lineages[branch->index];
      // There is either one size for all branches or one for each.
      const KesFlt size = sizes[sizes.size() == 1 ? 0 : branch->index];
      // The branch at the top has no end, so all lineages that reach it do meet.
      const KesFlt end = branch->anc == species.root ? kInfinity : branch->anc->nodeDepth;
      KesFlt depth = branch->nodeDepth;
      while (nodes.size() > 1) {
        // With a size of 100, three lineages wait 4 * 100 / (3 * 2), about 67, on average for the
        // next meeting, and two wait 200.
        const auto count = static_cast<KesFlt>(nodes.size());
        // Any two lineages of a diploid population meet after twice its size.
        depth -= std::log(1.0 - RandomNumber(seed_)) * 4.0 * size / (count * (count - 1.0));
        // A meeting beyond the end of the branch is dropped. The wait then starts afresh in the
        // ancestor's branch, which is right for exponential times, as they have no memory.
        if (depth > end) break;
        JoinTwo(nodes, tree.nodes[next++], depth, seed_);
      }
      std::ranges::copy(nodes, std::back_inserter(lineages[branch->anc->index]));
    }
    // The last record used is the ancestor of all tips.
    MakeRoot(tree, tree.nodes[next - 1]);
  }

  Seed seed_;
};

// In the first gene tree: the tip that forms a clade with tip 1, or 0.
int PartnerOfFirstTip(const ChainState& state) {
  // Goes by index, so the tip called 1 is record 0. A result of 1 to 3 is the other tip, and 0
  // can't be mistaken for a tip because record 0 isn't its own sibling. That makes the four shares
  // in ExpectWhatIsSimulated.
  const TreeNode& partner = Sibling(MoveBench::TreeOf(state).nodes[0]);
  return partner.left == nullptr ? partner.index : 0;
}

// The species part is the text of a speciespartition, and the commands run after it but before the
// priors of the trees are set.
struct SpeciesCase {
  std::string name;
  std::string species;
  std::string commands;
};

struct GeneTreeProposal {
  std::string name;
  MoveFunction function;
  std::vector<KesFlt> tuning = {};
};

// The parameters matter only to the TEST_P. The TEST_F cases use the class for its helpers and
// must not call GetParam.
class GeneTreesTest
    : public KestrelTest,
      public testing::WithParamInterface<std::tuple<GeneTreeProposal, SpeciesCase>> {
 protected:
  void Start(const SpeciesCase& species) {
    ASSERT_EQ(Execute(DataBlock({"a ACGTAC", "b ACGAAC", "c ACCACC", "d TCCACG"}) +
                      "speciespartition species = " + species.species +
                      "; set speciespartition=species;" + species.commands +
                      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence "
                      "popsizepr=uniform(50,200);"),
              NO_ERROR)
        << printed;
  }

  // What the simulation says on average about each quantity is what the chain has to find.
  void ExpectWhatIsSimulated(MoveBench& bench) {
    std::vector<std::pair<std::string, MoveBench::Quantity>> quantities = {
        {"size of the last population", bench.ValueOf(PARAM_POPSIZE, NumSizes() - 1)}};
    for (int i = 0; i < numTrees(); ++i) {
      const std::string tree = "tree " + std::to_string(i + 1);
      quantities.emplace_back(tree + ": root", [i](const ChainState& state) {
        return MoveBench::TreeOf(state, i).root->left->nodeDepth;
      });
      quantities.emplace_back(tree + ": length", [i](const ChainState& state) {
        return TreeLen(MoveBench::TreeOf(state, i));
      });
    }
    std::vector<KesFlt> means(quantities.size());
    std::vector<KesFlt> shares(4);
    constexpr int kDraws = MoveBench::kOnlyBooks ? 1 : 200'000;
    Simulation simulation(1);
    // Gives the quantities a view of the place that the simulation writes to, so the same
    // functions measure simulated trees and those of the chain.
    const ChainState state(0, 0);
    for (int draw = 0; draw < kDraws; ++draw) {
      simulation.Draw();
      for (std::size_t i = 0; i < means.size(); ++i) {
        means[i] += quantities[i].second(state) / kDraws;
      }
      shares[PartnerOfFirstTip(state)] += 1.0 / kDraws;
    }
    for (std::size_t i = 0; i < means.size(); ++i) {
      bench.ExpectMean(quantities[i].first, quantities[i].second, means[i]);
    }
    bench.ExpectShares("partner of the first tip", PartnerOfFirstTip, shares);
  }

  static int NumSizes() { return MoveBench::ParamOf(PARAM_POPSIZE).nValues; }
};

// The proposal under test changes the shape of gene trees. The three others are there so that
// ages, sizes and the species tree can also move on their own. A window of kMaxDepth always covers
// the whole interval open to a node.
TEST_P(GeneTreesTest, SampleThePrior) {
  const auto& [proposal, species] = GetParam();
  Start(species);
  MoveBench bench;
  bench.Use(Move_SpeciesTree, PARAM_SPECIESTREE);
  bench.Use(Move_NodeSliderGeneTree, PARAM_BRLENS, {kMaxDepth});
  bench.Use(Move_PopSizeM, PARAM_POPSIZE);
  bench.Use(proposal.function, PARAM_TOPOLOGY, proposal.tuning);
  ExpectWhatIsSimulated(bench);
  bench.Run(300'000);
}

// Here the default proposals work together on two gene trees within one species tree. Wider
// windows and more frequent changes of the population size help the chain to get around.
TEST_F(GeneTreesTest, SeveralGenesShareTheSpeciesTree) {
  Start({"", "A: 1 2, B: 3, C: 4",
         "partition genes = 2: 1-3, 4-6; set partition=genes;"
         "unlink topology=(all) brlens=(all);"});
  MoveBench bench;
  bench.UseDefaults();
  for (const auto& move : moves) {
    if (move->parm->paramType == PARAM_BRLENS) move->chains[0].tuningParam[0] = kMaxDepth;
    if (move->parm->paramType == PARAM_POPSIZE) move->chains[0].relProposalProb = 20.0;
  }
  ExpectWhatIsSimulated(bench);
  bench.Run(600'000);
}

// The ages in all trees stay, so the prior of the rate is all that counts.
TEST_F(GeneTreesTest, ClockRateMovesAllTreesTogether) {
  // A division under parsimony has neither the rate nor population sizes.
  for (const char* partition : {"",
                                "partition genes = 2: 1-3, 4-6; set partition=genes;"
                                "lset applyto=(1) parsmodel=yes;"}) {
    Start({"", "A: 1 2, B: 3, C: 4", std::string(partition) + "prset clockratepr=gamma(2,2);"});
    MoveBench bench;
    bench.Use(Move_ClockRateM, PARAM_CLOCKRATE, {3.0});
    // A gamma distribution with shape 2 and rate 2 has the mean 2 / 2 = 1.
    bench.ExpectMean("rate", bench.ValueOf(PARAM_CLOCKRATE), 1.0);
    bench.Run(50'000);
  }
}

// Three proposals times two species partitions make six cases, with names such as NNITwoSpecies.
// The NNI has no tuning values.
INSTANTIATE_TEST_SUITE_P(
    Proposals, GeneTreesTest,
    testing::Combine(testing::Values(GeneTreeProposal{"NNI", Move_GeneTree2},
                                     GeneTreeProposal{"ExtSPR", Move_GeneTree1, {0.5}},
                                     GeneTreeProposal{"ParsSPR", Move_GeneTree3, {0.1, 0.1}}),
                     testing::Values(SpeciesCase{"TwoSpecies", "A: 1 2, B: 3 4", ""},
                                     SpeciesCase{"ThreeSpecies", "A: 1 2, B: 3, C: 4",
                                                 "prset popvarpr=variable;"})),
    [](const auto& test) { return std::get<0>(test.param).name + std::get<1>(test.param).name; });

}  // namespace
}  // namespace kestrel
