#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/placement/whole_partition.hpp"

namespace tarpan {

// Where a query has data. Most reads cover a small part of the alignment.
struct QuerySites {
  // In a partition.
  struct Places {
    bool isSparse = false;    // less than half of the sites have data
    std::vector<int> places;  // these, if they are few; sites count from the partition's first
  };

  QuerySites(const treeInstance& tr, const WholeAlignment& alignment, int taxon);

  const std::uint8_t* codes;  // of all patterns
  std::vector<Places> partitions;
  PartitionSet covered;  // those with any data, when each has its own branch lengths
};

}  // namespace tarpan
