#pragma once

#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/records/site_shares.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Finds out which vectors of a partition needn't be computed: those whose children, branches and
// model are what they were. A search often goes back to a tree that differs little.
class VectorReuse {
 public:
  VectorReuse(const PartitionView& view, PartitionSites& own, int mxtips);

  // Whether the node has the vector of this step already. If not, it has to be computed next.
  bool Find(const traversalEntry& step, double firstBranch, double secondBranch);

 private:
  std::uint64_t Number(int node) const;

  PartitionSites& own_;
  int mxtips_;
  bool isPossible_;
};

}  // namespace tarpan
