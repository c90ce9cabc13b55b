/*
 * Reorders sequence records in place by swapping whole records, so names and states stay together
 * and none is lost.
 */
#include "sorrel/toolbox/alignment/sequence_order.hpp"

#include <algorithm>
#include <utility>

#include "sorrel/base/random.hpp"

namespace sorrel {

void Order_Tree_Seq(const Phylo_Tree& tree, std::vector<Seq_Record>& records) {
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    const auto match = std::ranges::find(records, tree.nodes[tip].name, &Seq_Record::name);
    // For tips d, b, a, c the records a, b, c, d become d, b, c, a and then d, b, a, c.
    if (match != records.end()) std::swap(*match, records[tip]);
  }
}

void Randomize_Sequence_Order(Compressed_Align& data) {
  for (Seq_Record& sequence : data.seqs) {
    std::swap(sequence, data.seqs[RandomIndex(data.n_taxa)]);
  }
}

}  // namespace sorrel
