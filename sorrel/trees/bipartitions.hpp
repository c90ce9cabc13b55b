#pragma once

#include <cstdint>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Some tips of a tree, one bit each by tip number.
class TipSet {
 public:
  explicit TipSet(int tips) : words_((tips + 63) / 64) {}

  void Add(int tip) { words_[tip / 64] |= std::uint64_t{1} << (tip % 64); }
  bool Has(int tip) const { return (words_[tip / 64] >> (tip % 64) & 1) != 0; }
  int Count() const;
  TipSet& operator|=(const TipSet& other);
  bool operator==(const TipSet& other) const = default;
  bool operator<(const TipSet& other) const { return words_ < other.words_; }

 private:
  std::vector<std::uint64_t> words_;
};

// For every edge, the tips on the side that the tip of bit 0 isn't on. `tips` gives each tip's bit;
// a tip with -1 is left out.
std::vector<TipSet> Get_Bip(const Phylo_Tree& tree, const std::vector<int>& tips);

// Adds 1 to `bip_score` of every internal edge that both trees have, and returns their number. Only
// the common tips (`common_tip`) are compared, and only edges longer than `min_len`.
int Compare_Bip(Phylo_Tree& tree1, Phylo_Tree& tree2, double min_len = -1.0);

}  // namespace sorrel
