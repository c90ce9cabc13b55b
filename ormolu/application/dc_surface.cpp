/*
 * Lets the tree drawing code work on any wxDC, turning its byte strings into text that can be
 * drawn.
 */
#include "ormolu/application/dc_surface.hpp"

#include "ormolu/application/text.hpp"

namespace ormolu {
namespace {

// A picture file with control characters can't be opened.
wxString Drawable(const std::string& text) {
  wxString drawable = ToText(text);
  // The reference stands for a place in the string, so the assignment changes drawable itself.
  for (wxUniCharRef c : drawable) {
    if (c < ' ') c = ' ';
  }
  return drawable;
}

}  // namespace

void DCSurface::DrawLine(int x1, int y1, int x2, int y2) { dc_.DrawLine(x1, y1, x2, y2); }

void DCSurface::DrawText(const std::string& text, int x, int y) {
  dc_.DrawText(Drawable(text), x, y);
}

Surface::Extent DCSurface::GetTextExtent(const std::string& text) {
  // Measures the same cleaned text that DrawText draws, so the widths agree.
  const wxSize size = dc_.GetTextExtent(Drawable(text));
  return {size.x, size.y};
}

void DCSurface::SetThinPen() { dc_.SetPen(wxPen(*wxBLACK, 1)); }

}  // namespace ormolu
