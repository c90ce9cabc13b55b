/*
 * Gives each node of a tree a place and then draws edges and labels from these places.
 * CalcCoordinates has to run before Draw, because it lists the nodes, sizes the table of places
 * and sets the gaps that drawing uses. Both walk the tree with children before their parent and
 * leave the shape to virtual methods, so the rectangular drawer replaces only some of the steps.
 */
#include "ormolu/Burlwood/drawing/tree_drawer.hpp"

#include <algorithm>

#include "ormolu/Burlwood/trees/node_iterator.hpp"

namespace ormolu {

void TreeDrawer::SetRect(int l, int upper, int r, int b) {
  left = l;
  top = upper;
  width = r - l;
  height = b - upper;
}

// Must come before a place is read or written, since the table is indexed by the node list. Three
// leaves in a height of 200 stand 100 apart.
void TreeDrawer::StartLayout() {
  t->MakeNodeList();
  coordinates_.assign(static_cast<std::size_t>(t->GetNumNodes()), {});
  leafGap = height / std::max(1, t->GetNumLeaves() - 1);  // a single leaf stands at the top
  leafCount = 0;
}

void TreeDrawer::PlaceNodes() {
  NodeIterator nodes(t->GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->IsLeaf() ? CalcLeaf(node) : CalcInternal(node);
  }
}

// Needs nodeGap, and must run before PlaceNodes, which works with the narrowed area.
void TreeDrawer::MakeRoomForRoot() {
  if (!rooted) return;
  left += nodeGap;
  width -= nodeGap;
}

void TreeDrawer::CalcCoordinates() {
  StartLayout();
  // A rooted tree gets one more gap, for the edge left of its root: three leaves in a width of 300
  // give gaps of 100, or 150 without a root.
  nodeGap = width / std::max(1, rooted ? t->GetNumLeaves() : t->GetNumLeaves() - 1);
  MakeRoomForRoot();
  PlaceNodes();
}

void TreeDrawer::CalcLeaf(Node* p) {
  lastY = top + leafCount * leafGap;
  Position(p) = {left + width, lastY};
  ++leafCount;
}

// The leaf placed last is the lowest one of this subtree, as children come first. With two leaves,
// lastY 100 and leafGap 100, the node stands at 100 - 50 = 50, the middle of its leaves.
void TreeDrawer::CalcInternal(Node* p) {
  const int leaves = p->GetWeight();
  Position(p) = {left + (t->GetNumLeaves() - leaves) * nodeGap, lastY - (leaves - 1) * leafGap / 2};
}

double TreeDrawer::MiddleOfChildren(const Node* p) const {
  const double first = PositionOf(p->GetChild()).y;
  return first + (PositionOf(p->GetChild()->GetRightMostSibling()).y - first) / 2;
}

void TreeDrawer::Draw() {
  NodeIterator nodes(t->GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->IsLeaf() ? DrawLeaf(node) : DrawInternal(node);
  }
  if (rooted) DrawRoot();
}

void TreeDrawer::DrawLeaf(Node* p) {
  if (p->GetAnc() != nullptr) DrawLine(Position(p), Position(p->GetAnc()));
  DrawLeafLabel(p);
}

void TreeDrawer::DrawInternal(Node* p) {
  if (p->GetAnc() != nullptr) DrawLine(Position(p), Position(p->GetAnc()));
  DrawInternalLabel(p);
}

void TreeDrawer::DrawRoot() {
  const point& root = Position(t->GetRoot());
  DrawLine({root.x - nodeGap, root.y}, root);
}

void TreeDrawer::DrawLine(const point& from, const point& to) {
  dc->DrawLine(static_cast<int>(from.x), static_cast<int>(from.y), static_cast<int>(to.x),
               static_cast<int>(to.y));
}

// One character to the right of the place, and centred on it.
void TreeDrawer::DrawText(const point& at, const std::string& text) {
  std::string words = text;
  std::ranges::replace(words, '_', ' ');
  const int halfHeight = dc->GetCharHeight() / 2;
  dc->DrawText(words, static_cast<int>(at.x + dc->GetCharWidth()),
               static_cast<int>(at.y - halfHeight));
}

void TreeDrawer::DrawLeafLabel(const Node* p) {
  if (showLeafLabels && !p->GetLabel().empty()) DrawText(PositionOf(p), p->GetLabel());
}

void TreeDrawer::DrawInternalLabel(const Node* p) {
  if (showInternalLabels && !p->GetLabel().empty()) DrawText(PositionOf(p), p->GetLabel());
}

// Depth is the longest way down to a leaf. The first walk clears old values; the second raises
// each parent above its children, whose depths are final by then. It stops at the root, which has
// no parent to raise.
void RectangleTreeDrawer::CalcDepths() {
  NodeIterator nodes(t->GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) node->SetDepth(0);
  for (Node* node = nodes.begin(); node != t->GetRoot(); node = nodes.next()) {
    Node* const parent = node->GetAnc();
    parent->SetDepth(std::max(parent->GetDepth(), node->GetDepth() + 1));
  }
  maxDepth = t->GetRoot()->GetDepth();
}

void RectangleTreeDrawer::CalcCoordinates() {
  StartLayout();
  CalcDepths();
  nodeGap = width / std::max(1, rooted ? maxDepth + 1 : maxDepth);
  MakeRoomForRoot();
  PlaceNodes();
}

void RectangleTreeDrawer::CalcInternal(Node* p) {
  Position(p) = {left + (maxDepth - p->GetDepth()) * nodeGap, MiddleOfChildren(p)};
}

void RectangleTreeDrawer::DrawLeaf(Node* p) {
  if (p->GetAnc() != nullptr) {
    DrawLine(Position(p), {Position(p->GetAnc()).x, Position(p).y});
  }
  DrawLeafLabel(p);
}

// The edge runs level to the parent's x, where the parent's own upright line, from first to last
// child, meets it.
void RectangleTreeDrawer::DrawInternal(Node* p) {
  const point& place = Position(p);
  if (p->GetAnc() != nullptr) DrawLine(place, {Position(p->GetAnc()).x, place.y});
  DrawLine({place.x, Position(p->GetChild()).y},
           {place.x, Position(p->GetChild()->GetRightMostSibling()).y});
  DrawInternalLabel(p);
}

}  // namespace ormolu
