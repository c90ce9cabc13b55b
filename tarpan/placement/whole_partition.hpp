#pragma once

#include <cstddef>
#include <vector>

#include "tarpan/kernels/frame.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A partition with all its sites, whichever threads own them, as the kernels read them.
struct WholePartition {
  const KernelSet* kernels = nullptr;
  ModelArrays model;
  Sites sites;
  int lower = 0;                // its first pattern
  int undetermined = 0;         // the code that allows every state
  int branchSet = 0;            // the set of branch lengths that counts here
  std::size_t siteLength = 0;   // what a site takes in a vector
  std::size_t vectorStart = 0;  // where its values begin in a vector over the whole alignment
  std::size_t VectorLength() const { return sites.width * siteLength; }
};

// It refers to the model and the data in `tr`, which must stay as they are.
class WholeAlignment {
 public:
  explicit WholeAlignment(const treeInstance& tr);
  // The partitions refer to what lies beside them.
  WholeAlignment(const WholeAlignment&) = delete;
  WholeAlignment& operator=(const WholeAlignment&) = delete;

  std::vector<WholePartition> partitions;
  std::size_t flatVectorLength = 0;
  std::size_t flatSiteCount = 0;

 private:
  std::vector<ModelArrays> proteinModels_;  // of single sites (-X)
  std::vector<int> siteModels_;
};

}  // namespace tarpan
