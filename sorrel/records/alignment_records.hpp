#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace sorrel {

struct Phylo_Tree;
struct Phylo_Node;

struct Seq_Record {
  std::string name;
  std::string state;  // the characters, in upper case
  // By character; empty in sequences as read. No run reads it.
  std::vector<std::uint8_t> is_ambigu;
};

// An alignment as the sites that differ, each with the number of times that it occurs.
struct Compressed_Align {
  std::vector<Seq_Record> seqs;  // `state` has one character a pattern
  std::array<double, 20> base_freqs{};
  std::vector<std::int32_t> invar;   // the states that all taxa can share, one bit each
  std::vector<int> wght;             // sites with the pattern
  std::vector<std::uint8_t> ambigu;  // some taxon's character is ambiguous; no run reads it
  double obs_pinvar = 0.0;           // share of the sites that are invariant
  int n_taxa = 0;
  int n_patterns = 0;
  int init_len = 0;  // sites
  std::vector<int> site_to_pattern;
};

// Distances between taxa, and what BIONJ keeps while it joins them.
struct Dist_Matrix {
  std::vector<std::vector<double>> P;     // differing sites, or transitions
  std::vector<std::vector<double>> Q;     // transversions
  std::vector<std::vector<double>> dist;  // negative: missing
  Phylo_Tree* tree = nullptr;
  std::vector<std::uint8_t> on_off;  // rows that are still to be joined
  int n = 0;
  std::vector<std::string> names;
  int r = 0;                          // rows left
  std::vector<Phylo_Node*> row_node;  // the subtree that a row stands for
  int curr_int = 0;                   // number of the next internal node
  bool method = true;                 // merge by variances; otherwise every weight is 1/2
};

// A matrix of zeros for `n` taxa, all rows on.
std::unique_ptr<Dist_Matrix> Make_Mat(int n);

}  // namespace sorrel
