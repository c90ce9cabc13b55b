/*
 * Turns a constraint tree that was just read into hashes of taxon sets, against which moves are
 * later checked. NoteBackbone gives the nodes groups of their own and leaves the rest to
 * NoteGroups. KeepsBranch works from hashes taken beforehand, so a change of the tree in between
 * makes its answer stale.
 */
#include "tarpan/trees/group_constraint.hpp"

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

std::vector<TaxaHash> ConstrainedTaxa(const treeInstance& tr) {
  return TaxaBehindRecords(tr, true);
}

void NoteGroups(treeInstance& tr) {
  tr.groupSplits.clear();
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  for (const nodeptr p : PostOrder(tr.start->back)) {
    const nodeptr q = p->back;
    if (isTip(p->number, tr.mxtips) || isTip(q->number, tr.mxtips)) continue;
    // Ends of one group mean that the reader added this branch to resolve a node with many
    // neighbours, so it bounds no group.
    if (tr.constraintGroup[p->number] == tr.constraintGroup[q->number]) continue;
    for (const nodeptr end : {p, q}) {
      tr.groupSplits.insert(taxa[end - tr.storage.nodes.data()]);
    }
  }
}

bool KeepsBranch(const treeInstance& tr, nodeptr p, const std::vector<TaxaHash>& constrainedTaxa) {
  const auto behind = [&](nodeptr q) { return constrainedTaxa[q - tr.storage.nodes.data()]; };
  const nodeptr q = p->back;
  return !MayPass(tr, behind(p->next->back), behind(p->next->next->back), behind(q->next->back),
                  behind(q->next->next->back));
}

void NoteBackbone(treeInstance& tr) {
  tr.constrained = true;
  tr.constraintGroup.assign(tr.nodep.size(), -1);
  tr.constraintGroup[tr.start->number] = 0;
  for (const nodeptr p : PostOrder(tr.start->back)) tr.constraintGroup[p->number] = p->number;
  NoteGroups(tr);
}

}  // namespace tarpan
