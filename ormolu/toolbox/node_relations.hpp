#pragma once

#include <string>
#include <unordered_set>

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// For nodes that have a parent.
bool IsTheChild(const Node* node);      // the first one
Node* LeftSiblingOf(const Node* node);  // of a node that isn't the first child

// Whether the node belongs to the subtree of p's first child.
bool IsALeftDescendantOf(const Node* node, const Node* p);

// The last leaf with the label, or null. The tree has its node list.
Node* GetLeafWithLabel(const Tree& tree, const std::string& label);

// Sets the depth of every node: its edges from the root.
void GetNodeDepths(Tree& tree);

// Sets the path length of every node but the root, and returns the greatest. Edges shorter than
// 1e-6 count as 0.
float getPathLengths(Tree& tree);

// Marks on the nodes of a tree, for any purpose.
class NodeMarks {
 public:
  void MarkNodes(const Tree& tree, bool on);
  void SetMarked(const Node* node, bool on);
  bool IsMarked(const Node* node) const { return marked_.count(node) > 0; }

 private:
  std::unordered_set<const Node*> marked_;
};

}  // namespace ormolu
