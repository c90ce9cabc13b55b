/*
 * Keeps what sets one tree style apart in one row of a table: its command, texts, picture and
 * drawer. The view goes through TreeStyles to bind, enable and check the commands, and finds the
 * drawer with TreeStyleOf. The row of ID_RECTANGLE must stay, since the view falls back on it.
 */
#include "ormolu/application/tree_styles.hpp"

#include <algorithm>
#include <array>
#include <cassert>

#include "ormolu/Burlwood/drawing/phylogram_drawer.hpp"
#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/tool_icons.hpp"
#include "ormolu/application/view.hpp"

namespace ormolu {
namespace {

constexpr auto kTreeStyles = std::to_array<TreeStyle>({
    {.command = ID_SLANT,
     .handler = &TView::OnSlant,
     .menuText = "&Slanted Cladogram",
     .menuHelp = "Draw tree as a slanted cladogram",
     .icon = slanttree_xpm.data(),
     .toolHelp = "Slanted cladogram",
     .makeDrawer = MakeDrawer<TreeDrawer>,
     .hasSlantedLines = true},
    {.command = ID_RECTANGLE,
     .handler = &TView::OnRectangle,
     .menuText = "&Rectangular Cladogram",
     .menuHelp = "Draw tree as a rectangular cladogram",
     .icon = rectangletree_xpm.data(),
     .toolHelp = "Rectangular cladogram",
     .makeDrawer = MakeDrawer<RectangleTreeDrawer>},
    {.command = ID_PHYLOGRAM,
     .handler = &TView::OnPhylogram,
     .menuText = "&Phylogram",
     .menuHelp = "Draw tree as a phylogram",
     .icon = phylogram_xpm.data(),
     .toolHelp = "Phylogram",
     .makeDrawer = MakeDrawer<PhylogramDrawer>,
     .needsEdgeLengths = true},
});

}  // namespace

std::span<const TreeStyle> TreeStyles() { return kTreeStyles; }

// The command must be in the table, because the result of the search is dereferenced. The
// reference stays valid for the whole run, as the table is static.
const TreeStyle& TreeStyleOf(int command) {
  const auto* const style = std::ranges::find(kTreeStyles, command, &TreeStyle::command);
  assert(style != kTreeStyles.end());
  return *style;
}

}  // namespace ormolu
