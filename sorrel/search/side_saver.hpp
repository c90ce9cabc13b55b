#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Lends an edge's side other vectors while a rearrangement is tried, and puts its own ones back at
// the end. So nothing has to be computed again when the tree is as before.
class Side_Saver {
 public:
  explicit Side_Saver(Phylo_Tree& tree) : tree_(tree) {}
  Side_Saver(const Side_Saver&) = delete;
  Side_Saver& operator=(const Side_Saver&) = delete;
  ~Side_Saver() { Restore(); }

  void Save(Edge_Side& side);
  void Restore();

 private:
  struct Saved {
    Edge_Side* place = nullptr;
    Edge_Side own;
  };
  Phylo_Tree& tree_;
  std::vector<Saved> saved_;
};

}  // namespace sorrel
