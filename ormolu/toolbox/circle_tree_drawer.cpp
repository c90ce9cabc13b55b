/*
 * Lays out a tree around a centre, with the leaves at equal angles on the outer circle and inner
 * nodes nearer the centre the greater their depth value. Children must be placed before their
 * parent, because CalcInternal reads their angles and sets where their edges begin.
 */
#include "ormolu/toolbox/circle_tree_drawer.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ormolu {

void CircleTreeDrawer::CalcCoordinates() {
  SetRect(0, 0, 400, 400);
  StartLayout();
  CalcDepths();
  leaf_angle = 2 * std::numbers::pi / t->GetNumLeaves();
  leaf_radius = width / 2;
  // With a maxDepth of 4 the circles are 200 / 4 = 50 apart. The max avoids a division by 0 when
  // maxDepth is 0.
  nodeGap = leaf_radius / std::max(1, maxDepth);
  origin = {left + width / 2, top + height / 2};
  node_angle.assign(static_cast<std::size_t>(t->GetNumNodes()), 0);
  node_backarc.assign(static_cast<std::size_t>(t->GetNumNodes()), {});
  PlaceNodes();
}

point CircleTreeDrawer::At(double radius, double angle) const {
  return {origin.x + radius * std::cos(angle), origin.y + radius * std::sin(angle)};
}

void CircleTreeDrawer::CalcLeaf(Node* p) {
  AngleOf(p) = leaf_angle * leafCount;
  ++leafCount;
  Position(p) = At(leaf_radius, AngleOf(p));
}

void CircleTreeDrawer::CalcInternal(Node* p) {
  const double first = AngleOf(p->GetChild());
  // Midway between the first and the last child: 0 and 1.5 give 0.75.
  AngleOf(p) = first + (AngleOf(p->GetChild()->GetRightMostSibling()) - first) / 2;
  const double radius = nodeGap * (maxDepth - p->GetDepth());
  Position(p) = At(radius, AngleOf(p));
  for (const Node* child = p->GetChild(); child != nullptr; child = child->GetSibling()) {
    BackArcOf(child) = At(radius, AngleOf(child));
  }
}

void CircleTreeDrawer::DrawEdge(Node* p) {
  if (p->GetAnc() != nullptr) DrawLine(Position(p), BackArcOf(p));
}

void CircleTreeDrawer::DrawLeaf(Node* p) {
  DrawEdge(p);
  DrawLeafLabel(p);
}

void CircleTreeDrawer::DrawInternal(Node* p) {
  DrawEdge(p);
  DrawInternalLabel(p);
}

}  // namespace ormolu
