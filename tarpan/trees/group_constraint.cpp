#include "tarpan/trees/group_constraint.hpp"

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

TaxaHash HashOfTaxon(int tip) {
  TaxaHash hash = static_cast<TaxaHash>(tip) * 0x9e3779b97f4a7c15U;
  hash = (hash ^ hash >> 30) * 0xbf58476d1ce4e5b9U;
  hash = (hash ^ hash >> 27) * 0x94d049bb133111ebU;
  return hash ^ hash >> 31;
}

}  // namespace

std::vector<TaxaHash> ConstrainedTaxa(const treeInstance& tr) {
  const treeNode* const first = tr.storage.nodes.data();
  std::vector<TaxaHash> taxa(tr.storage.nodes.size());
  std::vector<nodeptr> order = PostOrder(tr.start->back);
  order.push_back(tr.start);
  for (const nodeptr p : order) {
    if (!isTip(p->number, tr.mxtips)) {
      taxa[p - first] = taxa[p->next->back - first] ^ taxa[p->next->next->back - first];
    } else if (tr.constraintGroup[p->number] >= 0) {
      taxa[p - first] = HashOfTaxon(p->number);
    }
  }
  const TaxaHash all = taxa[tr.start - first] ^ taxa[tr.start->back - first];
  for (const nodeptr p : order) taxa[p->back - first] = all ^ taxa[p - first];
  return taxa;
}

void NoteGroups(treeInstance& tr) {
  tr.groupSplits.clear();
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  for (const nodeptr p : PostOrder(tr.start->back)) {
    const nodeptr q = p->back;
    if (isTip(p->number, tr.mxtips) || isTip(q->number, tr.mxtips)) continue;
    if (tr.constraintGroup[p->number] == tr.constraintGroup[q->number]) continue;
    for (const nodeptr end : {p, q}) {
      tr.groupSplits.insert(taxa[end - tr.storage.nodes.data()]);
    }
  }
}

}  // namespace tarpan
