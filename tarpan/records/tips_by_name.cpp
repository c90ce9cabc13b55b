/*
 * Sorts the numbers 1 to mxtips with the taxon name as key; the stable sort keeps tips of equal
 * names in numerical order.
 */
#include "tarpan/records/tips_by_name.hpp"

#include <algorithm>
#include <numeric>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

std::vector<int> TipsByName(const treeData& tr) {
  std::vector<int> tips(static_cast<std::size_t>(tr.mxtips));
  std::iota(tips.begin(), tips.end(), 1);
  std::ranges::stable_sort(tips, {},
                           [&](int tip) -> const std::string& { return tr.taxonNames[tip]; });
  return tips;
}

}  // namespace tarpan
