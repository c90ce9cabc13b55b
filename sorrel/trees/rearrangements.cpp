/*
 * Rearranges a tree in place by exchanging neighbour links and edge ends, and saves, restores and
 * rescales edge lengths. A move sets the links first, then the edge ends, and calls Make_Edge_Dirs
 * last, because that looks the slots up in the links. Prune_Subtree returns the two edges that
 * Graft_Subtree and GraftBack need to put the node back in.
 */
#include "sorrel/trees/rearrangements.hpp"

#include "sorrel/base/console.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

void ReplaceEnd(Phylo_Edge* edge, const Phylo_Node* old, Phylo_Node* end) {
  (edge->left == old ? edge->left : edge->rght) = end;
}

}  // namespace

void Swap(Phylo_Node* a, Phylo_Node* b, Phylo_Node* c, Phylo_Node* d, Phylo_Tree& /*tree*/) {
  const int ab = SlotOf(b, a);
  const int ba = SlotOf(a, b);
  const int cd = SlotOf(d, c);
  const int dc = SlotOf(c, d);
  if (ab < 0 || ba < 0 || cd < 0 || dc < 0) {
    Sorrel_Printf("\n. Nodes %d %d %d %d\n", a->num, b->num, c->num, d->num);
    InternalError();
  }
  Phylo_Edge* const edgeOfA = a->b[ab];
  Phylo_Edge* const edgeOfD = d->b[dc];
  // `a` takes the slot that `d` had at `c`, and `d` the slot that `a` had at `b`. The edge between
  // `b` and `c` keeps its own slots, so the same call with `a` and `d` exchanged undoes the move.
  LinkNodes(a, ab, c, cd);
  LinkNodes(d, dc, b, ba);
  ReplaceEnd(edgeOfA, b, c);
  ReplaceEnd(edgeOfD, c, b);
  Make_Edge_Dirs(edgeOfA, edgeOfA->left, edgeOfA->rght);
  Make_Edge_Dirs(edgeOfD, edgeOfD->left, edgeOfD->rght);
  // Each of the four nodes has a new neighbour, so the order by number may have changed at all of
  // them.
  for (Phylo_Node* const node : {a, b, c, d}) {
    if (!node->is_tip) UpdateDirsAround(node);
  }
}

Pruned Prune_Subtree(Phylo_Node* a, Phylo_Node* d) {
  if (a->is_tip) InternalError();
  int high = d == a->v[0] ? 1 : 0;
  int low = d == a->v[2] ? 1 : 2;
  // The joined edge gets the higher node in place of `a`. Tips have the lowest numbers, so if that
  // node is a tip, both are, and only two tips would remain. Otherwise the left end of the edge
  // stays internal.
  if (a->v[high]->num < a->v[low]->num) std::swap(high, low);
  Phylo_Node* const highNode = a->v[high];
  Phylo_Node* const lowNode = a->v[low];
  Phylo_Edge* const joined = a->b[low];
  Phylo_Edge* const freed = a->b[high];
  if (highNode->is_tip) {
    Sorrel_Printf("\n. Pruning is meaningless here.\n");
    Sorrel_Printf("\n. b1->left->num = %d", highNode->num);
    InternalError();
  }

  a->v[high] = a->v[low] = nullptr;
  a->b[high] = a->b[low] = nullptr;
  LinkNodes(highNode, SlotOf(a, highNode), lowNode, SlotOf(a, lowNode));
  ReplaceEnd(joined, a, highNode);
  joined->len += freed->len;
  Make_Edge_Dirs(joined, joined->left, joined->rght);
  return {joined, freed};
}

void Graft_Subtree(Phylo_Edge* target, Phylo_Node* link, Phylo_Edge* residual) {
  const int first = SlotOf(nullptr, link);
  int second = 2;
  while (second > first && link->v[second] != nullptr) --second;
  if (first < 0 || second == first) InternalError();

  Phylo_Node* const highNode = target->left->num >= target->rght->num ? target->left : target->rght;
  Phylo_Node* const lowNode = Across(*target, highNode);
  LinkNodes(link, second, highNode, SlotOf(lowNode, highNode));
  LinkNodes(link, first, lowNode, SlotOf(highNode, lowNode));
  residual->left = link;
  residual->rght = highNode;
  ReplaceEnd(target, highNode, link);
  target->len /= 2.0;
  residual->len = target->len;
  for (Phylo_Edge* const edge : {target, residual}) Make_Edge_Dirs(edge, edge->left, edge->rght);
  // The three slots add up to 3, so if 1 and 2 were filled here, the remaining one is 0.
  Phylo_Edge* const up = link->b[3 - first - second];
  Make_Edge_Dirs(up, up->left, up->rght);
}

void GraftBack(const Pruned& pruned, Phylo_Node* link,
               const std::array<Phylo_Node*, 3>& neighbours) {
  Graft_Subtree(pruned.target, link, pruned.residual);
  // Graft_Subtree places the neighbours by number, which may be the reverse of their old slots;
  // links and edges are then exchanged together. The lengths stay equal halves of the joined
  // length, so the former ones must be restored separately.
  if (link->v == neighbours) return;
  const int first = link->v[0] == neighbours[0] ? 1 : 0;
  const int second = link->v[2] == neighbours[2] ? 1 : 2;
  std::swap(link->v[first], link->v[second]);
  std::swap(link->b[first], link->b[second]);
  for (Phylo_Edge* const edge : {pruned.target, pruned.residual}) {
    Make_Edge_Dirs(edge, edge->left, edge->rght);
  }
  Make_Edge_Dirs(link->b[3 - first - second], link->b[3 - first - second]->left,
                 link->b[3 - first - second]->rght);
}

std::vector<double> BranchLengths(const Phylo_Tree& tree) {
  std::vector<double> lengths;
  for (const Phylo_Edge& edge : tree.edges) lengths.push_back(edge.len);
  return lengths;
}

void Restore_Br_Len(const std::vector<double>& lengths, Phylo_Tree& tree) {
  // BranchLengths stores in vector order, which matches because the number of an edge is its
  // index.
  for (Phylo_Edge& edge : tree.edges) edge.len = lengths[edge.num];
}

void Record_Br_Len(Phylo_Tree& tree) {
  for (Phylo_Edge& edge : tree.edges) edge.saved_len = edge.len;
}

void Restore_Br_Len(Phylo_Tree& tree) {
  for (Phylo_Edge& edge : tree.edges) edge.len = edge.saved_len;
}

void Fix_All(Phylo_Tree& tree) {
  tree.model->saved_pinvar = tree.model->pinvar;
  tree.model->saved_alpha = tree.model->alpha;
  tree.model->saved_kappa = tree.model->kappa;
  tree.model->saved_lambda = tree.model->lambda;
  Record_Br_Len(tree);
}

void Br_Len_Involving_Invar(Phylo_Tree& tree) {
  for (Phylo_Edge& edge : tree.edges) edge.len *= 1.0 - tree.model->pinvar;
}

void Br_Len_Not_Involving_Invar(Phylo_Tree& tree) {
  for (Phylo_Edge& edge : tree.edges) edge.len /= 1.0 - tree.model->pinvar;
}

void Get_Tree_Size(Phylo_Tree& tree) {
  tree.tree_size = 0.0;
  for (const Phylo_Edge& edge : tree.edges) tree.tree_size += LengthOverAllSites(edge, tree);
}

}  // namespace sorrel
