#pragma once

#include <wx/defs.h>

namespace ormolu {

// What the menus and tool bars send. The other commands have the toolkit's own numbers.
enum CommandId : int {
  ID_ABOUT = 2,
  ID_PREVIOUS_TREE = 100,
  ID_NEXT_TREE,
  ID_SLANT,
  ID_RECTANGLE,
  ID_PHYLOGRAM,
  ID_LEAF_FONT,
  ID_CHOOSE_TREE,
  ID_ORDER_TREE,
  ID_SAVE_PICTURE,
  ID_COPY_AS_TEXT,
  ID_ZOOM_IN,
  ID_ZOOM_OUT,
  ID_ZOOM_TO_FIT,
  ID_INTERNAL_LABELS,
};

}  // namespace ormolu
