#pragma once

#include <string_view>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Name the tips after the sequences. The first also numbers the nodes and makes them tips.
void Copy_Tax_Names_To_Tip_Labels(Phylo_Tree& tree, const Compressed_Align& data);
void Copy_Seq_Names_To_Tip_Labels(Phylo_Tree& tree, const Compressed_Align& data);

// Names a node after its part of a tree's text, which may end with the labels of the tree's next
// edge.
void Read_Node_Name(Phylo_Node* node, std::string_view subtree, const Phylo_Tree& tree);

}  // namespace sorrel
