/*
 * Simulates sequences along a tree and varies the rates of its lineages. For each site, Evolve
 * draws a state at tip 0 and a rate class, and Evolve_Recur carries the state from node to node,
 * writing a character at each tip. Describe then derives the alignment's summary from the finished
 * characters. Random_Lineage_Rates walks the tree the same way but changes only lengths and
 * labels, so matrices have to be renewed before they reflect it.
 */
#include "sorrel/toolbox/likelihood/sequence_simulation.hpp"

#include <algorithm>
#include <numeric>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/toolbox/alignment/state_conversion.hpp"

namespace sorrel {
namespace {

// Makes each site a pattern with weight 1 that maps to itself. `init_len` must be set before.
void MakeRoom(Compressed_Align& data) {
  data.n_patterns = data.init_len;
  for (Seq_Record& sequence : data.seqs) sequence.state.assign(data.init_len, 'X');
  data.wght.assign(data.init_len, 1);
  data.site_to_pattern.resize(data.init_len);
  std::iota(data.site_to_pattern.begin(), data.site_to_pattern.end(), 0);
}

// Brings up to date what the alignment says about its characters.
void Describe(Compressed_Align& data, Alphabet_Code alphabet) {
  Check_Ambiguities(data, alphabet);
  data.invar.clear();
  for (int site = 0; site < data.n_patterns; ++site) {
    const char first = data.seqs[0].state[site];
    // A constant site stores the bit of its state, such as 4 for state 2, and 0 marks a variable
    // site, which is what the count below relies on.
    data.invar.push_back(Is_Invar(site, alphabet, data) ? 1 << Assign_State(first, alphabet) : 0);
  }
  const auto variable = std::ranges::count(data.invar, 0);
  data.obs_pinvar = 1.0 - static_cast<double>(variable) / data.init_len;
  if (alphabet == kNucleotides) {
    Get_Base_Freqs(data);
  } else {
    Get_AA_Freqs(data);
  }
}

}  // namespace

void Evolve(Compressed_Align& data, Subst_Model& model, Phylo_Tree& tree) {
  if (model.covarion_on) {
    tree.print_labels = true;
  } else {
    // The parameters come before the matrices, which are computed from the model.
    Set_Model_Parameters(model);
    for (Phylo_Edge& edge : tree.edges) Update_PMat_At_Given_Edge(&edge, tree);
  }
  MakeRoom(data);
  const Phylo_Node& root = tree.nodes[0];
  for (int site = 0; site < data.init_len; ++site) {
    const int state = Pick_State(model.freqs);
    data.seqs[0].state[site] = Reciproc_Assign_State(state, model.alphabet);
    // Drawn once for each site, so all edges share the site's rate class.
    const int rateClass = Pick_State(model.gamma_probs);
    Evolve_Recur(&root, root.v[0], root.b[0], state, rateClass, site, data, model);
  }
  Describe(data, model.alphabet);
}

void Evolve_Recur(const Phylo_Node* a, const Phylo_Node* d, Phylo_Edge* b, int state_of_a,
                  int rate_class, int site, Compressed_Align& data, const Subst_Model& model) {
  const int n = model.n_states;
  const std::span<const double> matrices(b->pmat);
  // Picks the row of the state at `a`. With n = 4, class 1 and state 2, it starts at (1 * 4 + 2) *
  // 4 = 24.
  const int state = Pick_State(matrices.subspan((rate_class * n + state_of_a) * n, n));
  if (model.covarion_on) {
    // States are grouped by hidden class: with 4 observed states, state 6 belongs to hidden class
    // 6 / 4 = 1.
    const double rate = model.m4mod->multipl[state / model.m4mod->n_obs_states];
    b->labels.emplace_back(rate > 1.0 ? "FASTER" : "SLOWER");
  }
  if (d->is_tip) {
    data.seqs[d->num].state[site] = Reciproc_Assign_State(state, model.alphabet);
    return;
  }
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    Evolve_Recur(d, d->v[slot], d->b[slot], state, rate_class, site, data, model);
  }
}

void Random_Lineage_Rates(const Phylo_Node* a, const Phylo_Node* d, Phylo_Edge* b,
                          double stick_prob, std::span<const double> rates, int rate_class,
                          const Phylo_Tree& tree) {
  if (b != nullptr) {
    const int classes = static_cast<int>(rates.size());
    // Draws among the classes from 1 up, so the old class can come again. A single class leaves
    // nothing to draw from.
    if (stick_prob < Uni() && classes > 1) rate_class = 1 + RandomIndex(classes - 1);
    const double rate = rates[rate_class];
    b->len *= rate;
    b->labels.emplace_back(rate > 1.0 ? "FAST" : rate < 1.0 ? "SLOW" : "MEDIUM");
  }
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    // The root edge is never crossed from here, so a walk that starts at one of its ends stays on
    // that side.
    if (d->v[slot] == a || d->b[slot] == tree.root_edge) continue;
    Random_Lineage_Rates(d, d->v[slot], d->b[slot], stick_prob, rates, rate_class, tree);
  }
}

}  // namespace sorrel
