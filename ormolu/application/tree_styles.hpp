#pragma once

#include <span>

#include "ormolu/Burlwood/drawing/tree_picture.hpp"

namespace ormolu {

class TView;

// A way to draw trees, as the menu Trees and the tool bars offer it.
struct TreeStyle {
  int command = 0;  // a CommandId
  void (TView::*handler)() = nullptr;
  const char *menuText = "", *menuHelp = "";
  const char* const* icon = nullptr;  // an X pixmap
  const char* toolHelp = "";
  DrawerMaker makeDrawer = nullptr;
  bool needsEdgeLengths = false;
  bool hasSlantedLines = false;
};

// In the order of the menu.
std::span<const TreeStyle> TreeStyles();

// That of a command which chooses one.
const TreeStyle& TreeStyleOf(int command);

}  // namespace ormolu
