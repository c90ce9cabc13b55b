#pragma once

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Walks a subtree children first, from left to right. Null behind the last node, which is `root`.
class NodeIterator {
 public:
  explicit NodeIterator(Node* root) : root_(root) {}

  Node* begin() { return cur_ = root_ == nullptr ? nullptr : LeftmostLeaf(root_); }
  Node* next() {
    if (cur_ == root_) return cur_ = nullptr;
    return cur_ = cur_->GetSibling() != nullptr ? LeftmostLeaf(cur_->GetSibling()) : cur_->GetAnc();
  }

 private:
  static Node* LeftmostLeaf(Node* node) {
    while (node->GetChild() != nullptr) node = node->GetChild();
    return node;
  }

  Node* root_;
  Node* cur_ = nullptr;
};

// The same, every node before its children.
class PreorderIterator {
 public:
  explicit PreorderIterator(Node* root) : root_(root) {}

  Node* begin() { return cur_ = root_; }
  Node* next() {
    if (cur_->GetChild() != nullptr) return cur_ = cur_->GetChild();
    while (cur_ != root_ && cur_->GetSibling() == nullptr) cur_ = cur_->GetAnc();
    return cur_ = cur_ == root_ ? nullptr : cur_->GetSibling();
  }

 private:
  Node* root_;
  Node* cur_ = nullptr;
};

}  // namespace ormolu
