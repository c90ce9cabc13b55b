#pragma once

#include <memory>

#include "ormolu/Burlwood/drawing/surface.hpp"
#include "ormolu/Burlwood/drawing/tree_drawer.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

enum SubtreeOrder { DEFAULT_ORDER, ALPHA_ORDER, LEFT_ORDER, RIGHT_ORDER };

// A copy of the tree whose subtrees stand in this order.
Tree ArrangedTree(const Tree& tree, SubtreeOrder order);

// The widest leaf label.
int LabelWidth(Surface& surface, const Tree& tree);

using DrawerMaker = std::unique_ptr<TreeDrawer> (*)(Tree* tree);
template <class Drawer>
std::unique_ptr<TreeDrawer> MakeDrawer(Tree* tree) {
  return std::make_unique<Drawer>(tree);
}

struct PictureSettings {
  int width = 0, height = 0;  // of the whole picture, its margins included
  DrawerMaker makeDrawer = MakeDrawer<TreeDrawer>;
  bool internalLabels = false;
  int labelWidth = 0;  // room for the leaf labels
};

// Draws an arranged tree. The same for every device.
void DrawTree(Surface& surface, Tree& tree, const PictureSettings& settings);

}  // namespace ormolu
