/*
 * Writes a tree by walking from its first inner node through the slots in order. Each subtree is
 * written with its edge behind it and a ',' at the end, and the group around it turns the last ','
 * into its ')'.
 */
#include "sorrel/trees/newick_writer.hpp"

#include "common/format.hpp"
#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

constexpr double kNoLength = -1.0;  // an edge that is written without one

void AppendEdge(const Phylo_Edge& edge, const Phylo_Tree& tree, std::string& text) {
  // Such an edge gets no support and no labels either.
  if (edge.len == kNoLength) return;
  if (!edge.rght->is_tip) {
    if (tree.print_boot_val) {
      text += std::to_string(edge.bip_score);
    } else if (tree.print_alrt_val) {
      text += common::Format("%.10f", edge.alrt_support);
    }
  }
  // Ten labels or more are only counted, as in "#12_labels".
  if (tree.print_labels && edge.labels.size() > 9) {
    text += common::Format("#%d_labels", static_cast<int>(edge.labels.size()));
  } else if (tree.print_labels) {
    for (const std::string& label : edge.labels) text += "#" + label;
  }
  text += common::Format(":%.10f", LengthOverAllSites(edge, tree));
}

// Appends the subtree that `a` sees through its neighbour `d`, and a ','.
void R_wtree(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Edge& edge,
             const Phylo_Tree& tree, std::string& text) {
  if (d->is_tip) {
    text += d->name;
  } else {
    text += '(';
    for (int slot = 0; slot < 3; ++slot) {
      if (d->v[slot] != a) R_wtree(d, d->v[slot], *d->b[slot], tree, text);
    }
    // Takes the place of the ',' that the last subtree left.
    text.back() = ')';
  }
  AppendEdge(edge, tree, text);
  text += ',';
}

}  // namespace

std::string Write_Tree(Phylo_Tree& tree) {
  // Writing drops the root from the tree itself, so a caller that still needs one must add it
  // again.
  tree.root_node.reset();
  tree.root_edge = nullptr;
  const Phylo_Node& start = tree.nodes[tree.n_taxa];
  std::string text = "(";
  for (int slot = 0; slot < 3; ++slot) {
    R_wtree(&start, start.v[slot], *start.b[slot], tree, text);
  }
  text.back() = ')';
  return text + ';';
}

void Print_Tree(std::FILE* stream, Phylo_Tree& tree) {
  Sorrel_Fprintf(stream, "%s\n", Write_Tree(tree).c_str());
}

}  // namespace sorrel
