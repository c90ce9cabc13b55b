/*
 * Gives nodes their names, either from the sequences, where tip i takes the name of sequence i, or
 * from a piece of a tree's text. `data` needs a sequence for each tip.
 */
#include "sorrel/toolbox/trees/tip_names.hpp"

namespace sorrel {

void Copy_Tax_Names_To_Tip_Labels(Phylo_Tree& tree, const Compressed_Align& data) {
  Copy_Seq_Names_To_Tip_Labels(tree, data);
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    tree.nodes[tip].is_tip = true;
    tree.nodes[tip].num = tip;
  }
}

void Copy_Seq_Names_To_Tip_Labels(Phylo_Tree& tree, const Compressed_Align& data) {
  for (int tip = 0; tip < tree.n_taxa; ++tip) tree.nodes[tip].name = data.seqs[tip].name;
}

void Read_Node_Name(Phylo_Node* node, std::string_view subtree, const Phylo_Tree& tree) {
  // The labels of that edge must have been read before this call. Without them a '#' stays in the
  // name, so "ant#1" is kept whole; with them it becomes "ant".
  const bool labelled = !tree.edges[tree.next_edge_num].labels.empty();
  node->name = labelled ? subtree.substr(0, subtree.find('#')) : subtree;
}

}  // namespace sorrel
