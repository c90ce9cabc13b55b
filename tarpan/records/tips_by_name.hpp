#pragma once

#include <vector>

namespace tarpan {

struct treeData;

// The numbers of all tips, sorted by their names. What goes through the taxa in this order doesn't
// depend on how the alignment lists them.
std::vector<int> TipsByName(const treeData& tr);

}  // namespace tarpan
