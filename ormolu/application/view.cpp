/*
 * Keeps the trees of one document and lets commands choose, order and draw them. Commands that
 * alter the picture change the state and then call OnUpdate, which makes the canvas forget its
 * picture; the next OnDraw builds what is missing. The arranged tree and the label width are kept
 * between draws, so code that changes what they depend on must reset them. ShowTree and
 * TreeStyleMenu bring menu and tool bar in line with the current tree, which needs the frame that
 * OnCreate makes.
 */
#include "ormolu/application/view.hpp"

#include <fstream>
#include <sstream>

#include <wx/choicdlg.h>
#include <wx/fontdlg.h>
#include <wx/log.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/toolbar.h>

#include "common/format.hpp"
#include "common/save_file.hpp"
#include "ormolu/application/child_frame.hpp"
#include "ormolu/application/dc_surface.hpp"
#include "ormolu/application/order_dialog.hpp"
#include "ormolu/application/text.hpp"
#include "ormolu/application/tree_styles.hpp"

namespace ormolu {
namespace {

// Messages of the project go to the log. The "%s" keeps a percent sign in a message from being
// taken for a format.
TProject EmptyProject() {
  return TProject([](const std::string& message) { wxLogError("%s", ToText(message)); });
}

}  // namespace

wxIMPLEMENT_DYNAMIC_CLASS(TView, wxView);

TView::TView() : p(EmptyProject()), LeafFont(*wxSWISS_FONT) {
  BindCommands();
  BindUpdates();
}

void TView::BindCommands() {
  const auto bind = [this](int id, void (TView::*handler)()) {
    // The handler is captured by value, because the lambda is called long after bind has returned.
    Bind(
        wxEVT_MENU, [this, handler](wxCommandEvent&) { (this->*handler)(); }, id);
  };
  bind(ID_NEXT_TREE, &TView::NextTree);
  bind(ID_PREVIOUS_TREE, &TView::PreviousTree);
  for (const TreeStyle& style : TreeStyles()) bind(style.command, style.handler);
  bind(ID_INTERNAL_LABELS, &TView::OnInternalLabels);
  bind(ID_LEAF_FONT, &TView::OnLeafFont);
  bind(ID_CHOOSE_TREE, &TView::OnChooseTree);
  bind(ID_ORDER_TREE, &TView::OnOrderTree);
  bind(ID_SAVE_PICTURE, &TView::OnSavePicture);
  bind(wxID_COPY, &TView::OnCopy);
  bind(ID_COPY_AS_TEXT, &TView::OnCopyAsText);
  bind(wxID_PASTE, &TView::OnPaste);
  bind(ID_ZOOM_TO_FIT, &TView::ZoomToFit);
  bind(ID_ZOOM_IN, &TView::ZoomIn);
  bind(ID_ZOOM_OUT, &TView::ZoomOut);
}

bool TView::OnCreate(wxDocument* doc, long /*flags*/) {
  frame = CreateChildFrame(doc, this);
  canvas = new MyCanvas(this, frame);
  frame->Show();
  // Leads to OnActivateView, which touches the menu and the tool bar, so the frame must be there
  // by now.
  Activate(true);
  return true;
}

bool TView::OnClose(bool deleteWindow) {
  // The document may refuse, for instance when the user cancels the question about unsaved
  // changes; nothing has been taken apart by then.
  if (!GetDocument()->Close()) return false;
  canvas->ClearBackground();
  canvas->SetView(nullptr);
  // With a null canvas, later calls of OnUpdate do nothing.
  canvas = nullptr;
  Activate(false);
  if (deleteWindow) {
    frame->Destroy();
    SetFrame(nullptr);
  }
  return true;
}

bool TView::Read(std::istream& stream) {
  // Reads into a second project, so that a failed read leaves p and the kept tree untouched.
  TProject read = EmptyProject();
  if (!read.ReadTrees(stream)) return false;
  p = std::move(read);
  ForgetTree();
  return true;
}

bool TView::ReadTrees(const wxString& filename) {
  std::ifstream file(ToPath(filename), std::ios::binary);
  if (Read(file)) return true;
  wxLog::FlushActive();  // first what is wrong in the file
  wxMessageBox("Failed to read trees", "ReadTrees", wxOK | wxICON_EXCLAMATION, frame);
  return false;
}

bool TView::WriteTrees(const wxString& filename) {
  std::ostringstream text;
  // The whole text is made in memory first; if that fails, SaveFile isn't called at all.
  if (p.WriteTrees(text, 0, "\n") && text && common::SaveFile(ToPath(filename), text.str())) {
    return true;
  }
  wxMessageBox("Failed to write trees", "Ormolu", wxOK | wxICON_EXCLAMATION, frame);
  return false;
}

void TView::Enable(int id, bool isEnabled) {
  if (wxMenuItem* const item = frame->GetMenuBar()->FindItem(id)) item->Enable(isEnabled);
  frame->GetToolBar()->EnableTool(id, isEnabled);
}

void TView::Check(int id, bool isChecked) {
  if (wxMenuItem* const item = frame->GetMenuBar()->FindItem(id)) item->Check(isChecked);
  frame->GetToolBar()->ToggleTool(id, isChecked);
}

void TView::OnActivateView(bool activate, wxView* /*activeView*/, wxView* /*deactiveView*/) {
  if (!activate) return;
  const int count = p.GetNumTrees();
  for (const int id :
       {ID_PREVIOUS_TREE, ID_NEXT_TREE, ID_COPY_AS_TEXT, ID_INTERNAL_LABELS, ID_CHOOSE_TREE}) {
    Enable(id, count > 0);
  }
  for (const TreeStyle& style : TreeStyles()) {
    // The count is tested first, so the current tree is asked only when there is one.
    Enable(style.command, count > 0 && (!style.needsEdgeLengths || p.CurrentTreeHasEdgeLengths()));
  }
  if (count == 0) return;
  // Narrows the loop above, for which one tree was enough. ShowTree does the same for the previous
  // and next commands.
  Enable(ID_CHOOSE_TREE, count > 1);
  ShowTree(p.GetCurrentTreeNumber());
}

void TView::ShowTree(int number) {
  // Has to compare before the new number is set. OnActivateView passes the current number, and
  // then the kept tree stays.
  if (number != p.GetCurrentTreeNumber()) ForgetTree();
  p.SetCurrentTreeNumber(number);
  Enable(ID_PREVIOUS_TREE, number > 0);
  // With 3 trees the numbers run from 0 to 2, and a next tree is offered at 0 and 1.
  Enable(ID_NEXT_TREE, number < p.GetNumTrees() - 1);
  TreeStyleMenu(TreeStyleCmd);
  ShowTreeName();
}

void TView::ShowTreeName() {
  const int number = p.GetCurrentTreeNumber();
  const std::string name = p.GetIthTreeName(number);
  // The first of 12 trees gives "abc (1/12)" if its name is abc, and "(1/12)" if it has none.
  frame->SetStatusText(ToText(common::Format("%s%s(%d/%d)", name.c_str(), name.empty() ? "" : " ",
                                             number + 1, p.GetNumTrees())));
}

// Without edge lengths, asking for a style that needs them gives rectangles.
void TView::TreeStyleMenu(int cmd) {
  const bool hasLengths = p.CurrentTreeHasEdgeLengths();
  for (const TreeStyle& style : TreeStyles()) {
    if (style.needsEdgeLengths && (hasLengths || style.command == cmd)) {
      Enable(style.command, hasLengths);
    }
  }
  // The fallback is stored: once a phylogram has met a tree without lengths, the view stays with
  // rectangles until another style is chosen.
  TreeStyleCmd = TreeStyleOf(cmd).needsEdgeLengths && !hasLengths ? ID_RECTANGLE : cmd;
  for (const TreeStyle& style : TreeStyles()) Check(style.command, style.command == TreeStyleCmd);
  Enable(ID_INTERNAL_LABELS, p.CurrentTreeHasInternallabels());
  Check(ID_INTERNAL_LABELS, mShowInternalLabels);
}

void TView::OnUpdate(wxView* /*sender*/, wxObject* /*hint*/) {
  if (canvas != nullptr) canvas->ForgetPicture();
}

Tree& TView::ArrangedCurrentTree() {
  // Built at the first use after ForgetTree, which also ends the life of the tree behind an
  // earlier reference.
  if (!arrangedTree_) {
    arrangedTree_ = ArrangedTree(p.GetCurrentTree(), static_cast<SubtreeOrder>(Order));
  }
  return *arrangedTree_;
}

void TView::ForgetTree() {
  arrangedTree_.reset();
  labelWidth_.reset();
}

void TView::OnDraw(wxDC* dc) { Draw(*dc, canvas->GetVirtualSize(), labelWidth_); }

void TView::DrawPicture(wxDC& dc, const wxSize& size) {
  std::optional<int> labelWidth;  // another one than on the screen
  Draw(dc, size, labelWidth);
}

void TView::Draw(wxDC& dc, const wxSize& size, std::optional<int>& labelWidth) {
  if (p.GetNumTrees() == 0) return;
  // Has to come before LabelWidth, since the width depends on the font.
  dc.SetFont(LeafFont);
  wxPen pen(*wxBLACK_PEN);
  pen.SetCap(wxCAP_PROJECTING);  // closes the corners
  dc.SetPen(pen);
  DCSurface surface(dc);
  Tree& tree = ArrangedCurrentTree();
  if (!labelWidth) labelWidth = LabelWidth(surface, tree);
  DrawTree(surface, tree,
           {.width = size.x,
            .height = size.y,
            .makeDrawer = TreeStyleOf(TreeStyleCmd).makeDrawer,
            .internalLabels = mShowInternalLabels,
            .labelWidth = *labelWidth});
}

void TView::PreviousTree() {
  const int number = p.GetCurrentTreeNumber();
  if (number == 0) return;
  ShowTree(number - 1);
  OnUpdate(this, nullptr);
}

void TView::NextTree() {
  const int number = p.GetCurrentTreeNumber();
  if (number >= p.GetNumTrees() - 1) return;
  ShowTree(number + 1);
  OnUpdate(this, nullptr);
}

void TView::SetStyle(int cmd) {
  TreeStyleMenu(cmd);
  OnUpdate(this, nullptr);
}

void TView::OnInternalLabels() {
  mShowInternalLabels = !mShowInternalLabels;
  Check(ID_INTERNAL_LABELS, mShowInternalLabels);
  OnUpdate(this, nullptr);
}

void TView::OnLeafFont() {
  const wxFont font = wxGetFontFromUser(frame, LeafFont);
  // Cancelling the dialog gives an invalid font.
  if (!font.IsOk()) return;
  LeafFont = font;
  // The arranged tree doesn't depend on the font and is kept.
  labelWidth_.reset();
  OnUpdate(this, nullptr);
}

void TView::OnChooseTree() {
  wxArrayString names;
  for (int i = 0; i < p.GetNumTrees(); ++i) {
    const std::string name = p.GetIthTreeName(i);
    // There is one entry for each tree, in order, so the selection is the tree number. The third
    // tree appears as 3 if it has no name.
    names.Add(name.empty() ? wxString::Format("%d", i + 1) : ToText(name));
  }
  wxSingleChoiceDialog dialog(frame, "Tree names", "Choose a tree", names);
  dialog.SetSelection(p.GetCurrentTreeNumber());
  dialog.SetSize(wxSize(300, 400));
  dialog.Centre();
  if (dialog.ShowModal() != wxID_OK || dialog.GetSelection() < 0) return;
  ShowTree(dialog.GetSelection());
  OnUpdate(this, nullptr);
}

void TView::OnOrderTree() {
  TreeOrderDlg dialog(frame);
  dialog.SetTreeOrder(Order);
  dialog.Centre();
  if (dialog.ShowModal() != wxID_OK) return;
  Order = dialog.GetTreeOrder();
  // The order belongs to the view, so trees shown later are arranged by it too.
  ForgetTree();
  OnUpdate(this, nullptr);
}

}  // namespace ormolu
