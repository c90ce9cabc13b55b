/*
 * Answers parsimony questions about single edges with the arrays of the whole tree. Pars_Core puts
 * the scores it disturbs back, while Update_Pars_At_Given_Edge first renews the sides it reads.
 * One_Pars_Step recomputes all sides.
 */
#include "sorrel/toolbox/likelihood/parsimony_steps.hpp"

#include <utility>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/parsimony.hpp"

namespace sorrel {

void Get_All_Partial_Pars(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* /*a*/, Phylo_Node* d) {
  if (!d->is_tip) Update_P_Pars(tree, b, d);
}

int Pars_Core(Phylo_Edge* b, Phylo_Tree& tree) {
  const int parsimony = tree.c_pars;
  std::vector<std::int32_t> patterns = tree.site_pars;
  Pars_At_Given_Edge(b, tree);
  tree.c_pars = parsimony;
  // Returns the saved scores to the tree and leaves the new ones in `patterns` for the return
  // below.
  std::swap(patterns, tree.site_pars);
  return patterns[tree.curr_site];
}

int Site_Pars(Phylo_Tree& tree) {
  return tree.site_pars[tree.curr_site] = Pars_Core(tree.nodes[0].b[0], tree);
}

int Update_Pars_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  for (Phylo_Node* const end : {b->left, b->rght}) Get_All_Partial_Pars(tree, b, nullptr, end);
  return Pars_At_Given_Edge(b, tree);
}

bool One_Pars_Step(Phylo_Edge* b, Phylo_Tree& tree) {
  // Off only for this pass; the sides computed without it stay in the tree.
  const bool g_pars = std::exchange(tree.model->optim.g_pars, false);
  Pars(tree, kBothSides);
  tree.model->optim.g_pars = g_pars;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    if ((LeftSide(*b).ui[pattern] & RghtSide(*b).ui[pattern]) != 0) continue;
    Sorrel_Printf("\n. One parsimony step ocurred at site %4d", pattern);
    return true;
  }
  return false;
}

}  // namespace sorrel
