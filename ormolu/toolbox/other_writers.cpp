/*
 * Writes trees as Newick text with shortened leaf names, or as nested XML elements. The XML walk
 * follows the node links without recursion and keeps its state in cur, count and openNodes, which
 * the steps read to print numbers and indentation.
 */
#include "ormolu/toolbox/other_writers.hpp"

#include <algorithm>

namespace ormolu {

void ThorneTreeWriter::WriteLeaf(const Node& node) { Stream() << formatLabel(node.GetLabel()); }

// Replaces one character by one, so the length stays at 30 or less: O'Brien becomes O_Brien.
std::string ThorneTreeWriter::formatLabel(const std::string& s) {
  constexpr std::size_t kMaxLength = 30;
  std::string label = s.substr(0, kMaxLength);
  std::ranges::replace_if(
      label, [](char c) { return c == ' ' || c == '\''; }, '_');
  return label;
}

void XMLTreeWriter::Write() {
  OpenTree();
  count = openNodes = 0;
  for (cur = t->GetRoot(); cur != nullptr;) {
    ++count;
    OpenNode();
    NodeInfo();
    if (cur->GetChild() != nullptr) {
      ++openNodes;
      cur = cur->GetChild();
      continue;
    }
    CloseNode();
    // A node without a right sibling is the last child, so its parent is closed as well, and so on
    // upwards. At 0 the root has been closed and the walk ends.
    for (; openNodes > 0 && cur->GetSibling() == nullptr; --openNodes) {
      CloseNode();
      cur = cur->GetAnc();
    }
    cur = openNodes > 0 ? cur->GetSibling() : nullptr;
  }
  CloseTree();
}

void TreeBolicTreeWriter::OpenTree() { *f << "<tree>\n<nodes>\n"; }

void TreeBolicTreeWriter::OpenNode() { *f << Indent() << "<node id = \"" << count << "\">\n"; }

void TreeBolicTreeWriter::NodeInfo() {
  if (cur->GetLabel().empty()) return;
  *f << Indent() << "   <label>";
  for (const char c : cur->GetLabel()) {
    if (c == '&') {
      *f << "&amp;";
    } else if (c == '<') {
      *f << "&lt;";
    } else {
      *f << c;
    }
  }
  *f << "</label>\n";
}

void TreeBolicTreeWriter::CloseNode() { *f << Indent() << "</node>\n"; }

void TreeBolicTreeWriter::CloseTree() { *f << "</nodes>\n</tree>\n"; }

}  // namespace ormolu
