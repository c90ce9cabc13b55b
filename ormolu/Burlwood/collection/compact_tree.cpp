/*
 * Flattens a tree into a row of entries in preorder and rebuilds it from their depths. The
 * constructor also writes depths into the nodes of the tree it gets, each from its parent's, which
 * preorder has set by then. An entry holds an index, not a text, so Restore needs the TreeLabels
 * that the constructor filled.
 */
#include "ormolu/Burlwood/collection/compact_tree.hpp"

#include "ormolu/Burlwood/trees/node_iterator.hpp"

namespace ormolu {

CompactTree::CompactTree(const Tree& tree, TreeLabels& labels)
    : name_(tree.GetName()),
      weight_(tree.GetWeight()),
      isRooted_(tree.IsRooted()),
      hasEdgeLengths_(tree.GetHasEdgeLengths()),
      hasInternalLabels_(tree.GetHasInternalLabels()) {
  entries_.reserve(static_cast<std::size_t>(tree.GetNumNodes()));
  PreorderIterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->SetDepth(node->GetAnc() == nullptr ? 0 : node->GetAnc()->GetDepth() + 1);
    LabelList& list = node->IsLeaf() ? labels.leaves : labels.internals;
    entries_.push_back({node->GetDepth(), list.Add(node->GetLabel()), node->GetEdgeLength()});
  }
}

Tree CompactTree::Restore(const TreeLabels& labels) const {
  Tree tree;
  tree.SetName(name_);
  tree.SetWeight(weight_);
  tree.SetRooted(isRooted_);
  tree.SetEdgeLengths(hasEdgeLengths_);
  tree.SetInternalLabels(hasInternalLabels_);
  tree.MakeRoot();
  std::int32_t depth = 0;
  for (std::size_t i = 0; i < entries_.size(); ++i) {
    const Entry& entry = entries_[i];
    // For ((a,b),c) the depths are 0, 1, 2, 2, 1: two steps down, a sibling for b, then one
    // FinishChildren before c becomes a sibling at depth 1.
    if (entry.depth > depth) {
      tree.MakeChild();
    } else if (i > 0) {
      for (; depth > entry.depth; --depth) tree.FinishChildren();
      tree.MakeSibling();
    }
    depth = entry.depth;
    // An entry with no deeper one behind it is a leaf. This must agree with IsLeaf in the
    // constructor, or the index would be looked up in the wrong list.
    const bool isLeaf = i + 1 == entries_.size() || entries_[i + 1].depth <= depth;
    if (isLeaf) tree.MakeCurNodeALeaf();
    const LabelList& list = isLeaf ? labels.leaves : labels.internals;
    tree.GetCurNode()->SetLabel(list[entry.label]);
    tree.GetCurNode()->SetEdgeLength(entry.length);
  }
  for (; depth > 0; --depth) tree.FinishChildren();
  return tree;
}

}  // namespace ormolu
