#pragma once

#include <ostream>
#include <string>

#include "ormolu/Burlwood/trees/tree_writer.hpp"

namespace ormolu {

// Newick text for programs that want short names and nothing else: no lengths, no inner labels.
class ThorneTreeWriter : public NewickTreeWriter {
 public:
  using NewickTreeWriter::NewickTreeWriter;

 protected:
  void WriteLeaf(const Node& node) override;
  void WriteInternal(const Node& /*node*/) override {}

 private:
  static std::string formatLabel(const std::string& s);
};

// Calls a step for each element of an XML file.
class XMLTreeWriter {
 public:
  explicit XMLTreeWriter(const Tree* tree) : t(tree) {}
  XMLTreeWriter(const XMLTreeWriter&) = delete;
  XMLTreeWriter& operator=(const XMLTreeWriter&) = delete;
  virtual ~XMLTreeWriter() = default;

  void SetStream(std::ostream* stream) { f = stream; }
  void Write();

 protected:
  virtual void OpenTree() = 0;
  virtual void OpenNode() = 0;
  virtual void NodeInfo() = 0;
  virtual void CloseNode() = 0;
  virtual void CloseTree() = 0;

  std::ostream* f = nullptr;
  const Node* cur = nullptr;
  int count = 0;      // the number of the node, from 1, parents first
  int openNodes = 0;  // inner nodes whose children are being written

 private:
  const Tree* t;
};

// The node list of the TreeBolic viewer.
class TreeBolicTreeWriter : public XMLTreeWriter {
 public:
  using XMLTreeWriter::XMLTreeWriter;

 protected:
  void OpenTree() override;
  void OpenNode() override;
  void NodeInfo() override;
  void CloseNode() override;
  void CloseTree() override;

 private:
  std::string Indent() const { return std::string(3 * static_cast<std::size_t>(openNodes), ' '); }
};

}  // namespace ormolu
