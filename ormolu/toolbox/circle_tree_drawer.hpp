#pragma once

#include <vector>

#include "ormolu/Burlwood/drawing/tree_drawer.hpp"

namespace ormolu {

// Draws the tree around its root, in a square of 400 pixels. Edges run outwards from the circle of
// the parent.
class CircleTreeDrawer : public RectangleTreeDrawer {
 public:
  using RectangleTreeDrawer::RectangleTreeDrawer;
  void CalcCoordinates() override;

 protected:
  void CalcLeaf(Node* p) override;
  void CalcInternal(Node* p) override;
  void DrawLeaf(Node* p) override;
  void DrawInternal(Node* p) override;

 private:
  point At(double radius, double angle) const;
  double& AngleOf(const Node* p) { return node_angle[static_cast<std::size_t>(p->GetIndex())]; }
  point& BackArcOf(const Node* p) { return node_backarc[static_cast<std::size_t>(p->GetIndex())]; }
  void DrawEdge(Node* p);

  double leaf_angle = 0;  // between neighbouring leaves, in radians
  double leaf_radius = 0;
  point origin;
  // By the node's place in the tree's node list.
  std::vector<double> node_angle;
  std::vector<point> node_backarc;  // where the edge leaves the circle of the parent
};

}  // namespace ormolu
