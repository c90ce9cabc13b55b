#pragma once

#include <array>
#include <cstdint>
#include <ctime>
#include <memory>
#include <string>
#include <vector>

#include "common/aligned_vector.hpp"
#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

struct Phylo_Edge;
struct Phylo_Node;

// What the vectors of an EdgeSide were computed from: the two sides behind it and the edges to
// them. Equal inputs give equal digits, so nothing is computed twice.
struct SideInputs {
  std::array<std::uint64_t, 2> side{};  // stamps
  std::array<double, 2> length{};
  std::uint64_t model = 0;  // revision
  bool operator==(const SideInputs& other) const = default;
};

// What the tips on one side of an edge say about the node at that side, by pattern.
struct EdgeSide {
  // Probability of those tips for each rate class and state, divided by exp(scale). Internal nodes
  // only.
  common::AlignedVector<double> plk;
  common::AlignedVector<double> scale;
  std::uint64_t stamp = 0;  // names the content of `plk`; 0: never computed
  SideInputs inputs;

  std::vector<std::int32_t> ui;    // states that parsimony allows, one bit each
  std::vector<std::int32_t> pars;  // changes among those tips
  std::vector<std::int32_t> step;  // step-matrix costs by state
};

// Nodes 0 to n-1 are the tips. A tip has a neighbour in slot 0 only.
struct Phylo_Node {
  int num = 0;
  bool is_tip = false;
  std::string name;
  std::array<Phylo_Node*, 3> v{};
  std::array<Phylo_Edge*, 3> b{};
  std::array<double, 3> nbr_len{};  // lengths to the neighbours as read or built
  // The node's own side of the edge in each slot: the tips that are not reached through it.
  std::array<EdgeSide, 3> sides;
  std::vector<std::uint8_t> tipCodes;  // character of a tip by pattern, as a state code

  Phylo_Node* anc = nullptr;  // neighbour towards a chosen start
  double dist_to_root = 0.0;
  bool common_tip = true;  // the tip takes part in comparisons of trees
};

// What a pass over the tree makes valid: of every edge the side that faces tip 0, which is enough
// to score the tree there, or both, so that it can be looked at from any edge.
enum Sides { kOneSide, kBothSides };

// The rearrangements around an edge and what they are worth.
struct Nni_Record {
  double score = 1.0;  // current log-likelihood minus that of the better alternative
  double init_len = -1.0;
  double init_lnL = 0.0;
  double best_len = -1.0;
  double lk0 = kUnsetLnL, lk1 = kUnsetLnL, lk2 = kUnsetLnL;
  double len0 = -1.0, len1 = -1.0, len2 = -1.0;
  Phylo_Node* swap_node_v1 = nullptr;  // the four arguments of the best swap
  Phylo_Node* swap_node_v2 = nullptr;
  Phylo_Node* swap_node_v3 = nullptr;
  Phylo_Node* swap_node_v4 = nullptr;
  int best_conf = 0;  // 0: the tree as it is
};

// A tip is always the `rght` end.
struct Phylo_Edge {
  int num = 0;
  Phylo_Node* left = nullptr;
  Phylo_Node* rght = nullptr;
  int dir_at_left = -1;  // slot of `rght` at `left`
  int dir_at_rght = -1;
  // The other two slots at each end. In a finished tree the first leads to the higher node number.
  std::array<int, 2> left_dirs{-1, -1};
  std::array<int, 2> rght_dirs{-1, -1};

  // Expected substitutions per site that can vary. A tree without a model has no other sites.
  double len = 0.0;
  double saved_len = 0.0;
  bool zero_len = false;               // counts as no edge at all
  common::AlignedVector<double> pmat;  // a matrix for each rate class
  // The same as the passes over the sites read it: transposed, or for a tip by state code, with the
  // sum over the states that the code stands for.
  common::AlignedVector<double> pmatColumns;
  double pmatLength = -1.0;  // what they were computed for
  std::uint64_t pmatModel = 0;

  Nni_Record nni;
  int bip_score = 0;  // replicates that have this edge
  double alrt_support = 0.0;
  double alrt_statistic = -1.0;
  std::vector<std::string> labels;

  std::vector<int> div_left;  // sites by number of states on each side
  std::vector<int> div_rght;
  double dist_btw_edges = 0.0;
  int topo_dist = 0;
};

// Where each node lies, seen from any other. It describes the tree as it was when the table was
// filled.
class DirTable {
 public:
  // The slot of node `from` that leads to node `to`; 0 for a tip.
  int Slot(int from, int to) const;

 private:
  friend void Fill_Dir_Table(Phylo_Tree& tree);
  struct Range {
    int first = 0, last = -1;
  };
  std::vector<int> position_;                 // in a walk from tip 0
  std::vector<std::array<Range, 3>> behind_;  // positions behind each slot; none: all others
};

// A regraft of one subtree.
struct Spr_Candidate {
  Phylo_Node* prune_node = nullptr;    // hangs the subtree into its place
  Phylo_Node* subtree_root = nullptr;  // its neighbour in the subtree
  Phylo_Edge* subtree_edge = nullptr;
  Phylo_Edge* target_edge = nullptr;
  std::vector<Phylo_Node*> path;  // from the old place to the far end of the target
  double joined_length = -1.0;    // of the edge that closes the gap
  double subtree_edge_length = -1.0;
  double low_length = -1.0;   // to the neighbour with the lower number
  double high_length = -1.0;  // and the higher one
  double lnL = kUnsetLnL;
  int path_depth = 0;  // 1: the target is next to the old place
  int pars = 100000;
  int target_distance = 0;  // `topo_dist` of the target; no run reads it
};

// The likelihood of every pattern as a function of the length of one edge: a sum over rate classes
// and eigenvalues lambda of a coefficient times exp(lambda * rate * length) - 1, where the first
// coefficient of a class stands for itself.
struct EdgeFunction {
  common::AlignedVector<double> coefficients;  // pattern, class, eigenvalue
  common::AlignedVector<double> scale;         // logarithm to add to that of the sum
  // With invariable sites: what the sum is multiplied with before their share is added to it.
  common::AlignedVector<double> factor;
  common::AlignedVector<double> invariantFreqs;  // 0 for a variable pattern
  std::array<std::uint64_t, 2> sides{};          // stamps of what it was made from
  std::uint64_t model = 0;
};

struct Clock_Record {
  double clock_rate = 1.0;
  std::vector<double> edge_rate;  // by edge number
  std::vector<double> node_age;   // by node number
};

struct Tree_Draw {
  std::vector<int> xcoord;
  std::vector<int> ycoord;
  int page_width = 0;
  int page_height = 0;
  int tree_box_width = 0;
  double max_dist_to_root = 0.0;
};

struct Phylo_Tree {
  int n_taxa = 0;
  std::vector<Phylo_Node> nodes;  // never resized: nodes and edges point to one another
  std::vector<Phylo_Edge> edges;

  Subst_Model* model = nullptr;
  Compressed_Align* data = nullptr;
  Run_Options* options = nullptr;

  int n_patterns = -1;
  bool has_branch_lengths = false;  // the text had at least one
  bool print_boot_val = false;
  bool print_alrt_val = false;
  bool print_labels = true;
  int next_edge_num = 0;
  DirTable dir_table;
  bool topo_locked = false;  // supports have been computed for this topology

  double c_lnL = kUnsetLnL;
  double best_lnL = kUnsetLnL;
  double unconstrained_lnL = 0.0;
  int c_pars = 0;
  int best_pars = 100000;
  double tree_size = 0.0;
  // By pattern. The two have a few unused elements at the end.
  common::AlignedVector<double> log_site_lk;
  common::AlignedVector<double> weights;
  EdgeFunction edgeFunction;  // of the edge that was evaluated last
  // By rate class and pattern, without the class's probability; FillSiteLkPerClass computes it.
  std::vector<std::vector<double>> site_lk_per_class;
  std::array<std::vector<double>, 3> nni_site_lk;  // by site, for the three arrangements at an edge
  std::vector<std::int32_t> site_pars;
  std::vector<std::int32_t> step_mat;
  int curr_site = 0;

  int n_nni_swaps = 0;
  int n_swaps = 0;  // SPR moves of the current round
  std::int64_t n_lk_calls = 0;
  std::int64_t n_edge_lk_calls = 0;
  std::vector<std::unique_ptr<Spr_Candidate>> spr_list;  // the last one is scratch
  int spr_list_size = 0;
  std::vector<EdgeSide> spareSides;  // see SideSaver

  std::time_t t_beg = 0;
  std::time_t t_current = 0;

  std::unique_ptr<Phylo_Node> root_node;  // on root_edge, for drawing
  Phylo_Edge* root_edge = nullptr;
  double root_pos = -1.0;  // share of root_edge from its left end; -1: unset
  std::unique_ptr<Tree_Draw> draw_info;
  std::unique_ptr<Clock_Record> clock;
};

// The side of `edge` at its end `node`.
inline EdgeSide& SideAt(const Phylo_Edge& edge, Phylo_Node* node) {
  return node->sides[node == edge.left ? edge.dir_at_left : edge.dir_at_rght];
}
inline EdgeSide& LeftSide(const Phylo_Edge& edge) { return edge.left->sides[edge.dir_at_left]; }
inline EdgeSide& RghtSide(const Phylo_Edge& edge) { return edge.rght->sides[edge.dir_at_rght]; }

// The other end of `edge`.
inline Phylo_Node* Across(const Phylo_Edge& edge, const Phylo_Node* node) {
  return node == edge.left ? edge.rght : edge.left;
}

// The slot of `node` that leads to `neighbour`; -1 when none does.
inline int SlotOf(const Phylo_Node* neighbour, const Phylo_Node* node) {
  for (int slot = 0; slot < 3; ++slot) {
    if (node->v[slot] == neighbour) return slot;
  }
  return -1;
}

// The length of `edge` over all sites, in which trees are written.
inline double LengthOverAllSites(const Phylo_Edge& edge, const Phylo_Tree& tree) {
  return tree.model == nullptr ? edge.len : edge.len * (1.0 - tree.model->pinvar);
}

// A value for stamps and revisions that was never given before.
std::uint64_t NextStamp();

}  // namespace sorrel
