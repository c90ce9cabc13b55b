/*
 * Builds the window of a document: the frame first, then its menus, status bar and tool bar. The
 * menus are written as lists of Item, except for the tree styles, which come from TreeStyles as
 * they do for the tool bar. Commands are sent by id, and nothing here handles them.
 */
#include "ormolu/application/child_frame.hpp"

#include <initializer_list>

#include <wx/app.h>
#include <wx/menu.h>

#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/tool_bar.hpp"
#include "ormolu/application/tree_styles.hpp"

namespace ormolu {
namespace {

// One menu entry, with its fields in the order of wxMenu::Append's arguments. The defaults make
// {id, text} a plain command without help.
struct Item {
  int id = wxID_SEPARATOR;
  const char* text = "";
  const char* help = "";
  wxItemKind kind = wxITEM_NORMAL;
};

constexpr Item kSeparator{.kind = wxITEM_SEPARATOR};

// The tools have no help text: the tree's name stays while the mouse is over them.
class ChildFrame : public wxDocChildFrame {
 public:
  using wxDocChildFrame::wxDocChildFrame;
  // An empty text is passed on as the end of help, so the status bar goes back to what it said
  // before instead of turning blank.
  void DoGiveHelp(const wxString& text, bool show) override {
    wxDocChildFrame::DoGiveHelp(text, show && !text.empty());
  }
};

void Append(wxMenu* menu, std::initializer_list<Item> items) {
  for (const Item& item : items) menu->Append(item.id, item.text, item.help, item.kind);
}

// The caller has to hand the menu to a menu bar, which then owns it.
wxMenu* MakeMenu(std::initializer_list<Item> items) {
  auto* const menu = new wxMenu;
  Append(menu, items);
  return menu;
}

wxMenu* FileMenu() {
  // The part behind the tab is the shortcut, and the toolkit binds the key from it. The tests
  // reach Save As Picture and Print Preview by counting up from the end, so a new entry down there
  // shifts them.
  return MakeMenu({{wxID_NEW, "&New...\tCtrl-N"},
                   {wxID_OPEN, "&Open...\tCtrl-O"},
                   {wxID_CLOSE, "&Close\tCtrl-W"},
                   {wxID_SAVE, "&Save\tCtrl-S"},
                   {wxID_SAVEAS, "Save &As...\tShift-Ctrl-S"},
                   kSeparator,
                   {ID_SAVE_PICTURE, "Save As Picture..."},
                   kSeparator,
                   {wxID_PRINT, "&Print...\tCtrl-P"},
                   {wxID_PRINT_SETUP, "Page &Setup...\tShift-Ctrl-P"},
                   {wxID_PREVIEW, "Print Pre&view"}});
}

wxMenu* EditMenu() {
  wxMenu* const menu =
      MakeMenu({{wxID_UNDO, "&Undo\tCtrl-Z"},
                {wxID_REDO, "&Redo\tShift-Ctrl-Z"},
                kSeparator,
                {wxID_CUT, "Cu&t\tCtrl+X"},
                {wxID_COPY, "&Copy\tCtrl+C", "Copy tree picture to clipboard"},
                {ID_COPY_AS_TEXT, "&Copy As Text", "Copy tree description to clipboard"},
                {wxID_PASTE, "&Paste\tCtrl+V", "Paste tree from clipboard"},
                {wxID_CLEAR, "&Delete"}});
  // Runs over the finished menu, so an entry added to the list above starts grey too.
  for (wxMenuItem* const item : menu->GetMenuItems()) {
    if (!item->IsSeparator()) item->Enable(false);
  }
  return menu;
}

wxMenu* TreesMenu() {
  auto* const menu = new wxMenu;
  // Menu entry and tool share style.command, so both stand for the same style.
  for (const TreeStyle& style : TreeStyles()) {
    menu->AppendCheckItem(style.command, style.menuText, style.menuHelp);
  }
  Append(menu, {kSeparator,
                {ID_INTERNAL_LABELS, "&Show internal node labels", "Show internal node labels",
                 wxITEM_CHECK},
                {ID_LEAF_FONT, "&Leaf Font...", "Set font for displaying leaves"},
                kSeparator,
                {ID_CHOOSE_TREE, "&Choose tree...", "Choose a tree"},
                kSeparator,
                {ID_ORDER_TREE, "&Order tree...", "Order the tree"},
                kSeparator,
                {ID_ZOOM_IN, "Zoom in\tCtrl+[", "Zoom in"},
                {ID_ZOOM_OUT, "Zoom out\tCtrl+]", "Zoom out"},
                {ID_ZOOM_TO_FIT, "Zoom to fit", "View whole tree"}});
  return menu;
}

}  // namespace

wxFrame* CreateChildFrame(wxDocument* doc, wxView* view) {
  // The main window must already be the top window, and a wxFrame. MyApp::OnInit sets it before it
  // opens a file.
  auto* const parent = wxStaticCast(wxTheApp->GetTopWindow(), wxFrame);
  auto* const frame =
      new ChildFrame(doc, view, parent, wxID_ANY, "TView", wxDefaultPosition, wxSize(300, 300));
  auto* const bar = new wxMenuBar;
  bar->Append(FileMenu(), "&File");
  bar->Append(EditMenu(), "&Edit");
  bar->Append(TreesMenu(), "&Trees");
  bar->Append(MakeMenu({{ID_ABOUT, "&About"}}), "&Help");
  // The frame now owns the bar, and the bar its menus, so nothing here is deleted by hand.
  frame->SetMenuBar(bar);
  frame->CreateStatusBar();
  AddToolBar(frame);
  return frame;
}

}  // namespace ormolu
