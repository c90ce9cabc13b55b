#pragma once

#include <string>

namespace ormolu {

// What trees are drawn on: a window, a page, a picture file. Text is UTF-8; its place is that of
// its upper left corner.
class Surface {
 public:
  struct Extent {
    int width = 0, height = 0;
  };

  Surface() = default;
  Surface(const Surface&) = delete;
  Surface& operator=(const Surface&) = delete;
  virtual ~Surface() = default;

  virtual void DrawLine(int x1, int y1, int x2, int y2) = 0;
  virtual void DrawText(const std::string& text, int x, int y) = 0;
  virtual Extent GetTextExtent(const std::string& text) = 0;
  virtual int GetCharWidth() = 0;
  virtual int GetCharHeight() = 0;
  virtual void SetThinPen() = 0;  // black, one pixel wide, for what explains the tree
};

}  // namespace ormolu
