#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ormolu/Burlwood/collection/label_list.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// The labels of many trees.
struct TreeLabels {
  LabelList leaves;
  LabelList internals;
};

// A tree in a tenth of the room: its nodes in a row, parents first, and its labels in a list that
// it shares with other trees.
class CompactTree {
 public:
  CompactTree(const Tree& tree, TreeLabels& labels);
  Tree Restore(const TreeLabels& labels) const;  // with its counts, weights and degrees

  const std::string& Name() const { return name_; }
  bool HasEdgeLengths() const { return hasEdgeLengths_; }
  bool HasInternalLabels() const { return hasInternalLabels_; }

 private:
  struct Entry {
    std::int32_t depth;  // edges from the root
    std::int32_t label;
    float length;
  };

  std::string name_;
  std::vector<Entry> entries_;
  double weight_;
  bool isRooted_;
  bool hasEdgeLengths_;
  bool hasInternalLabels_;
};

}  // namespace ormolu
