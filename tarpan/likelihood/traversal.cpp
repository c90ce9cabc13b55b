/*
 * Lists the vector updates that an evaluation of a tree needs, children before their parents. A
 * list has the branch in entry 0 and updates from entry 1 on, so SetBranch, which sets the count
 * to 1, must come before anything is appended. The flags of the records are turned while listing,
 * not while computing, so a list has to be carried out before a later one relies on them.
 */
#include "tarpan/likelihood/traversal.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

#include "tarpan/likelihood/subtree_walk.hpp"

namespace tarpan {
namespace {

// Sets of branch lengths: [first, last).
struct BranchSets {
  int first, last;
};

void AppendUpdate(const treeNode* p, const treeNode* q, const treeNode* r, const BranchSets& sets,
                  int mxtips, traversalDescriptor& descriptor) {
  const int tips = isTip(q->number, mxtips) + isTip(r->number, mxtips);
  // A tip beside an inner node comes first: with 5 tips, children 8 and 3 become q = 3 and r = 8.
  // The swap precedes the reading of the branch values, so these go along.
  if (tips == 1 && isTip(r->number, mxtips)) std::swap(q, r);
  const int tipCase = tips == 2 ? TIP_TIP : tips == 1 ? TIP_INNER : INNER_INNER;
  const int step = descriptor.count++;
  descriptor.entries[step] = {tipCase, p->number, q->number, r->number};
  for (int set = sets.first; set < sets.last; ++set) {
    // Raised to zmin first, as a branch value of 0 has no finite logarithm.
    descriptor.Qz(step)[set] = std::log(std::max(q->z[set], zmin));
    descriptor.Rz(step)[set] = std::log(std::max(r->z[set], zmin));
  }
}

template <class Tree>
void ListUpdates(const Tree& tree, nodeptr p, bool all, const BranchSets& sets, int mxtips,
                 traversalDescriptor& descriptor) {
  if (isTip(p->number, mxtips)) return;
  // A node whose vector looks this way already is skipped with all below it, unless `all` is set;
  // p itself is listed even then.
  WalkSubtree(
      tree, p, mxtips, [&](nodeptr q) { return all || q == p || !tree.IsTurned(q); },
      [&](nodeptr q) {
        tree.Turn(q);
        AppendUpdate(q, tree.Back(q->next), tree.Back(q->next->next), sets, mxtips, descriptor);
      });
}

BranchSets AllSets(const traversalDescriptor& descriptor) {
  return {0, static_cast<int>(descriptor.Qz(0).size())};
}

void SetBranch(nodeptr p, nodeptr q, traversalDescriptor& descriptor) {
  descriptor.entries[0] = {TIP_TIP, p->number, q->number, 0};
  // Plain values, unlike the logarithms of the updates.
  std::copy_n(q->z, descriptor.Qz(0).size(), descriptor.Qz(0).begin());
  descriptor.count = 1;
}

}  // namespace

void computeTraversalInfo(nodeptr p, traversalDescriptor& descriptor, int mxtips) {
  ListUpdates(SharedTree(), p, false, AllSets(descriptor), mxtips, descriptor);
}

void computeTraversalInfoMulti(nodeptr p, traversalDescriptor& descriptor, int mxtips, int model) {
  ListUpdates(GeneTree{model}, p, false, {model, model + 1}, mxtips, descriptor);
}

void AppendUpdate(const treeNode& p, const treeNode& q, const treeNode& r, int mxtips,
                  traversalDescriptor& descriptor) {
  AppendUpdate(&p, &q, &r, AllSets(descriptor), mxtips, descriptor);
}

void ListBranch(nodeptr p, nodeptr q, treeInstance& tr) {
  SetBranch(p, q, tr.td[0]);
  if (!p->x) computeTraversalInfo(p, tr.td[0], tr.mxtips);
  if (!q->x) computeTraversalInfo(q, tr.td[0], tr.mxtips);
}

void ListBranchMulti(nodeptr p, nodeptr q, treeInstance& tr, int model) {
  SetBranch(p, q, tr.td[model]);
  if (!p->xs[model]) computeTraversalInfoMulti(p, tr.td[model], tr.mxtips, model);
  if (!q->xs[model]) computeTraversalInfoMulti(q, tr.td[model], tr.mxtips, model);
}

void determineFullTraversal(nodeptr p, treeInstance& tr) {
  if (!tr.multiGene) {
    assert(isTip(p->number, tr.mxtips));
    SetBranch(p, p->back, tr.td[0]);
    ListUpdates(SharedTree(), p->back, true, AllSets(tr.td[0]), tr.mxtips, tr.td[0]);
    return;
  }
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const nodeptr start = tr.startVector[model];
    const nodeptr neighbour = start->backs[model];
    traversalDescriptor& descriptor = tr.td[model];
    SetBranch(start, neighbour, descriptor);
    ListUpdates(GeneTree{model}, neighbour, true, {model, model + 1}, tr.mxtips, descriptor);
    // An unrooted tree with n tips has n - 2 inner nodes, each updated once; entry 0 isn't one of
    // these updates.
    assert(descriptor.count - 1 == tr.mxtipsVector[model] - 2);
  }
}

}  // namespace tarpan
