#pragma once

#include <wx/docview.h>

namespace ormolu {

// The window of one document, with its menus, tool bar and status bar. Not shown yet.
wxFrame* CreateChildFrame(wxDocument* doc, wxView* view);

}  // namespace ormolu
