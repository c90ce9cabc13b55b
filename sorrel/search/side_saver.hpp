#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Lends an edge's side other vectors while a rearrangement is tried, and puts its own ones back at
// the end. So nothing has to be computed again when the tree is as before.
class SideSaver {
 public:
  explicit SideSaver(Phylo_Tree& tree) : tree_(tree) {}
  SideSaver(const SideSaver&) = delete;
  SideSaver& operator=(const SideSaver&) = delete;
  ~SideSaver() { Restore(); }

  void Save(EdgeSide& side);
  void Restore();

 private:
  struct Saved {
    EdgeSide* place = nullptr;
    EdgeSide own;
  };
  Phylo_Tree& tree_;
  std::vector<Saved> saved_;
};

}  // namespace sorrel
