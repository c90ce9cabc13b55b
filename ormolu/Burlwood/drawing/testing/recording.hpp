/*
 * Turns drawing calls into strings, kept in the order of the calls, so that a test can compare a
 * picture as text: a line reads 300,0-200,50 and a label a@308,-8.
 */
#pragma once

#include <string>
#include <vector>

#include "common/format.hpp"
#include "ormolu/Burlwood/drawing/surface.hpp"

namespace ormolu {

// Writes down what is drawn. Letters are 8 wide and 16 high.
class Recording : public Surface {
 public:
  void DrawLine(int x1, int y1, int x2, int y2) override {
    drawn.push_back(common::Format("%d,%d-%d,%d", x1, y1, x2, y2));
  }
  void DrawText(const std::string& text, int x, int y) override {
    drawn.push_back(common::Format("%s@%d,%d", text.c_str(), x, y));
  }
  // Counts bytes, so a letter of two bytes in UTF-8 is 16 wide.
  Extent GetTextExtent(const std::string& text) override {
    return {8 * static_cast<int>(text.size()), 16};
  }
  int GetCharWidth() override { return 8; }
  int GetCharHeight() override { return 16; }
  void SetThinPen() override { drawn.emplace_back("thin"); }

  std::vector<std::string> drawn;
};

}  // namespace ormolu
