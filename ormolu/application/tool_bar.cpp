#include "ormolu/application/tool_bar.hpp"

#include <wx/toolbar.h>

#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/tool_icons.hpp"

namespace ormolu {
namespace {

struct Tool {
  int id = wxID_SEPARATOR;
  const char* const* picture = nullptr;
  const char* help = "";
  wxItemKind kind = wxITEM_NORMAL;
};

constexpr Tool kSeparator;
constexpr Tool kTools[] = {
    {wxID_COPY, copy_xpm, "Copy tree to clipboard"},
    {wxID_PASTE, paste_xpm, "Paste tree descriiption from clipboard"},
    kSeparator,
    {wxID_PREVIEW, print_preview_xpm, "Print preview"},
    {wxID_PRINT, print_xpm, "Print"},
    kSeparator,
    {ID_PREVIOUS_TREE, previous_xpm, "Previous tree"},
    {ID_NEXT_TREE, next_xpm, "Next tree"},
    kSeparator,
    {ID_SLANT, slanttree_xpm, "Slanted cladogram", wxITEM_CHECK},
    {ID_RECTANGLE, rectangletree_xpm, "Rectangular cladogram", wxITEM_CHECK},
    {ID_PHYLOGRAM, phylogram_xpm, "Phylogram", wxITEM_CHECK},
    kSeparator,
    {ID_INTERNAL_LABELS, internal_xpm, "Show internal node labels", wxITEM_CHECK},
    kSeparator,
    {ID_ZOOM_IN, zoomin_xpm, "Zoom in"},
    {ID_ZOOM_OUT, zoomout_xpm, "Zoom out"},
};

}  // namespace

void AddToolBar(wxFrame* frame) {
  wxToolBar* const bar = frame->CreateToolBar(wxNO_BORDER | wxTB_HORIZONTAL | wxTB_FLAT);
  for (const Tool& tool : kTools) {
    if (tool.id == wxID_SEPARATOR) {
      bar->AddSeparator();
    } else {
      // The label is what a narrow window lists for the tools that it can't show.
      bar->AddTool(tool.id, tool.help, wxBitmap(tool.picture), wxNullBitmap, tool.kind, tool.help);
    }
  }
  bar->Realize();
  for (const Tool& tool : kTools) {
    if (tool.id != wxID_PREVIEW && tool.id != wxID_PRINT) bar->EnableTool(tool.id, false);
  }
}

}  // namespace ormolu
