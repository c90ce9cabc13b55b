#pragma once

#include "ormolu/Burlwood/trees/tree_order.hpp"

namespace ormolu {

// Moves the outgroup, a child of the root, behind the root's other children.
class ThorneOrder : public TreeOrder {
 public:
  using TreeOrder::TreeOrder;
  void SetOutgroup(Node* node) { outgroup = node; }
  void Order() override;

 protected:
  bool MustSwap(const Node* p, const Node* /*q*/) const override { return p == outgroup; }

 private:
  Node* outgroup = nullptr;
};

}  // namespace ormolu
