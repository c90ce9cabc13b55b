/*
 * Builds species trees that fit under a set of gene trees, and computes the densities of gene
 * trees within them and of proposed species trees. Gene trees are reduced to a matrix with the
 * smallest depth at which each pair of species meets; joining species by ascending depth turns
 * such a matrix into a tree. For the coalescent density, gene tree nodes are sorted into the
 * branches of the species tree, whose lineages are then followed from the tips up. The code leans
 * on down passes that reach children before their ancestors, and on a root that only sits above
 * the top node.
 */
#include "kestrel/model/species_trees.hpp"

#include <algorithm>
#include <cmath>
#include <functional>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/clock_tree_priors.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"
#include "kestrel/trees/node_listings.hpp"

namespace kestrel {
namespace {

// Right below the gene trees the proposals find no way on.
constexpr KesFlt kStartShare = 0.9;
constexpr KesFlt kSmallestGap = 1e-200;  // its hazard is still finite

// Size of the upper triangle without its diagonal: 3 species make 3 pairs.
int NumPairs() { return taxa.numSpecies * (taxa.numSpecies - 1) / 2; }

// By the index of the tip.
std::vector<int> SpeciesOfTaxa() {
  // Deleted taxa get no entry, so positions here are tip indices and not taxon numbers: with taxon
  // 0 deleted, entry 0 belongs to taxon 1.
  std::vector<int> species;
  for (int taxon = 0; taxon < taxa.numTaxa; ++taxon) {
    if (!taxa.taxaInfo[taxon].isDeleted) species.push_back(taxa.SpeciesOf(taxon));
  }
  return species;
}

std::vector<int> AllSpecies() {
  std::vector<int> species;
  for (int i = 0; i < taxa.numSpecies; ++i) species.push_back(i);
  return species;
}

template <class Visit>
void VisitElements(std::span<const BitsLong> set, Visit visit) {
  const int end = static_cast<int>(set.size()) * nBitsInALong;
  // Relies on both functions giving at least `end` when no further element is left.
  for (int i = FirstTaxonInPartition(set); i < end; i = NextTaxonInPartition(i, set)) visit(i);
}

// Calls visit(node, pair) for each pair of species that meet at a node, one from either side.
template <class Visit>
void VisitPairs(const BinaryTree& tree, const std::vector<int>& speciesOfTips, Visit visit) {
  const int words = WordsInBitSet(taxa.numSpecies);
  // One bit set per node in a single buffer, at the node's index. A node's set is the union of its
  // children's, which the down pass has filled by then.
  BitSet space(tree.nodes.size() * words);
  const auto speciesBelow = [&](const TreeNode* node) {
    return std::span(space).subspan(static_cast<std::size_t>(node->index) * words, words);
  };
  for (const TreeNode* node : tree.allDownPass) {
    if (node == tree.root) continue;
    const std::span<BitsLong> species = speciesBelow(node);
    if (node->left == nullptr) {
      SetBit(speciesOfTips[node->index], species);
      continue;
    }
    const std::span<const BitsLong> left = speciesBelow(node->left);
    const std::span<const BitsLong> right = speciesBelow(node->right);
    VisitElements(left, [&](int i) {
      VisitElements(right, [&](int j) {
        // In a gene tree a species can be on both sides. Left {A, B} and right {B, C} give AB, AC
        // and BC, but not BB. For the same reason a pair can come up at several nodes of one gene
        // tree.
        if (i != j) visit(*node, UpperTriangIndex(i, j, taxa.numSpecies));
      });
    });
    for (int word = 0; word < words; ++word) species[word] = left[word] | right[word];
  }
}

// Ties leave no room between nodes: the lower one gives way. Tips stay.
void SetLengths(BinaryTree& tree) {
  // Backwards, ancestors come first, so each node is compared with the final depth of its
  // ancestor. The two entries passed over are the root and the top node.
  for (auto p = tree.allDownPass.rbegin() + 2; p != tree.allDownPass.rend(); ++p) {
    TreeNode& node = **p;
    if (node.left != nullptr) {
      node.nodeDepth = std::min(node.nodeDepth, node.anc->nodeDepth - kMinBranchLength);
    }
    node.length = node.anc->nodeDepth - node.nodeDepth;
  }
  tree.root->left->length = 0.0;
}

// The node right below the root. It can't be called for the root, which has no ancestor.
bool IsTop(const TreeNode* node) { return node->anc->anc == nullptr; }

const TreeNode* CommonAncestor(const TreeNode* a, const TreeNode* b) {
  while (a != b) {
    // Moves the lower of the two up until they meet. The top node is never the one to move, so
    // neither pointer climbs to the root.
    const TreeNode*& lower = IsTop(b) || (!IsTop(a) && a->nodeDepth < b->nodeDepth) ? a : b;
    lower = lower->anc;
  }
  return a;
}

// The lineages of one gene in a branch of the species tree.
struct BranchLineages {
  int entering = 0;  // from below
  std::vector<KesFlt> joins;
};

// Sorts a gene tree into the branches of a species tree, by the index of the lower node. None when
// the trees don't fit.
std::vector<BranchLineages> SortIntoBranches(const BinaryTree& geneTree,
                                             const BinaryTree& speciesTree) {
  const std::vector<const TreeNode*> lowest = MapGeneTreeToSpeciesTree(geneTree, speciesTree);
  std::vector<BranchLineages> branches(speciesTree.nodes.size());
  for (const TreeNode* node : geneTree.allDownPass) {
    if (node == geneTree.root) continue;
    const TreeNode* branch = lowest[node->index];
    // A join below the species node that holds all its species would come before these share a
    // population. Otherwise the join climbs to the branch that spans its depth; a depth equal to
    // that of the next species node counts as above it. Between species nodes at 1 and 3, a join
    // at 2 stays in the lower one's branch, while one at 3 goes on to the upper one's.
    if (node->nodeDepth < branch->nodeDepth) return {};
    while (!IsTop(branch) && branch->anc->nodeDepth <= node->nodeDepth) branch = branch->anc;
    if (node->left == nullptr) {
      ++branches[branch->index].entering;
    } else {
      branches[branch->index].joins.push_back(node->nodeDepth);
    }
  }
  return branches;
}

void FitSpeciesTree(const Param& param, int chain) {
  PairDepths depths = GetMinDepthMatrix(GeneTreesIn(param, {chain, 0}));
  // Every pair shrinks by the same factor, so the order of joining stays that of the gene trees,
  // and each node ends up below the smallest depth of its pairs.
  for (KesFlt& depth : depths) depth *= kStartShare;
  BinaryTree& tree = GetTree(param, chain, 0);
  GetSpeciesTreeFromMinDepths(tree, depths);
  tree.userBrlens = YES;  // they come from the gene trees, not from ages
}

}  // namespace

const Param* FindSpeciesTree() {
  const auto found = std::ranges::find(params, int{PARAM_SPECIESTREE}, &Param::paramType);
  return found == params.end() ? nullptr : &*found;
}

GeneTrees GeneTreesIn(const Param& speciesTree, const ChainState& state) {
  GeneTrees trees;
  for (const Param* topology : speciesTree.subParams) {
    trees.push_back(&state.Tree(*topology));
  }
  return trees;
}

PairDepths GetMinDepthMatrix(const GeneTrees& geneTrees) {
  // No pair meets above the top of the first tree that holds it, so that depth is a sound starting
  // maximum. There has to be at least one gene tree.
  PairDepths depths(NumPairs(), geneTrees[0]->root->left->nodeDepth);
  const std::vector<int> species = SpeciesOfTaxa();
  for (const BinaryTree* tree : geneTrees) {
    VisitPairs(*tree, species, [&depths](const TreeNode& node, int pair) {
      depths[pair] = std::min(depths[pair], node.nodeDepth);
    });
  }
  return depths;
}

PairDepths GetDepthMatrix(const BinaryTree& speciesTree) {
  PairDepths depths(NumPairs());
  // Each pair meets at just one node of a species tree, so no minimum is needed. Tip indices are
  // species numbers here.
  VisitPairs(speciesTree, AllSpecies(),
             [&depths](const TreeNode& node, int pair) { depths[pair] = node.nodeDepth; });
  return depths;
}

void GetSpeciesTreeFromMinDepths(BinaryTree& speciesTree, const PairDepths& depths) {
  const std::vector<std::string>& names = taxa.speciesNameSets[taxa.speciespartitionNum].names;
  const int numSpecies = taxa.numSpecies;
  struct Pair {
    KesFlt depth;
    int first;
    int second;
  };
  std::vector<Pair> pairs;
  for (int i = 0; i < numSpecies; ++i) {
    for (int j = i + 1; j < numSpecies; ++j) {
      pairs.push_back({depths[UpperTriangIndex(i, j, numSpecies)], i, j});
    }
  }
  // The order of equal depths is left open by the sort, so which of the tied groups join first
  // isn't fixed.
  std::ranges::sort(pairs, {}, &Pair::depth);

  ClearLinks(speciesTree);
  std::vector<TreeNode>& nodes = speciesTree.nodes;
  for (int i = 0; i < speciesTree.nNodes; ++i) {
    ResetTreeNode(nodes[i]);
    nodes[i].index = i;
    if (i < numSpecies) nodes[i].label = names[i];
  }
  // The topmost node of the group that a species is in so far. It works because the root is linked
  // only after the last join.
  const auto groupOf = [&nodes](int species) {
    TreeNode* node = &nodes[species];
    while (node->anc != nullptr) node = node->anc;
    return node;
  };
  // With a single species nothing is joined, and its tip remains the top.
  TreeNode* top = nodes.data();
  int next = numSpecies;
  for (const auto& [depth, first, second] : pairs) {
    TreeNode* left = groupOf(first);
    TreeNode* right = groupOf(second);
    // Already joined at a smaller depth. With AB 3, AC 2 and BC 1, B and C join at 1 and A at 2,
    // so the pair AB is passed over.
    if (left == right) continue;
    top = &nodes[next++];
    top->nodeDepth = depth;
    Join(*top, *left, *right);
  }
  TreeNode& root = nodes[next];
  root.left = top;
  top->anc = &root;
  speciesTree.root = &root;
  GetDownPass(speciesTree);
  // Needs the down pass just made, and may lower nodes that tie with their ancestors.
  SetLengths(speciesTree);
}

KesFlt GetMeanDist(const BinaryTree& speciesTree, const PairDepths& minDepths) {
  std::vector<KesFlt> gaps(speciesTree.nodes.size(), kInfinity);
  VisitPairs(speciesTree, AllSpecies(), [&](const TreeNode& node, int pair) {
    // The closest pair limits how far a node could rise, so only the smallest gap counts.
    gaps[node.index] = std::min(gaps[node.index], minDepths[pair] - node.nodeDepth);
  });
  KesFlt sum = 0.0;
  for (const TreeNode* node : speciesTree.intDownPass) sum += gaps[node->index];
  return sum / speciesTree.nIntNodes;
}

void ModifyDepthMatrix(PairDepths& depths, Seed& seed, KesFlt lambda) {
  for (KesFlt& depth : depths) {
    // Inverts the distribution function of the truncated exponential. A draw of 0 leaves the depth
    // as it is and a draw of 1 would take it to 0; with lambda = 1 and depth = 1, a draw of 0.5
    // gives about 0.62. The functions log1p and expm1 keep precision when lambda * depth is small.
    depth += std::log1p(std::expm1(-lambda * depth) * RandomNumber(seed)) / lambda;
  }
}

// A node has the smallest of the depths drawn for its pairs. With f and F of the truncated
// exponential of each pair, its density at the depth h is the sum over j of
// f_j(h) * product over k != j of (1 - F_k(h)), or product of all (1 - F) * sum of f / (1 - F).
KesFlt LnProposalProbSpeciesTree(const BinaryTree& speciesTree, const PairDepths& minDepths,
                                 KesFlt lambda) {
  KesFlt sum = 0.0;
  std::vector<KesFlt> hazards(speciesTree.nodes.size());
  VisitPairs(speciesTree, AllSpecies(), [&](const TreeNode& node, int pair) {
    const KesFlt gap = std::max(minDepths[pair] - node.nodeDepth, kSmallestGap);
    // The chance that the pair's lowered depth isn't below the node: its drop is at most the gap,
    // given that it is at most the whole depth. This is 1 - F; in the hazard f / (1 - F) the
    // normalizing term cancels.
    sum += std::log(std::expm1(-lambda * gap) / std::expm1(-lambda * minDepths[pair]));
    hazards[node.index] += lambda / std::expm1(lambda * gap);
  });
  for (const TreeNode* node : speciesTree.intDownPass) sum += std::log(hazards[node->index]);
  return sum;
}

std::vector<const TreeNode*> MapGeneTreeToSpeciesTree(const BinaryTree& geneTree,
                                                      const BinaryTree& speciesTree) {
  const std::vector<int> species = SpeciesOfTaxa();
  std::vector<const TreeNode*> tips(taxa.numSpecies);
  for (const TreeNode* node : speciesTree.allDownPass) {
    if (node->left == nullptr) tips[node->index] = node;
  }
  std::vector<const TreeNode*> lowest(geneTree.nodes.size());
  // Children come first, so their entries are ready when a node combines them. The root's entry
  // stays null.
  for (const TreeNode* node : geneTree.allDownPass) {
    if (node == geneTree.root) continue;
    lowest[node->index] = node->left == nullptr ? tips[species[node->index]]
                                                : CommonAncestor(lowest[node->left->index],
                                                                 lowest[node->right->index]);
  }
  return lowest;
}

KesFlt LnPriorProbGeneTree(const BinaryTree& geneTree, const BinaryTree& speciesTree,
                           std::span<const KesFlt> popSizes, KesFlt clockRate) {
  std::vector<BranchLineages> branches = SortIntoBranches(geneTree, speciesTree);
  if (branches.empty()) return kLnZero;
  const KesFlt ploidy = PloidyFactor(modelParams[geneTree.divisions[0]].ploidy);
  KesFlt sum = 0.0;
  // Down pass order matters: a branch needs the lineages that its children leave over before it is
  // handled.
  for (const TreeNode* node : speciesTree.allDownPass) {
    if (node == speciesTree.root) continue;
    auto& [lineages, joins] = branches[node->index];
    std::ranges::sort(joins);
    const KesFlt theta = ploidy * popSizes[popSizes.size() == 1 ? 0 : node->index];
    KesFlt depth = node->nodeDepth;
    // Nothing happens up to the next depth.
    const auto pass = [&, &lineages = lineages](KesFlt next) {
      // Each of the n(n-1)/2 pairs joins at rate 2/theta, hence n(n-1)/theta in all. Three
      // lineages over 0.1 with theta 0.4 and clock rate 1 take off 6 * 0.1 / 0.4 = 1.5. Division
      // by the clock rate turns depths into ages.
      sum -= lineages * (lineages - 1.0) * (next - depth) / clockRate / theta;
      depth = next;
    };
    for (const KesFlt join : joins) {
      pass(join);
      sum += std::log(2.0 / theta);
      --lineages;
    }
    // The top branch has no upper end, and after its last join there is no pair left to wait for.
    if (IsTop(node)) continue;
    pass(node->anc->nodeDepth);
    branches[node->anc->index].entering += lineages;
  }
  return sum;
}

KesFlt LnJointGeneTreeSpeciesTreePr(const GeneTrees& geneTrees, const BinaryTree& speciesTree,
                                    const ChainState& state) {
  const ModelInfo& model = modelSettings[speciesTree.divisions[0]];
  const KesFlt clockRate = state.Value(model.clockRateParam, 1.0);
  const std::span<const KesFlt> popSizes = state.Values(*model.popSize);
  KesFlt sum = 0.0;
  for (const BinaryTree* geneTree : geneTrees) {
    const KesFlt lnPrior = LnPriorProbGeneTree(*geneTree, speciesTree, popSizes, clockRate);
    // Handed on unchanged instead of added, so that callers can compare the result with kLnZero.
    if (lnPrior == kLnZero) return kLnZero;
    sum += lnPrior;
  }
  return sum;
}

KesFlt LnSpeciesTreeProb(const ChainState& state) {
  const Param& speciesTree = *FindSpeciesTree();
  return LnJointGeneTreeSpeciesTreePr(GeneTreesIn(speciesTree, state), state.Tree(speciesTree),
                                      state);
}

bool IsBelowGeneTrees(const BinaryTree& speciesTree, const ChainState& state) {
  const GeneTrees geneTrees = GeneTreesIn(*FindSpeciesTree(), state);
  // Compares pair by pair, and equal depths still pass.
  return std::ranges::equal(GetDepthMatrix(speciesTree), GetMinDepthMatrix(geneTrees),
                            std::less_equal());
}

bool IsSpeciesTreeConsistent(const BinaryTree& speciesTree, const ChainState& state) {
  if (IsBelowGeneTrees(speciesTree, state)) return YES;
  ShowNodes(speciesTree.root, 0, speciesTree.isRooted);
  return NO;
}

Status FillSpeciesTreeParams(Seed& /*seed*/, int fromChain, int toChain) {
  // Draws nothing: the start tree follows from the gene trees alone, which therefore have to be in
  // place before this call.
  for (const Param& param : params) {
    if (param.paramType != PARAM_SPECIESTREE) continue;
    for (int chain = fromChain; chain < toChain; ++chain) FitSpeciesTree(param, chain);
  }
  return NO_ERROR;
}

void RefitSpeciesTree(int chain) {
  const Param& param = *FindSpeciesTree();
  // A species tree that still fits is left untouched.
  if (!IsBelowGeneTrees(GetTree(param, chain, 0), {chain, 0})) FitSpeciesTree(param, chain);
}

void ShowUpperTriangMatrix(std::span<const KesFlt> values, int n) {
  KestrelPrint("Upper triang matrix:\n");
  // Nine columns are the width of one "%.6f " entry below 10, so each row starts under its own
  // diagonal.
  const auto indent = [](int blocks) { KestrelPrint("%*s", 9 * blocks, ""); };
  for (int i = 0; i + 1 < n; ++i) {
    indent(i);
    for (int j = i + 1; j < n; ++j) KestrelPrint("%.6f ", values[UpperTriangIndex(i, j, n)]);
    KestrelPrint("\n");
  }
  indent(n - 1);
  KestrelPrint("\n\n");
}

}  // namespace kestrel
