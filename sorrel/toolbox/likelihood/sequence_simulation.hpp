#pragma once

#include <span>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Draws sequences of `init_len` sites along the tree and its edges' lengths. Sequence i belongs to
// tip i, and every site is a pattern of its own. With the covarion extension the edges keep the
// transition probabilities that they have, and get a label for each site.
void Evolve(Compressed_Align& data, Subst_Model& model, Phylo_Tree& tree);

// Draws one site for `d` and all behind it, from the state of `a` at the other end of `b`.
void Evolve_Recur(const Phylo_Node* a, const Phylo_Node* d, Phylo_Edge* b, int state_of_a,
                  int rate_class, int site, Compressed_Align& data, const Subst_Model& model);

// Multiplies the length of `b`, which joins `a` and `d`, and of all edges behind `d` with rates. A
// lineage keeps the rate class of the edge before it or gets, with the probability 1 -
// `stick_prob`, a new one, which is never class 0. Each edge gets a label for its rate. `b` may be
// missing.
void Random_Lineage_Rates(const Phylo_Node* a, const Phylo_Node* d, Phylo_Edge* b,
                          double stick_prob, std::span<const double> rates, int rate_class,
                          const Phylo_Tree& tree);

}  // namespace sorrel
