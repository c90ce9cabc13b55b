#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

// Trees read from trees blocks, in order of first definition.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<PolyTreePtr> userTree;
inline int numUserTrees() { return static_cast<int>(userTree.size()); }

// The translate command of the current trees block.
struct TranslateTable {
  std::vector<std::string> transTo;    // what stands in the tree descriptions
  std::vector<std::string> transFrom;  // the taxon name that it stands for
  bool isTranslateDef = NO;
  bool isTranslateDiff = NO;  // some name is no taxon

  int numTranslates() const { return static_cast<int>(transTo.size()); }
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline TranslateTable translateTable;

inline void ResetTranslateTable() { translateTable = {}; }

}  // namespace kestrel
