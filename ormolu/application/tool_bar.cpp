#include "ormolu/application/tool_bar.hpp"

#include <array>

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
constexpr auto kTools = std::to_array<Tool>({
    {wxID_COPY, copy_xpm.data(), "Copy tree to clipboard"},
    {wxID_PASTE, paste_xpm.data(), "Paste tree descriiption from clipboard"},
    kSeparator,
    {wxID_PREVIEW, print_preview_xpm.data(), "Print preview"},
    {wxID_PRINT, print_xpm.data(), "Print"},
    kSeparator,
    {ID_PREVIOUS_TREE, previous_xpm.data(), "Previous tree"},
    {ID_NEXT_TREE, next_xpm.data(), "Next tree"},
    kSeparator,
    {ID_SLANT, slanttree_xpm.data(), "Slanted cladogram", wxITEM_CHECK},
    {ID_RECTANGLE, rectangletree_xpm.data(), "Rectangular cladogram", wxITEM_CHECK},
    {ID_PHYLOGRAM, phylogram_xpm.data(), "Phylogram", wxITEM_CHECK},
    kSeparator,
    {ID_INTERNAL_LABELS, internal_xpm.data(), "Show internal node labels", wxITEM_CHECK},
    kSeparator,
    {ID_ZOOM_IN, zoomin_xpm.data(), "Zoom in"},
    {ID_ZOOM_OUT, zoomout_xpm.data(), "Zoom out"},
});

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
