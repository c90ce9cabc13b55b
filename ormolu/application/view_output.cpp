/*
 * Turns the picture into a bitmap or SVG text and the current tree into Newick text, and takes in
 * trees from the clipboard. Copying and saving a picture draw through OnDraw, so they show the
 * tree, style and labels of the window. BindUpdates ties the copy, paste and zoom commands to
 * update events, whose handlers call Enable. AskClipboard only puts a question; the answer arrives
 * later as an event that sets clipboardHasText_.
 */
#include <fstream>
#include <sstream>

#include <wx/dcmemory.h>
#include <wx/dcsvg.h>
#include <wx/filedlg.h>
#include <wx/filename.h>
#include <wx/msgdlg.h>

#include "common/save_file.hpp"
#include "ormolu/Burlwood/trees/tree_writer.hpp"
#include "ormolu/application/printout.hpp"
#include "ormolu/application/text.hpp"
#include "ormolu/application/tree_styles.hpp"
#include "ormolu/application/view.hpp"

// What the view sends elsewhere: to the printer, the clipboard, a picture file.

namespace ormolu {
namespace {

wxBitmap WhiteBitmap(const wxSize& size) {
  wxBitmap bitmap(size);
  wxMemoryDC dc(bitmap);
  // A new bitmap has undefined pixels until it is cleared.
  dc.SetBackground(*wxWHITE_BRUSH);
  dc.Clear();
  return bitmap;
}

// Takes over data in either case, so callers pass a new object and must not use it afterwards.
void PutOnClipboard(wxDataObject* data) {
  const wxClipboardLocker clipboard;
  if (!clipboard) {
    delete data;
  } else {
    wxTheClipboard->SetData(data);  // which owns it from now on
  }
}

// The text of a picture file, or "" when there was no room for it.
std::string SvgText(TView& view, const wxSize& size, wxSVGShapeRenderingMode rendering) {
  constexpr double kUnitsPerInch = 96;  // as on the screen
  const wxString name = wxFileName::CreateTempFileName("ormolu");
  if (name.empty()) return "";
  {
    wxSVGFileDC dc(name, size.x, size.y, kUnitsPerInch);
    dc.SetShapeRenderingMode(rendering);
    view.OnDraw(&dc);
  }  // writes the end
  std::ifstream file(ToPath(name), std::ios::binary);
  std::ostringstream text;
  text << file.rdbuf();
  wxRemoveFile(name);
  // The closing tag comes last, so a text that has it was written to the end.
  return text.str().find("</svg>") != std::string::npos ? text.str() : "";
}

}  // namespace

void TView::BindUpdates() {
  const auto bind = [this](int id, void (TView::*handler)()) {
    Bind(
        wxEVT_UPDATE_UI, [this, handler](wxUpdateUIEvent&) { (this->*handler)(); }, id);
  };
  bind(wxID_COPY, &TView::OnUpdateCopyCommand);
  bind(ID_COPY_AS_TEXT, &TView::OnUpdateCopyCommand);
  bind(wxID_PASTE, &TView::OnUpdatePasteCommand);
  bind(ID_ZOOM_TO_FIT, &TView::OnUpdateZoomCommands);
  bind(ID_ZOOM_IN, &TView::OnUpdateZoomCommands);
  bind(ID_ZOOM_OUT, &TView::OnUpdateZoomCommands);
  Bind(wxEVT_CLIPBOARD_CHANGED, [this](wxClipboardEvent& event) {
    clipboardHasText_ = event.SupportsFormat(wxDF_UNICODETEXT);
  });
}

// Takes the factor as it comes. The range of 1 to 5 rests on OnUpdateZoomCommands, which turns the
// commands off at its ends.
void TView::Zoom(int factor) {
  magnification = factor;
  canvas->SetMagnification(factor);
  canvas->Resize();
  OnUpdate(this, nullptr);
}

void TView::OnUpdateZoomCommands() {
  Enable(ID_ZOOM_IN, magnification < 5);
  Enable(ID_ZOOM_OUT, magnification > 1);
  Enable(ID_ZOOM_TO_FIT, magnification != 1);
}

wxPrintout* TView::OnCreatePrintout() { return new wxOrmPrintout(this, "Printout"); }

void TView::OnCopy() {
  // A single pixel is enough to measure, since a dc keeps the extent of what is drawn even outside
  // its bitmap. An extent of 390 by 290 then gives a picture of 400 by 300.
  wxBitmap dot(1, 1);
  wxMemoryDC measure(dot);
  OnDraw(&measure);
  constexpr int kMargin = 10;
  wxBitmap picture = WhiteBitmap({measure.MaxX() + kMargin, measure.MaxY() + kMargin});
  {
    // The dc has to let go of the bitmap before the clipboard gets it, hence the block.
    wxMemoryDC dc(picture);
    OnDraw(&dc);
  }
  PutOnClipboard(new wxBitmapDataObject(picture));
}

void TView::OnCopyAsText() {
  // Starts from the project's tree, not from the arranged one that the window draws.
  Tree tree = p.GetCurrentTree();
  tree.Update();
  std::ostringstream text;
  NewickTreeWriter writer(&tree);
  writer.SetStream(&text);
  writer.Write();
  PutOnClipboard(new wxTextDataObject(ToText(text.str())));
}

void TView::OnUpdateCopyCommand() {
  Enable(wxID_COPY, p.GetNumTrees() > 0);
  Enable(ID_COPY_AS_TEXT, p.GetNumTrees() > 0);
}

void TView::OnPaste() {
  wxTextDataObject text;
  {
    const wxClipboardLocker clipboard;
    if (!clipboard || !wxTheClipboard->GetData(text)) return;
  }
  std::istringstream stream(text.GetText().utf8_string());
  if (!Read(stream)) return;
  // Brings the commands in line with the new trees through OnActivateView.
  Activate(true);
  OnUpdate(this, nullptr);
  GetDocument()->Modify(true);
}

// Waits for no answer: the program that holds the clipboard may hang. Every answer makes the
// toolkit look at its menus again, so it isn't asked at each look.
void TView::AskClipboard() {
  const auto now = std::chrono::steady_clock::now();
  // After a question at 1000 ms, one at 1200 is dropped and one at 1300 goes out.
  if (now - clipboardAsked_ < std::chrono::milliseconds(300)) return;
  clipboardAsked_ = now;
  wxTheClipboard->IsSupportedAsync(this);
}

void TView::OnUpdatePasteCommand() {
  const bool isEmpty = p.GetNumTrees() == 0;
  if (isEmpty) AskClipboard();
  Enable(wxID_PASTE, isEmpty && clipboardHasText_);
}

void TView::OnSavePicture() {
  const wxString name = GetDocument()->GetUserReadableName() + ".svg";
  wxFileDialog dialog(frame, "Save Picture as", "", name, "SVG vector picture files (*.svg)|*.svg",
                      wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
  if (dialog.ShowModal() != wxID_OK) return;
  wxSize size(600, 650);
  // Takes the larger of each side: a canvas of 800 by 500 gives 800 by 650.
  size.IncTo(canvas->GetVirtualSize());
  // Upright lines are sharp when they keep to whole pixels, slanted ones get steps.
  const std::string text =
      SvgText(*this, size,
              TreeStyleOf(TreeStyleCmd).hasSlantedLines ? wxSVG_SHAPE_RENDERING_AUTO
                                                        : wxSVG_SHAPE_RENDERING_CRISP_EDGES);
  if (text.empty() || !common::SaveFile(ToPath(dialog.GetPath()), text)) {
    wxMessageBox("Failed to write the picture", "Ormolu", wxOK | wxICON_EXCLAMATION, frame);
  }
}

}  // namespace ormolu
