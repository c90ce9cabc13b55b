#pragma once

#include <array>
#include <set>
#include <unordered_map>
#include <vector>

#include "ormolu/Burlwood/drawing/surface.hpp"

namespace ormolu {

// Passes on what changes a picture that has only one colour. In a tree with far more leaves than
// the picture has lines of pixels, nearly everything lies on top of something else. A label that
// begins on another one of the same height couldn't be read, and is left out too.
class SparingSurface : public Surface {
 public:
  explicit SparingSurface(Surface& surface)
      : surface_(surface),
        charWidth_(surface.GetCharWidth()),
        charHeight_(surface.GetCharHeight()) {}

  void DrawLine(int x1, int y1, int x2, int y2) override;
  void DrawText(const std::string& text, int x, int y) override;
  Extent GetTextExtent(const std::string& text) override { return surface_.GetTextExtent(text); }
  int GetCharWidth() override { return charWidth_; }
  int GetCharHeight() override { return charHeight_; }
  void SetThinPen() override { surface_.SetThinPen(); }

 private:
  // The pixels that have been drawn in each of many parallel lines.
  class Stretches {
   public:
    bool Add(int line, int from, int to);  // false when nothing of it is new

   private:
    std::unordered_map<int, std::vector<char>> lines_;
  };

  Surface& surface_;
  int charWidth_, charHeight_;  // asked for at every label
  Stretches horizontal_, vertical_, texts_;
  std::set<std::array<int, 4>> slanted_;
};

}  // namespace ormolu
