#pragma once

#include <wx/bitmap.h>
#include <wx/docview.h>
#include <wx/scrolwin.h>

namespace ormolu {

// Shows the picture of a view, as wide as the window and up to five times as high. The picture is
// kept, so that scrolling and uncovering the window don't draw the tree again.
class MyCanvas : public wxScrolledWindow {
 public:
  MyCanvas(wxView* owner, wxWindow* parent);

  void OnDraw(wxDC& dc) override;
  void SetView(wxView* owner) { view = owner; }  // null: shows nothing
  void SetMagnification(int m) { magnification = m; }
  void Resize();         // to the window and the magnification, scrolled to the top
  void ForgetPicture();  // it has changed

 private:
  wxView* view;
  int magnification = 1;
  wxBitmap picture_;
};

}  // namespace ormolu
