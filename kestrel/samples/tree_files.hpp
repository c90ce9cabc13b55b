#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {

// Reads the last trees block of a NEXUS file, one tree at a time.
class TreeFile {
 public:
  Status Open(const std::string& name);  // finds the block and its translate table

  int NumTrees() const { return numTrees_; }  // in the block
  const TranslateTable& Translation() const { return table_; }

  void Skip(int trees);
  // NO at the end of the block. A tree that can't be read ends the reading with an ERROR in
  // `status`.
  [[nodiscard]] bool Next(PolyTree& tree, Status& status);

 private:
  File file_;
  std::string name_;
  std::string line_;
  int numTrees_ = 0;
  TranslateTable table_;
};

}  // namespace kestrel
