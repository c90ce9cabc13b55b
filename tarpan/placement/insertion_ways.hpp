#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Where a set of branch lengths may have what is inserted into a branch: anywhere between two nodes
// of its own. These are the ends of the branch, unless its partition lacks all taxa of a subtree
// that begins there. Then it can't tell the branch from others on the way, or that hang on it.
struct InsertionWay {
  nodeptr left = nullptr, right = nullptr;  // the ends, records that look towards the branch
  double z = 0.0;                           // branch value from end to end
  // The part of its length that belongs to the branch. They are equal where that hangs on the way.
  double from = 0.0, to = 1.0;
};

class InsertionWays {
 public:
  explicit InsertionWays(const treeInstance& tr);
  // For the branch at p, by set.
  std::vector<InsertionWay> Find(nodeptr p) const;

 private:
  bool HasData(nodeptr p, int set) const;
  nodeptr NearestNode(nodeptr p, int set, double& length) const;
  InsertionWay Find(nodeptr p, int set) const;

  const treeInstance& tr_;
  std::vector<PartitionSet> covered_;  // behind each record; none with joint lengths
};

}  // namespace tarpan
