/*
 * Updates the likelihood after one node of a clock tree has moved in time. The node's age is first
 * forced between those of its neighbours, then its three edges get new lengths and transition
 * matrices, and finally one side of the upper edge is renewed.
 */
#include "sorrel/toolbox/likelihood/clock_likelihood.hpp"

#include <algorithm>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"

namespace sorrel {
namespace {

bool LeadsUp(const Phylo_Node* a, const Phylo_Node* d, int slot, const Phylo_Tree& tree) {
  // Across the root edge the neighbour in `v` is the root's other child, not `a`, so the edge has
  // to be compared as well.
  return d->v[slot] == a || d->b[slot] == tree.root_edge;
}

void KeepBetweenNeighbours(const Phylo_Node* a, const Phylo_Node* d, Phylo_Tree& tree) {
  std::vector<double>& age = tree.clock->node_age;
  const double up = age[a->num];
  double low = -1.0;
  for (int slot = 0; slot < 3; ++slot) {
    if (!LeadsUp(a, d, slot, tree)) low = std::max(low, age[d->v[slot]->num]);
  }
  // Bounds that cross by no more than 1e-10 count as equal; the inner max below then keeps the
  // upper limit from falling under the lower one.
  if (low - 1e-10 > up) {
    Sorrel_Printf("\n. a->num=%d d->num=%d", a->num, d->num);
    Sorrel_Printf("\n. up_bound = %f, low_bound = %f", up, low);
    Warn_And_Exit("\n");
  }
  age[d->num] = std::min(std::max(age[d->num], low), std::max(up, low));
}

// With the root at age 2, its children at 1 and 0.6 and a clock rate of 0.5, the root edge gets (4
// - 1 - 0.6) * 0.5 = 1.2. Its own edge rate isn't used.
double LengthFromAges(const Phylo_Node* a, const Phylo_Node* d, int slot, const Phylo_Tree& tree) {
  const Clock_Record& clock = *tree.clock;
  const std::vector<double>& age = clock.node_age;
  const double rate = clock.clock_rate * clock.edge_rate[d->b[slot]->num];
  if (!LeadsUp(a, d, slot, tree)) return (age[d->num] - age[d->v[slot]->num]) * rate;
  if (a != tree.root_node.get()) return (age[a->num] - age[d->num]) * rate;
  // The root edge goes up to the root and down again.
  return (2.0 * age[a->num] - age[a->v[0]->num] - age[a->v[1]->num]) * clock.clock_rate;
}

}  // namespace

double Lk_Triplet(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  if (d->is_tip) InternalError();
  KeepBetweenNeighbours(a, d, tree);
  Phylo_Edge* up = nullptr;
  for (int slot = 0; slot < 3; ++slot) {
    d->b[slot]->len = LengthFromAges(a, d, slot, tree);
    Update_PMat_At_Given_Edge(d->b[slot], tree);
    if (up == nullptr && LeadsUp(a, d, slot, tree)) up = d->b[slot];
  }
  if (up == nullptr) return tree.c_lnL;
  // This needs the new matrices of the two lower edges, so it follows the loop. The far side of
  // `up` doesn't depend on the three lengths and stays valid.
  Update_P_Lk(tree, up, d);
  return Lk_At_Given_Edge(up, tree);
}

}  // namespace sorrel
