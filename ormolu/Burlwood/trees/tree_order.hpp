#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Rearranges the children of every inner node. Shape, labels and lengths stay.
class TreeOrder {
 public:
  explicit TreeOrder(Tree* tree) : t(tree) {}
  TreeOrder(const TreeOrder&) = delete;
  TreeOrder& operator=(const TreeOrder&) = delete;
  virtual ~TreeOrder() = default;

  virtual void Order();

 protected:
  // Whether q must come before p.
  virtual bool MustSwap(const Node* p, const Node* q) const = 0;
  void SortDescendants(Node* node) const;

  Tree* t;

 private:
  // Where `child` belongs among the sorted ones.
  std::size_t PlaceOf(const Node* child, const std::vector<Node*>& sorted) const;
};

// The child with more leaves first. Weights must be current.
class LeftOrder : public TreeOrder {
 public:
  using TreeOrder::TreeOrder;

 protected:
  bool MustSwap(const Node* p, const Node* q) const override;
};

// The child with fewer leaves first.
class RightOrder : public TreeOrder {
 public:
  using TreeOrder::TreeOrder;

 protected:
  bool MustSwap(const Node* p, const Node* q) const override;
};

// By the first leaf label of each subtree, byte by byte.
class AlphaOrder : public TreeOrder {
 public:
  using TreeOrder::TreeOrder;
  void Order() override;

 protected:
  bool MustSwap(const Node* p, const Node* q) const override;

 private:
  std::unordered_map<const Node*, std::string_view> labels;
};

}  // namespace ormolu
