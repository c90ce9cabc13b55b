/*
 * Walks the tree without recursion and writes an opening bracket for each step down, a comma
 * before each sibling and a closing bracket for each step up.
 */
#include "ormolu/Burlwood/trees/tree_writer.hpp"

namespace ormolu {

void NewickTreeWriter::Write() {
  const Node* node = t->GetRoot();
  while (node != nullptr) {
    for (; node->GetChild() != nullptr; node = node->GetChild()) *f << '(';
    WriteLeaf(*node);
    // In ((A,B),C) the leaf B has no sibling, so one bracket closes and its parent is written;
    // that one has the sibling C, and the climb stops.
    while (node != t->GetRoot() && node->GetSibling() == nullptr) {
      *f << ')';
      node = node->GetAnc();
      WriteInternal(*node);
    }
    if (node == t->GetRoot()) break;
    *f << ',';
    node = node->GetSibling();
  }
  *f << ';';
}

void NewickTreeWriter::WriteLeaf(const Node& node) {
  *f << NEXUSString(node.GetLabel());
  WriteEdgeLength(node);
}

void NewickTreeWriter::WriteInternal(const Node& node) {
  if (!node.GetLabel().empty()) *f << NEXUSString(node.GetLabel());
  WriteEdgeLength(node);
}

void NewickTreeWriter::WriteEdgeLength(const Node& node) {
  if (t->GetHasEdgeLengths() && writeEdgeLengths) *f << ':' << node.GetEdgeLength();
}

}  // namespace ormolu
