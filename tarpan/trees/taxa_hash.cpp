/*
 * Gives each record a hash of the taxa behind it and sums these over the branches into one number
 * for the topology. One walk fills the records that face away from `start`; their opposite ends
 * follow from the hash of all taxa.
 */
#include "tarpan/trees/taxa_hash.hpp"

#include <algorithm>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// Numbers that differ in a few bits become unrelated ones.
std::uint64_t MixBits(std::uint64_t value) {
  std::uint64_t hash = value * 0x9e3779b97f4a7c15U;
  hash = (hash ^ hash >> 30) * 0xbf58476d1ce4e5b9U;
  hash = (hash ^ hash >> 27) * 0x94d049bb133111ebU;
  return hash ^ hash >> 31;
}

}  // namespace

std::vector<TaxaHash> TaxaBehindRecords(const treeInstance& tr, bool onlyConstrained) {
  const treeNode* const first = tr.storage.nodes.data();
  std::vector<TaxaHash> taxa(tr.storage.nodes.size());
  std::vector<nodeptr> order = PostOrder(tr.start->back);
  // The walk begins behind `start`, so this tip is added by hand.
  order.push_back(tr.start);
  for (const nodeptr p : order) {
    if (!isTip(p->number, tr.mxtips)) {
      taxa[p - first] = taxa[p->next->back - first] ^ taxa[p->next->next->back - first];
    } else if (!onlyConstrained || tr.constraintGroup[p->number] >= 0) {
      taxa[p - first] = MixBits(static_cast<std::uint64_t>(p->number));
    }
  }
  const TaxaHash all = taxa[tr.start - first] ^ taxa[tr.start->back - first];
  // Exclusive or undoes itself, so taking one side out of `all` leaves the other.
  for (const nodeptr p : order) taxa[p->back - first] = all ^ taxa[p - first];
  return taxa;
}

std::uint64_t HashOfTopology(const treeInstance& tr) {
  const std::vector<TaxaHash> taxa = TaxaBehindRecords(tr, false);
  const treeNode* const first = tr.storage.nodes.data();
  std::uint64_t hash = 0;
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    // The smaller side is the same from either end, and a sum doesn't depend on the order of the
    // branches.
    hash += MixBits(std::min(taxa[p - first], taxa[p->back - first]));
  }
  return hash;
}

}  // namespace tarpan
