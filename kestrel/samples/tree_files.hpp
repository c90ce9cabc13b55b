#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/language/tree_reader.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/samples/nexus_statements.hpp"

namespace kestrel {

// Reads the last trees block of a NEXUS file, one tree at a time.
class TreeFile {
 public:
  // Finds the block and reads its translate table. ERROR after a message.
  Status Open(const std::string& name);

  const std::string& Name() const { return name_; }
  int NumTreeBlocks() const { return numTreeBlocks_; }
  int NumTrees() const { return numTrees_; }     // in the last block
  bool HasBrlens() const { return hasBrlens_; }  // whether its first tree has them
  // What the trees belong to, such as "tree{1,2}"; "tree" when the file doesn't say.
  const std::string& ParamName() const { return paramName_; }
  const TranslateTable& Translation() const { return table_; }

  void Skip(int trees);
  // NO at the end of the block. A tree that can't be read ends the reading with an ERROR in
  // `status`, after a message.
  [[nodiscard]] bool Next(PolyTree& tree, Status& status);

 private:
  Status FindLastBlock();
  bool FindTree();

  NexusStatements statements_;
  std::string name_;
  int numTreeBlocks_ = 0;
  int numTrees_ = 0;
  bool hasBrlens_ = NO;
  std::string paramName_;
  TranslateTable table_;
  TreeReader reader_{TranslateTable{}};
};

}  // namespace kestrel
