#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A tree that was put aside: its branches and what they are worth.
struct savedTopology {
  double likelihood = unlikely;
  nodeptr start = nullptr;
  int ntips = 0, nextnode = 0;
  std::vector<nodeptr> links;  // one end of each branch, then the other
  std::vector<double> z;       // the values of each branch
};

void SaveTopology(const treeInstance& tr, savedTopology& saved);

// Puts the tree together again. Its vectors are out of date then.
void RecallTopology(const savedTopology& saved, treeInstance& tr);

// A tree that was saved in one record, for another one with the same taxa.
savedTopology TranslateTopology(savedTopology saved, const treeInstance& from, treeInstance& to);

// A place for the tree of each search or replicate. Trees take room only once they are saved.
using topologyList = std::vector<savedTopology>;

// Saves the tree there when it is better than the one that is there.
void saveTL(topologyList& list, const treeInstance& tr, int index);

// Brings that tree back. Its vectors are out of date then.
void restoreTL(const topologyList& list, treeInstance& tr, int index);

}  // namespace tarpan
