#pragma once

#include "ormolu/Burlwood/drawing/surface.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

enum class TreeStyle { kSlanted, kRectangular, kPhylogram };
enum SubtreeOrder { DEFAULT_ORDER, ALPHA_ORDER, LEFT_ORDER, RIGHT_ORDER };

// A copy of the tree whose subtrees stand in this order.
Tree ArrangedTree(const Tree& tree, SubtreeOrder order);

// The widest leaf label.
int LabelWidth(Surface& surface, const Tree& tree);

struct PictureSettings {
  int width = 0, height = 0;  // of the whole picture, its margins included
  TreeStyle style = TreeStyle::kSlanted;
  bool internalLabels = false;
  int labelWidth = 0;  // room for the leaf labels
};

// Draws an arranged tree. The same for every device.
void DrawTree(Surface& surface, Tree& tree, const PictureSettings& settings);

}  // namespace ormolu
