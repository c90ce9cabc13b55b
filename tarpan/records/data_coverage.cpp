/*
 * Looks through each taxon's codes in every partition and counts the taxa that have at least one
 * code other than the undetermined one. With several sets of branch lengths it also marks the
 * partition in that taxon's bit set.
 */
#include "tarpan/records/data_coverage.hpp"

#include <algorithm>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

void FindCoverage(treeInstance& tr) {
  tr.coveredPartitions.assign(tr.multiBranch ? tr.cdta.tipPatterns.size() : 0, {});
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    const int undetermined = getUndetermined(partition.dataType);
    partition.taxaWithData = 0;
    for (int tip = 1; tip <= tr.mxtips; ++tip) {
      const auto codes = tr.cdta.tipPatterns[tip].begin();
      // In a partition without patterns all_of is true, so no taxon counts there.
      if (std::all_of(codes + partition.lower, codes + partition.upper,
                      [&](int code) { return code == undetermined; })) {
        continue;
      }
      ++partition.taxaWithData;
      if (tr.multiBranch) tr.coveredPartitions[tip].set(model);
    }
  }
}

}  // namespace tarpan
