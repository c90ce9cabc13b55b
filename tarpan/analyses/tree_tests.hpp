#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// -f w: how often each tree of the file is the best one when columns are drawn anew.
void computeELW(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName);

// -f h: whether trees of the file are significantly worse than the one in `tr`.
void computeLHTest(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName);

}  // namespace tarpan
