#pragma once

#include <ostream>

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Writes a tree as Newick text that ends in ';'. Derived writers change what a node looks like.
class NewickTreeWriter {
 public:
  explicit NewickTreeWriter(const Tree* tree) : t(tree) {}
  NewickTreeWriter(const NewickTreeWriter&) = delete;
  NewickTreeWriter& operator=(const NewickTreeWriter&) = delete;
  virtual ~NewickTreeWriter() = default;

  void SetStream(std::ostream* stream) { f = stream; }
  void SetWriteEdgeLengths(bool write) { writeEdgeLengths = write; }
  void Write();

 protected:
  virtual void WriteLeaf(const Node& node);
  virtual void WriteInternal(const Node& node);
  void WriteEdgeLength(const Node& node);
  std::ostream& Stream() { return *f; }

 private:
  const Tree* t;
  std::ostream* f = nullptr;
  bool writeEdgeLengths = true;
};

}  // namespace ormolu
