#pragma once

#include <chrono>
#include <optional>

#include <wx/clipbrd.h>
#include <wx/docview.h>
#include <wx/font.h>

#include "ormolu/Burlwood/drawing/tree_picture.hpp"
#include "ormolu/application/canvas.hpp"
#include "ormolu/application/command_ids.hpp"
#include "ormolu/application/project.hpp"

namespace ormolu {

// The trees of a document in a window of their own, with all commands that the window offers.
class TView : public wxView {
 public:
  TView();

  bool OnCreate(wxDocument* doc, long flags) override;
  bool OnClose(bool deleteWindow) override;
  void OnActivateView(bool activate, wxView* activeView, wxView* deactiveView) override;
  void OnUpdate(wxView* sender, wxObject* hint) override;
  void OnDraw(wxDC* dc) override;  // the picture as the window has it
  wxPrintout* OnCreatePrintout() override;

  // Both tell the user what fails, and leave everything as it was.
  bool ReadTrees(const wxString& filename);
  bool WriteTrees(const wxString& filename);

  // The same picture in another size.
  void DrawPicture(wxDC& dc, const wxSize& size);

  void OnSlant() { SetStyle(ID_SLANT); }
  void OnRectangle() { SetStyle(ID_RECTANGLE); }
  void OnPhylogram() { SetStyle(ID_PHYLOGRAM); }

 private:
  void BindCommands();
  void BindUpdates();

  void PreviousTree();
  void NextTree();
  void OnInternalLabels();
  void OnLeafFont();
  void OnChooseTree();
  void OnOrderTree();
  void OnSavePicture();
  void OnCopy();
  void OnCopyAsText();
  void OnPaste();
  void ZoomToFit() { Zoom(1); }
  void ZoomIn() { Zoom(magnification + 1); }
  void ZoomOut() { Zoom(magnification - 1); }
  void OnUpdateCopyCommand();
  void OnUpdatePasteCommand();
  void OnUpdateZoomCommands();

  bool Read(std::istream& stream);
  void ShowTree(int number);
  void ShowTreeName();
  void TreeStyleMenu(int cmd);
  void SetStyle(int cmd);
  void Zoom(int factor);
  void AskClipboard();
  // The menu item and the tool of this command, as far as they exist.
  void Enable(int id, bool isEnabled);
  void Check(int id, bool isChecked);

  Tree& ArrangedCurrentTree();
  void ForgetTree();
  // Finds the width of the labels where it is missing.
  void Draw(wxDC& dc, const wxSize& size, std::optional<int>& labelWidth);

  wxFrame* frame = nullptr;
  MyCanvas* canvas = nullptr;
  TProject p;
  int TreeStyleCmd = ID_SLANT;
  wxFont LeafFont;
  bool mShowInternalLabels = false;
  int magnification = 1;  // 1 to 5
  int Order = DEFAULT_ORDER;

  // Both are found anew only when the tree, its order or the font changes.
  std::optional<Tree> arrangedTree_;
  std::optional<int> labelWidth_;  // on the screen

  bool clipboardHasText_ = false;  // when last asked
  std::chrono::steady_clock::time_point clipboardAsked_;

  wxDECLARE_DYNAMIC_CLASS(TView);
};

}  // namespace ormolu
