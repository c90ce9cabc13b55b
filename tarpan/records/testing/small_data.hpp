#pragma once

#include <string>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Some columns of one data type, for tests. Each character of a row is the code that
// getInverseMeaning has it for; where the type has no characters, it is the code itself.
struct SmallPartition {
  int dataType = DNA_DATA;
  std::vector<std::string> rows = {};
  int states = getStates(dataType);
};

// A tree instance with these data, one pattern for each column, dealt out to the threads. The taxa
// are named t1, t2 and so on; their node records exist, but there is no tree.
treeInstance MakeSmallData(JobRunner& threads, const std::vector<SmallPartition>& partitions,
                           bool multiBranch = false);

}  // namespace tarpan
