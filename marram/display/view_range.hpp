#pragma once

namespace marram {

// The stretch of the world that a window shows, and where its points lie in the window.
struct ViewRange {
  float X1 = 0, X2 = 1;       // left and right edge
  float Y1 = 0, Y2 = 1;       // top and bottom edge
  int Width = 1, Height = 1;  // pixels
  float maxX = 1, maxY = 1;
  float ratioX = 1, ratioY = 1;  // world units per pixel

  // Brings the lengths and ratios in line with the edges and the size.
  void Update();
  void Resize(int width, int height);
  void Shift(int pixelsX, int pixelsY);
  void ScaleX(bool shrink);
  void ScaleY(bool shrink, float reference);

  int PixelX(float x) const;
  int PixelY(float y) const;
};

}  // namespace marram
