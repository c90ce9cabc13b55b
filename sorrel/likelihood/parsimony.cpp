/*
 * Counts the changes that a tree needs, in one of two ways that `g_pars` selects: with sets of
 * states, where each change counts one, or with a cost for each state and a matrix of step costs.
 * Tips are filled in when the arrays are made; the walks then combine two subtrees at a time into
 * the side of the next edge, and the score is read off where the two sides of an edge meet. The
 * cost arrays are made only if `g_pars` is on at that time, so it has to be set before.
 */
#include "sorrel/likelihood/parsimony.hpp"

#include <algorithm>
#include <array>
#include <string_view>

#include "common/simd/pack.hpp"
#include "sorrel/alignment/character_states.hpp"
#include "sorrel/trees/side_walks.hpp"

namespace sorrel {
namespace {

// Two of these add up to 2000000000, which still fits into 32 bits with a step cost on top; three
// would not. CheapestChange returns at most this value, so the sums of two such results stay in
// range.
constexpr std::int32_t kImpossible = 1000000000;

// Costs of changes between amino acids, in the order A R N D C Q E G H I L K M F P S T W Y V.
// clang-format off
constexpr std::array<std::string_view, 20> kAminoAcidSteps{
    "03323322333333222332",
    "30232232222223222233",
    "32022223223122322323",
    "23202212233232333322",
    "32220332232332323123",
    "32223023132223233223",
    "23213202233223333222",
    "22322320333333323232",
    "32222123032232233323",
    "32233333302212322332",
    "32332233220322233222",
    "32123223223023322223",
    "32233223312202322232",
    "33222333222320323222",
    "22333233232333022333",
    "22232332323222202223",
    "22233333323223220333",
    "32331222332222323023",
    "33222223232232323203",
    "23323322322322333330"};
// clang-format on

void Get_Step_Mat(Phylo_Tree& tree) {
  const int n = tree.model->n_states;
  tree.step_mat.assign(n * n, 0);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      if (i == j) continue;
      // Without 20 states, a change between states of equal parity costs 1 and any other 2: from
      // state 0 it is 1 to state 2, and 2 to states 1 and 3. The diagonal keeps the zeros from
      // above.
      tree.step_mat[i * n + j] = n == 20 ? kAminoAcidSteps[i][j] - '0' : i % 2 == j % 2 ? 1 : 2;
    }
  }
}

// For each pattern, `ui` has one bit for each possible state and `pars` the changes already
// counted inside the subtree.
struct SetSource {
  const std::int32_t* ui;
  const std::int32_t* pars;
};

// The states that two subtrees share; where they share none, all of them and one change more.
SIMD_CLONES void JoinSets(int patterns, const SetSource& first, const SetSource& second,
                          std::int32_t* ui, std::int32_t* pars) {
  for (int s = 0; s < patterns; ++s) {
    const std::int32_t common = first.ui[s] & second.ui[s];
    const std::int32_t all = first.ui[s] | second.ui[s];
    // Sets 0001 and 0101 share 0001 and need no change; 0001 and 0010 share nothing, so the result
    // is 0011 with one change added.
    ui[s] = common != 0 ? common : all;
    pars[s] = first.pars[s] + second.pars[s] + (common != 0 ? 0 : 1);
  }
}

// Counts as JoinSets does but stores no set, since nothing further is joined to the two sides of
// the scored edge.
SIMD_CLONES void CountChanges(int patterns, const SetSource& first, const SetSource& second,
                              std::int32_t* pars) {
  for (int s = 0; s < patterns; ++s) {
    const std::int32_t common = first.ui[s] & second.ui[s];
    pars[s] = first.pars[s] + second.pars[s] + (common != 0 ? 0 : 1);
  }
}

SIMD_CLONES int WeightedSum(int patterns, const std::int32_t* pars, const int* weights) {
  int sum = 0;
  for (int s = 0; s < patterns; ++s) sum += pars[s] * weights[s];
  return sum;
}

// The cheapest way to come from state `x` to a subtree with the given costs.
std::int32_t CheapestChange(const std::int32_t* step, const std::int32_t* costs, int n) {
  std::int32_t cheapest = kImpossible;
  for (int y = 0; y < n; ++y) cheapest = std::min(cheapest, step[y] + costs[y]);
  return cheapest;
}

// Tries each state at a point on the edge and adds the cheapest way from there into either side.
int CheapestState(const Phylo_Tree& tree, const EdgeSide& left, const EdgeSide& rght, int pattern) {
  const int n = tree.model->n_states;
  std::int32_t cheapest = kImpossible;
  for (int x = 0; x < n; ++x) {
    const std::int32_t* const costs = &tree.step_mat[x * n];
    cheapest = std::min(cheapest, CheapestChange(&left.step[pattern * n], costs, n) +
                                      CheapestChange(&rght.step[pattern * n], costs, n));
  }
  return cheapest;
}

void InitTip(Phylo_Node& tip, const Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  EdgeSide& side = tip.sides[0];
  side.ui.clear();
  for (const char character : tree.data->seqs[tip.num].state) {
    const int code = Assign_State_With_Ambiguity(character, model.alphabet);
    // An ambiguous character sets several bits, so it agrees with any of those states at no cost.
    side.ui.push_back(StatesOfCode(code, model.alphabet));
  }
  side.pars.assign(side.ui.size(), 0);
  if (!model.optim.g_pars) return;
  side.step.clear();
  for (const std::int32_t set : side.ui) {
    for (int state = 0; state < model.n_states; ++state) {
      // A tip costs nothing in a state that its character allows and is ruled out in the others.
      // The shift binds before the `&`, so this tests the bit of `state`.
      side.step.push_back((set >> state & 1) != 0 ? 0 : kImpossible);
    }
  }
}

}  // namespace

void Make_Tree_4_Pars(Phylo_Tree& tree) {
  const std::size_t patterns = tree.data->n_patterns;
  tree.n_patterns = tree.data->n_patterns;
  tree.site_pars.assign(patterns, 0);
  Get_Step_Mat(tree);
  for (Phylo_Node& node : tree.nodes) {
    if (node.is_tip) {
      InitTip(node, tree);
      continue;
    }
    for (EdgeSide& side : node.sides) {
      side.ui.assign(patterns, 0);
      side.pars.assign(patterns, 0);
      if (tree.model->optim.g_pars) side.step.assign(patterns * tree.model->n_states, 0);
    }
  }
}

void Update_P_Pars(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* d) {
  // The two slots of `d` that lead away from `b`. The sides behind them must be up to date, as
  // they are read without a check.
  const std::array<int, 2>& slots = d == b->left ? b->left_dirs : b->rght_dirs;
  const EdgeSide& first = SideAt(*d->b[slots[0]], d->v[slots[0]]);
  const EdgeSide& second = SideAt(*d->b[slots[1]], d->v[slots[1]]);
  EdgeSide& side = SideAt(*b, d);
  if (!tree.model->optim.g_pars) {
    JoinSets(tree.n_patterns, {first.ui.data(), first.pars.data()},
             {second.ui.data(), second.pars.data()}, side.ui.data(), side.pars.data());
    return;
  }
  const int n = tree.model->n_states;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    for (int x = 0; x < n; ++x) {
      const std::int32_t* const costs = &tree.step_mat[x * n];
      // If both subtrees are tips in state 0 and a change to state 1 costs 2, state 0 gets 0 + 0
      // and state 1 gets 2 + 2 = 4. The sets and `pars` of the side are left as they were.
      side.step[pattern * n + x] = CheapestChange(&first.step[pattern * n], costs, n) +
                                   CheapestChange(&second.step[pattern * n], costs, n);
    }
  }
}

void Post_Order_Pars(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  UpdateFacingSides(a, d, tree, Update_P_Pars);
}

// Comes after the post-order walk: a side that faces away from `a` is built partly from
// neighbouring sides that face it.
void Pre_Order_Pars(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  UpdateAvertedSides(a, d, tree, Update_P_Pars);
}

// Both sides of `b` must be valid. The changes for each pattern stay in `site_pars`; the total
// weights them by how often the pattern occurs.
int Pars_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  const EdgeSide& left = LeftSide(*b);
  const EdgeSide& rght = RghtSide(*b);
  if (tree.model->optim.g_pars) {
    for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
      tree.site_pars[pattern] = CheapestState(tree, left, rght, pattern);
    }
  } else {
    CountChanges(tree.n_patterns, {left.ui.data(), left.pars.data()},
                 {rght.ui.data(), rght.pars.data()}, tree.site_pars.data());
  }
  tree.c_pars = WeightedSum(tree.n_patterns, tree.site_pars.data(), tree.data->wght.data());
  return tree.c_pars;
}

// Starts from node 0, whose own side was filled in with the arrays, so one post-order walk
// completes both sides of its edge. Scoring at other edges needs `kBothSides`.
int Pars(Phylo_Tree& tree, Sides sides) {
  Phylo_Node* const start = &tree.nodes[0];
  Post_Order_Pars(start, start->v[0], tree);
  if (sides == kBothSides) Pre_Order_Pars(start, start->v[0], tree);
  return Pars_At_Given_Edge(start->b[0], tree);
}

}  // namespace sorrel
