#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// What a run does once its data are ready.
struct Mode {
  analysisMode mode;
  bool (*applies)(const analysisDef& adef);  // to which runs of this mode; none: to all others
  void (*run)(treeInstance& tr, const analysisDef& adef);
  bool hasSummary;  // the report of finalizeInfoFile follows
};

// Every mode has one but those that end once the columns are read.
const Mode& FindMode(const analysisDef& adef);

}  // namespace tarpan
