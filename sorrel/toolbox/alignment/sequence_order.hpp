#pragma once

#include <vector>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Puts plain sequences in the order of the tree's tips. Tips without a sequence are passed over.
void Order_Tree_Seq(const Phylo_Tree& tree, std::vector<Seq_Record>& records);

void Randomize_Sequence_Order(Compressed_Align& data);

}  // namespace sorrel
