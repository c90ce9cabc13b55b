/*
 * Sets up the main window: tool bar, keys, menus and status bar, plus a drop target that opens
 * files. Opening goes through the document manager, which is borrowed and must outlive the window.
 * An empty child window holds the focus, so that the keys work without any document.
 */
#include "ormolu/application/main_frame.hpp"

#include <array>

#include <wx/accel.h>
#include <wx/dnd.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/platinfo.h>

#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/tool_bar.hpp"

namespace ormolu {
namespace {

class DnDFile : public wxFileDropTarget {
 public:
  explicit DnDFile(wxDocManager* manager) : m_pOwner(manager) {}
  // With wxDOC_SILENT and a path the manager asks for no file name. One file that can't be opened
  // doesn't keep the next from being tried.
  bool OnDropFiles(wxCoord /*x*/, wxCoord /*y*/, const wxArrayString& filenames) override {
    for (const wxString& name : filenames) m_pOwner->CreateDocument(name, wxDOC_SILENT);
    return true;
  }

 private:
  wxDocManager* m_pOwner;
};

}  // namespace

MyFrame::MyFrame(wxDocManager* manager)
    : wxDocParentFrame(manager, nullptr, wxID_ANY, "Toolbar", wxDefaultPosition, wxSize(400, 400),
                       wxDEFAULT_FRAME_STYLE, "myFrame") {
  AddToolBar(this);
  // The menu has no entry for wxID_EXIT, so this table is what makes Ctrl+X close the window. In a
  // document's window the same keys mean Cut.
  std::array<wxAcceleratorEntry, 3> keys = {wxAcceleratorEntry(wxACCEL_CTRL, 'N', wxID_NEW),
                                            wxAcceleratorEntry(wxACCEL_CTRL, 'O', wxID_OPEN),
                                            wxAcceleratorEntry(wxACCEL_CTRL, 'X', wxID_EXIT)};
  SetAcceleratorTable(wxAcceleratorTable(static_cast<int>(keys.size()), keys.data()));

  auto* const fileMenu = new wxMenu;
  fileMenu->Append(wxID_NEW, "&New...\tCtrl-N");
  fileMenu->Append(wxID_OPEN, "&Open...\tCtrl-O");
  // From here on the manager lists recently opened files in this menu.
  manager->FileHistoryUseMenu(fileMenu);
  auto* const helpMenu = new wxMenu;
  helpMenu->Append(ID_ABOUT, "&About\tF1");
  auto* const bar = new wxMenuBar;
  bar->Append(fileMenu, "&File");
  bar->Append(helpMenu, "&Help");
  SetMenuBar(bar);
  CreateStatusBar();
  // The window takes over the drop target and deletes it.
  SetDropTarget(new DnDFile(manager));
  Bind(wxEVT_MENU, &MyFrame::OnAbout, this, ID_ABOUT);

  // The keys reach the window only while something in it has the focus.
  auto* const content =
      new wxWindow(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxWANTS_CHARS);
  content->SetFocus();
  Bind(wxEVT_ACTIVATE, [content](wxActivateEvent& event) {
    if (event.GetActive()) content->SetFocus();  // a print preview takes it for good
    event.Skip();
  });
}

void MyFrame::OnAbout(wxCommandEvent& /*event*/) {
  const wxString system = wxPlatformInfo::Get().GetOperatingSystemIdName();
  // The active window is the parent, so the box lies over the window in use.
  wxMessageBox("Ormolu Version 0.5.0\n\nBuilt using " wxVERSION_STRING " for " + system,
               "About Ormolu", wxOK | wxCENTRE, wxGetActiveWindow());
}

}  // namespace ormolu
