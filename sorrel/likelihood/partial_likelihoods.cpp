/*
 * Keeps, for each side of an edge, the likelihoods of the subtree behind it, and recomputes them
 * only when something they depend on has changed. An edge's matrices are remembered by length and
 * model revision. A side remembers the stamps of the two sides it was made from, along with their
 * edge lengths and the revision, and takes a new stamp when it is recomputed, which makes the
 * sides built on it out of date in turn. This works only if updates run outward from the subtrees,
 * as the walks do.
 */
#include "sorrel/likelihood/partial_likelihoods.hpp"

#include <algorithm>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/trees/side_walks.hpp"

namespace sorrel {
namespace {

// Arranges the matrices for the passes over the sites.
void TransposeMatrices(const Subst_Model& model, Phylo_Edge& b) {
  const int n = model.n_states;
  b.pmatColumns.resize(b.pmat.size());
  for (int c = 0; c < model.n_rate_classes; ++c) {
    const int block = c * n * n;
    for (int x = 0; x < n; ++x) {
      // Puts the probabilities of reaching one state `y` from all `x` next to each other: with n =
      // 4, the entry for x = 1, y = 2 moves from 6 to 9 within its class.
      for (int y = 0; y < n; ++y) b.pmatColumns[block + y * n + x] = b.pmat[block + x * n + y];
    }
  }
}

// Adds up, for each character code, the columns of the states that it allows, so a tip needs a
// lookup instead of a product. The blocks run by code, then class: with 4 classes and 4 states,
// code 2 in class 1 starts at (2 * 4 + 1) * 4 = 36.
void SumMatricesByCode(const Subst_Model& model, Phylo_Edge& b) {
  const int n = model.n_states;
  const int codes = CountCodes(model.alphabet);
  b.pmatColumns.assign(codes * model.n_rate_classes * n, 0.0);
  double* column = b.pmatColumns.data();
  for (int code = 0; code < codes; ++code) {
    const std::int32_t set = StatesOfCode(code, model.alphabet);
    for (int c = 0; c < model.n_rate_classes; ++c, column += n) {
      for (int y = 0; y < n; ++y) {
        if ((set >> y & 1) == 0) continue;
        for (int x = 0; x < n; ++x) column[x] += b.pmat[(c * n + x) * n + y];
      }
    }
  }
}

}  // namespace

void Make_Tree_4_Lk(Phylo_Tree& tree) {
  const Compressed_Align& data = *tree.data;
  const Subst_Model& model = *tree.model;
  const std::size_t vectorSize =
      static_cast<std::size_t>(data.n_patterns) * model.n_rate_classes * model.n_states;
  tree.n_patterns = data.n_patterns;
  tree.log_site_lk.assign(PaddedCount(data.n_patterns), 0.0);
  // The padding keeps weight 0, so entries past the last pattern add nothing to a weighted sum.
  tree.weights.assign(PaddedCount(data.n_patterns), 0.0);
  std::copy(data.wght.begin(), data.wght.end(), tree.weights.begin());
  tree.edgeFunction = {};
  for (Phylo_Node& node : tree.nodes) {
    if (node.is_tip) {
      node.tipCodes.clear();
      for (const char character : data.seqs[node.num].state) {
        node.tipCodes.push_back(
            static_cast<std::uint8_t>(Assign_State_With_Ambiguity(character, model.alphabet)));
      }
      // A fresh stamp for the new characters makes any side computed from this tip's old ones out
      // of date.
      node.sides[0].stamp = NextStamp();
      continue;
    }
    for (EdgeSide& side : node.sides) {
      side.plk.assign(vectorSize, 0.0);
      side.scale.assign(data.n_patterns, 0.0);
      // Zero marks a side that has not been computed, whatever its recorded inputs say.
      side.stamp = 0;
      side.inputs = {};
    }
  }
}

void Update_PMat_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  b->len = std::clamp(b->len, kMinLength, kMaxLength);
  const double length = b->zero_len ? 0.0 : b->len;
  // A changed parameter is noticed only through a new `revision`; without one the old matrices
  // would stay in use. An edge with `zero_len` keeps its `len` but is compared and computed at 0.
  if (b->pmatLength == length && b->pmatModel == model.revision) return;
  const std::size_t size = static_cast<std::size_t>(model.n_states) * model.n_states;
  b->pmat.resize(size * model.n_rate_classes);
  for (int c = 0; c < model.n_rate_classes; ++c) {
    PMat(b->zero_len ? 0.0 : LengthAtRate(length, model.gamma_rates[c]), model,
         std::span(b->pmat).subspan(c * size, size));
  }
  // A tip must be the right end of its edge: SourceBehind reads this table by character code
  // whenever the child is a tip.
  if (b->rght->is_tip) {
    SumMatricesByCode(model, *b);
  } else {
    TransposeMatrices(model, *b);
  }
  b->pmatLength = length;
  b->pmatModel = model.revision;
}

SiteSource SourceBehind(const Phylo_Node& node, int slot, Phylo_Tree& tree) {
  Phylo_Edge& edge = *node.b[slot];
  Phylo_Node* const child = node.v[slot];
  Update_PMat_At_Given_Edge(&edge, tree);
  if (child->is_tip) {
    // A tip has no vector and no scale; its codes select columns from the table.
    return {child->tipCodes.data(), nullptr, nullptr, edge.pmatColumns.data()};
  }
  const EdgeSide& side = SideAt(edge, child);
  return {nullptr, side.plk.data(), side.scale.data(), edge.pmatColumns.data()};
}

void Update_P_Lk(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* d) {
  // A tip's side comes from its characters, so there is nothing to compute there, and `d` must be
  // an end of `b`.
  if (d->is_tip || (d != b->left && d != b->rght)) {
    Sorrel_Printf("\n. node %d is a leaf...", d->num);
    InternalError();
  }
  const std::array<int, 2>& slots = d == b->left ? b->left_dirs : b->rght_dirs;
  SideInputs inputs;
  for (int k = 0; k < 2; ++k) {
    Phylo_Edge* const edge = d->b[slots[k]];
    Update_PMat_At_Given_Edge(edge, tree);
    inputs.side[k] = SideAt(*edge, d->v[slots[k]]).stamp;
    // Read after the update above, so that it is the length really used, after clamping or
    // `zero_len`.
    inputs.length[k] = edge->pmatLength;
  }
  inputs.model = tree.model->revision;

  EdgeSide& side = SideAt(*b, d);
  // If a length was changed and put back with no update in between, the inputs match again and the
  // pass over the sites is saved.
  if (side.stamp != 0 && side.inputs == inputs) return;
  UpdateSites({tree.model->n_states, tree.n_patterns, tree.model->n_rate_classes},
              SourceBehind(*d, slots[0], tree), SourceBehind(*d, slots[1], tree), side.plk.data(),
              side.scale.data());
  side.inputs = inputs;
  side.stamp = NextStamp();
}

void Post_Order_Lk(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  UpdateFacingSides(a, d, tree, Update_P_Lk);
}

// Needs the sides of the post-order walk, because a side facing away from `a` also draws on
// neighbouring sides that face it.
void Pre_Order_Lk(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  UpdateAvertedSides(a, d, tree, Update_P_Lk);
}

// For a path A, B, C this updates the side at A of edge A-B, then the side at B of edge B-C, which
// reads the first; the reverse order would use an old one. Consecutive nodes must be neighbours. A
// path of fewer than two nodes does nothing.
void Update_P_Lk_Along_A_Path(std::span<Phylo_Node* const> path, Phylo_Tree& tree) {
  for (std::size_t k = 0; k + 1 < path.size(); ++k) {
    const int slot = SlotOf(path[k + 1], path[k]);
    if (slot < 0) InternalError();
    Update_P_Lk(tree, path[k]->b[slot], path[k]);
  }
}

}  // namespace sorrel
