/*
 * Gives a frame its tool bar, the same for the main window and the documents' windows. Fixed tools
 * stand on both sides of one check tool for each entry of TreeStyles, so a style added there
 * appears here and in the Trees menu. A tool and a menu entry for the same action share a command
 * id.
 */
#include "ormolu/application/tool_bar.hpp"

#include <array>
#include <vector>

#include <wx/toolbar.h>

#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/tool_icons.hpp"
#include "ormolu/application/tree_styles.hpp"

namespace ormolu {
namespace {

// One tool. The defaults describe a separator, which needs no picture; any other id must come with
// one.
struct Tool {
  int id = wxID_SEPARATOR;
  const char* const* picture = nullptr;
  const char* help = "";
  wxItemKind kind = wxITEM_NORMAL;
};

constexpr Tool kSeparator;
constexpr auto kToolsBeforeStyles = std::to_array<Tool>({
    {wxID_COPY, copy_xpm.data(), "Copy tree to clipboard"},
    {wxID_PASTE, paste_xpm.data(), "Paste tree descriiption from clipboard"},
    kSeparator,
    {wxID_PREVIEW, print_preview_xpm.data(), "Print preview"},
    {wxID_PRINT, print_xpm.data(), "Print"},
    kSeparator,
    {ID_PREVIOUS_TREE, previous_xpm.data(), "Previous tree"},
    {ID_NEXT_TREE, next_xpm.data(), "Next tree"},
    kSeparator,
});
constexpr auto kToolsBehindStyles = std::to_array<Tool>({
    kSeparator,
    {ID_INTERNAL_LABELS, internal_xpm.data(), "Show internal node labels", wxITEM_CHECK},
    kSeparator,
    {ID_ZOOM_IN, zoomin_xpm.data(), "Zoom in"},
    {ID_ZOOM_OUT, zoomout_xpm.data(), "Zoom out"},
});

// The separators around the styles belong to the fixed lists, at the end of the first and the
// start of the second.
std::vector<Tool> AllTools() {
  std::vector<Tool> tools(kToolsBeforeStyles.begin(), kToolsBeforeStyles.end());
  for (const TreeStyle& style : TreeStyles()) {
    tools.push_back({style.command, style.icon, style.toolHelp, wxITEM_CHECK});
  }
  tools.insert(tools.end(), kToolsBehindStyles.begin(), kToolsBehindStyles.end());
  return tools;
}

}  // namespace

void AddToolBar(wxFrame* frame) {
  const std::vector<Tool> tools = AllTools();
  wxToolBar* const bar = frame->CreateToolBar(wxNO_BORDER | wxTB_HORIZONTAL | wxTB_FLAT);
  for (const Tool& tool : tools) {
    if (tool.id == wxID_SEPARATOR) {
      bar->AddSeparator();
    } else {
      // The label is what a narrow window lists for the tools that it can't show.
      bar->AddTool(tool.id, tool.help, wxBitmap(tool.picture), wxNullBitmap, tool.kind, tool.help);
    }
  }
  // The toolkit wants this call after the last tool is added, or the new tools may not show.
  bar->Realize();
  for (const Tool& tool : tools) {
    // Everything but printing and its preview starts grey, so each window has to enable what it
    // can do after AddToolBar returns.
    if (tool.id != wxID_PREVIEW && tool.id != wxID_PRINT) bar->EnableTool(tool.id, false);
  }
}

}  // namespace ormolu
