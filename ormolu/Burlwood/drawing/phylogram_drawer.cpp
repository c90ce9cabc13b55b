/*
 * Draws a tree whose nodes stand as far to the right as their summed edge lengths demand, with a
 * scale beneath it. CalcCoordinates comes before Draw: it sets room aside for the scale, measures
 * the paths and then places the nodes, whose x depends on the longest path. That path also sets
 * the unit of the scale. If the leaves end at the same distance the scale is an axis with ticks,
 * otherwise a single bar.
 */
#include "ormolu/Burlwood/drawing/phylogram_drawer.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "common/format.hpp"
#include "ormolu/Burlwood/trees/node_iterator.hpp"

namespace ormolu {
namespace {

// Added before rounding down, so that a quotient of 2.999999 still counts as 3 and the last tick
// isn't lost.
constexpr double kRounding = 1e-5;  // more than floats lose

// An infinite length or NaN would spread to the paths of the nodes below it, so it counts as 0.
float LengthOf(const Node* node) {
  const float length = node->GetEdgeLength();
  return std::isfinite(length) ? length : 0;
}

// Writes the path lengths into the nodes and returns the longest. Shorter edges count as 0.
double MeasurePaths(const Tree& tree, double shortestEdge) {
  tree.GetRoot()->SetPathLength(LengthOf(tree.GetRoot()));
  double longest = std::max(0.0F, tree.GetRoot()->GetPathLength());
  PreorderIterator nodes(tree.GetRoot());
  // Steps over the root, which has no ancestor to add to and got its path above. Preorder makes
  // the parent's path ready before the child needs it.
  nodes.begin();
  for (Node* node = nodes.next(); node != nullptr; node = nodes.next()) {
    const float length = LengthOf(node);
    node->SetPathLength(node->GetAnc()->GetPathLength() + (length < shortestEdge ? 0 : length));
    longest = std::max<double>(longest, node->GetPathLength());
  }
  return longest;
}

}  // namespace

// The trees of very similar sequences are as short as rounding errors are elsewhere.
void PhylogramDrawer::CalcPathLengths() {
  // The first pass drops only negative edges and finds the scale of the tree. The second drops
  // those below 1e-5 or a thousandth of the longest path, whichever is less: with a longest path
  // of 0.002 the limit is 2e-6, so an edge of 5e-6 stays.
  mMaxPathLength = MeasurePaths(*t, 0);
  mMaxPathLength = MeasurePaths(*t, std::min(1e-5, mMaxPathLength / 1000));
}

void PhylogramDrawer::CalcUltrametric() {
  // A longest path of 1 allows leaves to differ by 1e-4, one of 0.001 only by 1e-5.
  const double tolerance = std::min(1e-4, mMaxPathLength / 100);
  mUltrametric = true;
  for (int i = 0; i < t->GetNumLeaves(); ++i) {
    const double length = (*t)[i]->GetPathLength();
    mUltrametric = mUltrametric && std::abs(length - mMaxPathLength) <= tolerance;
  }
}

void PhylogramDrawer::CalcCoordinates() {
  // Taken off the height before the layout. The scale is later drawn in this strip, below top +
  // height.
  scalebar_space = 2 * dc->GetCharHeight();
  height -= scalebar_space;
  StartLayout();
  CalcPathLengths();
  CalcUltrametric();
  PlaceNodes();
}

// Without any length, all nodes stand at the left edge.
double PhylogramDrawer::XOf(const Node* p) const {
  return mMaxPathLength > 0 ? left + p->GetPathLength() / mMaxPathLength * width : left;
}

void PhylogramDrawer::CalcLeaf(Node* p) {
  // The base class goes first, since its x is then replaced and its y kept.
  RectangleTreeDrawer::CalcLeaf(p);
  Position(p).x = XOf(p);
}

void PhylogramDrawer::CalcInternal(Node* p) { Position(p) = {XOf(p), MiddleOfChildren(p)}; }

void PhylogramDrawer::DrawRoot() {
  const point& root = Position(t->GetRoot());
  DrawLine({left, root.y}, root);
}

void PhylogramDrawer::Draw() {
  RectangleTreeDrawer::Draw();
  if (mMaxPathLength > 0) DrawScaleBar();
}

void PhylogramDrawer::DrawScaleBar() {
  Scale scale{};
  // A path of 25 has the magnitude 1.4: the axis gets the unit 10, the bar one power less, 1. For
  // 0.25 it is -0.6, which floor takes to -1 and the cast to 0, then lowered to -1, so both units
  // are 0.1.
  const float magnitude = std::log10(static_cast<float>(mMaxPathLength));
  // A unit of the axis isn't longer than the axis.
  scale.exponent = static_cast<int>(mUltrametric ? std::floor(magnitude + kRounding) : magnitude);
  if (!mUltrametric) --scale.exponent;
  scale.unit = static_cast<float>(std::pow(10.0, scale.exponent));
  scale.pixels = static_cast<float>(scale.unit / mMaxPathLength * width);
  dc->SetThinPen();
  mUltrametric ? DrawTimeAxis(scale) : DrawUnit(scale);
}

std::string PhylogramDrawer::Scale::LabelOf(float value) const {
  // A negative exponent is also the number of decimals needed: -2 gives 0.03, while 1 gives 20.
  return common::Format("%.*f", exponent >= 0 ? 0 : -exponent,
                        exponent >= 0 ? std::trunc(value) : value);
}

void PhylogramDrawer::DrawTimeAxis(const Scale& scale) {
  const double axis = top + height + scalebar_space;
  DrawLine({left, axis}, {left + width, axis});
  const int ticks = static_cast<int>(mMaxPathLength / scale.unit + kRounding);
  const int tickHeight = scalebar_space / 3;
  for (int k = 0; k <= ticks; ++k) {
    // The axis counts from the leaves back, with 0 at the right end. A path of 0.25 with the unit
    // 0.1 gets ticks at 0, 0.1 and 0.2, and the rest up to the left edge has none.
    const double x = left + width - static_cast<float>(k) * scale.pixels;
    DrawLine({x, axis}, {x, axis - tickHeight});
    const std::string label = scale.LabelOf(static_cast<float>(k) * scale.unit);
    const Surface::Extent size = dc->GetTextExtent(label);
    dc->DrawText(label, static_cast<int>(x) - size.width / 2,
                 static_cast<int>(axis - tickHeight) - size.height);
  }
}

void PhylogramDrawer::DrawUnit(const Scale& scale) {
  const double y = top + height + 0.5 * scalebar_space;
  // With a width of 200 pixels, a unit of 0.1 in a longest path of 0.25 makes a bar of 80.
  const point end{left + scale.pixels, y};
  DrawLine({left, y}, end);
  DrawText(end, scale.LabelOf(scale.unit));
}

}  // namespace ormolu
