#pragma once

#include <wx/frame.h>

namespace ormolu {

// Gives the window a tool bar in which only printing is enabled.
void AddToolBar(wxFrame* frame);

}  // namespace ormolu
