/*
 * Shows a view through a kept bitmap: the view draws into it when it is missing or has the wrong
 * size, and painting the window just copies it.
 */
#include "ormolu/application/canvas.hpp"

#include <wx/dcmemory.h>

namespace ormolu {

MyCanvas::MyCanvas(wxView* owner, wxWindow* parent)
    : wxScrolledWindow(parent, wxID_ANY, wxPoint(0, 0), parent->GetClientSize(), wxVSCROLL),
      view(owner) {
  SetBackgroundColour("WHITE");
  Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
    Resize();
    event.Skip();
  });
  // Not skipped, so the wheel doesn't scroll.
  Bind(wxEVT_MOUSEWHEEL, [](wxMouseEvent&) {});
}

void MyCanvas::Resize() {
  constexpr int kSteps = 50;
  const int height = GetClientSize().y * magnification;
  // The step is a whole number of pixels: a height of 430 gives 50 steps of 8.
  SetScrollbars(0, height / kSteps, 0, kSteps, 0, 0);
}

void MyCanvas::ForgetPicture() {
  picture_ = wxNullBitmap;
  Refresh();
}

void MyCanvas::OnDraw(wxDC& dc) {
  if (view == nullptr) return;
  const wxSize size = GetVirtualSize();
  // A new window size or magnification shows up here as another size. ForgetPicture is for changes
  // that leave the size alone.
  if (!picture_.IsOk() || picture_.GetLogicalSize() != size) {
    picture_.CreateWithDIPSize(size, GetContentScaleFactor());
    wxMemoryDC memory(picture_);
    memory.SetBackground(*wxWHITE_BRUSH);
    memory.Clear();
    view->OnDraw(&memory);
  }
  dc.DrawBitmap(picture_, 0, 0);
}

}  // namespace ormolu
