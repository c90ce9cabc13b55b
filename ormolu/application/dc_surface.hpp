#pragma once

#include <wx/dc.h>

#include "ormolu/Burlwood/drawing/surface.hpp"

namespace ormolu {

// A window, a page, a bitmap or a picture file, in its present font and pen.
class DCSurface : public Surface {
 public:
  explicit DCSurface(wxDC& dc) : dc_(dc) {}

  void DrawLine(int x1, int y1, int x2, int y2) override;
  void DrawText(const std::string& text, int x, int y) override;
  Extent GetTextExtent(const std::string& text) override;
  int GetCharWidth() override { return dc_.GetCharWidth(); }
  int GetCharHeight() override { return dc_.GetCharHeight(); }
  void SetThinPen() override;

 private:
  wxDC& dc_;
};

}  // namespace ormolu
