/*
 * Recalculates and reports likelihoods from single edges. Each edge has a partial likelihood at
 * either end, built from what lies behind that end, and the functions differ in which of these
 * they renew. The recursive ones walk outwards from an edge, while the printing ones rely on
 * values that are already valid.
 */
#include "sorrel/toolbox/likelihood/edge_likelihoods.hpp"

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"

namespace sorrel {

void Get_All_Partial_Lk_Scale(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* /*a*/, Phylo_Node* d) {
  if (!d->is_tip) Update_P_Lk(tree, b, d);
}

double Site_Lk(Phylo_Tree& tree) {
  // The weight decides only whether the pattern is calculated; the result isn't multiplied by it.
  if (tree.data->wght[tree.curr_site] == 0) return 0.0;
  return Lk_Core(tree.nodes[0].b[0], tree.curr_site, tree);
}

double Update_Lk_At_Given_Edge_Excluding(Phylo_Edge* b, Phylo_Tree& tree,
                                         const Phylo_Node* excluded) {
  for (Phylo_Node* const end : {b->left, b->rght}) {
    if (end != excluded) Get_All_Partial_Lk_Scale(tree, b, nullptr, end);
  }
  return Lk_At_Given_Edge(b, tree);
}

void Update_SubTree_Partial_Lk(Phylo_Edge* edge, Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  // This comes before the descent because the sides further out are built from it.
  Update_P_Lk(tree, edge, a);
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] != a) Update_SubTree_Partial_Lk(d->b[slot], d, d->v[slot], tree);
  }
}

double Update_All_Partial_Lk(Phylo_Edge* edge, Phylo_Tree& tree) {
  for (Phylo_Node* const end : {edge->left, edge->rght}) {
    if (end->is_tip) continue;
    // The slots listed for an end lead away from `edge`. The two sides of `edge` itself aren't
    // renewed but feed the others, so they must be valid beforehand.
    for (const int slot : end == edge->left ? edge->left_dirs : edge->rght_dirs) {
      Update_SubTree_Partial_Lk(end->b[slot], end, end->v[slot], tree);
    }
  }
  return Lk_At_Given_Edge(edge, tree);
}

void Print_Lk_Given_Edge_Recurr(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* b, Phylo_Tree& tree) {
  Sorrel_Printf("\n___ Edge %3d (left=%3d rght=%3d) lnL=%f", b->num, b->left->num, b->rght->num,
                Lk_At_Given_Edge(b, tree));
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    // Skipping the way back to `a` keeps the walk going outwards, so it ends at the tips.
    if (d->v[slot] != a) Print_Lk_Given_Edge_Recurr(d, d->v[slot], d->b[slot], tree);
  }
}

void JF(const Phylo_Tree& tree) {
  Sorrel_Printf("\n\nSITES LKS:\n");
  double sum = 0.0;
  for (int pattern = 0; pattern < tree.n_patterns; ++pattern) {
    // A pattern of weight 3 is printed and added three times, so sites come in pattern order and
    // the sum covers the whole alignment.
    for (int site = 0; site < tree.data->wght[pattern]; ++site) {
      Sorrel_Printf("%f\n", tree.log_site_lk[pattern]);
      sum += tree.log_site_lk[pattern];
    }
  }
  Sorrel_Printf("\n\nsum=%f\n\n", sum);
  for (const Phylo_Edge& edge : tree.edges) {
    // Tip edges are recognised by their right end alone.
    if (edge.rght->is_tip) continue;
    Sorrel_Printf("%3d %f %f %f\n", edge.bip_score, edge.alrt_statistic, edge.alrt_support,
                  edge.len);
  }
}

}  // namespace sorrel
