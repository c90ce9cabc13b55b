/*
 * Stores a tree as a flat list of its branches and links it together again from that. Nodes are
 * kept as pointers into the storage of one record, so a saved tree has to be translated before
 * another record can use it.
 */
#include "tarpan/search/saved_trees.hpp"

#include <cassert>
#include <span>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

void SaveTopology(const treeInstance& tr, savedTopology& saved) {
  saved.likelihood = tr.likelihood;
  saved.start = tr.start;
  saved.ntips = tr.ntips;
  saved.nextnode = tr.nextnode;
  saved.links.clear();
  saved.z.clear();
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    saved.links.insert(saved.links.end(), {p, p->back});
    saved.z.insert(saved.z.end(), p->z, p->z + tr.numBranches);
  }
}

void RecallTopology(const savedTopology& saved, treeInstance& tr) {
  assert(saved.start != nullptr);
  tr.likelihood = saved.likelihood;
  tr.start = saved.start;
  tr.ntips = saved.ntips;
  tr.nextnode = saved.nextnode;
  const double* z = saved.z.data();
  // Two links and `numBranches` values belong to each branch: with 3 values, the links from i = 4
  // go with values 6 to 8.
  for (std::size_t i = 0; i < saved.links.size(); i += 2, z += tr.numBranches) {
    hookup(saved.links[i], saved.links[i + 1], std::span(z, tr.numBranches));
  }
}

savedTopology TranslateTopology(savedTopology saved, const treeInstance& from, treeInstance& to) {
  const auto translate = [&](nodeptr& p) {
    // A node keeps its position in the array; only the array is another one.
    p = to.storage.nodes.data() + (p - from.storage.nodes.data());
  };
  translate(saved.start);
  for (nodeptr& p : saved.links) translate(p);
  return saved;
}

void saveTL(topologyList& list, const treeInstance& tr, int index) {
  // On a tie the older tree stays. `at` throws for a bad index, before the unchecked access.
  if (tr.likelihood > list.at(index).likelihood) SaveTopology(tr, list[index]);
}

void restoreTL(const topologyList& list, treeInstance& tr, int index) {
  RecallTopology(list.at(index), tr);
}

}  // namespace tarpan
