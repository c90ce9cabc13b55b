/*
 * Turns world coordinates into window pixels with one ratio per axis. Resize and the scaling
 * methods end in Update, which derives the lengths and the ratios that PixelX and PixelY divide
 * by. Code that sets an edge directly has to call Update or Resize before it asks for pixels.
 */
#include "marram/display/view_range.hpp"

#include <algorithm>
#include <cmath>

namespace marram {
namespace {

// A stretch of length 0 gets the ratio 1, because FindPixel divides by it.
float FindRatio(float length, int pixels) {
  const float ratio = length / static_cast<float>(std::max(1, pixels));
  return ratio != 0 ? ratio : 1;
}

int FindPixel(float distance, float ratio) {
  // The window system's coordinates have 16 bits.
  constexpr float kFurthest = 32000;
  // Clamping has to come before the cast, as converting a float beyond int's range is undefined.
  return static_cast<int>(std::clamp(distance / ratio + 0.5F, -kFurthest, kFurthest));
}

float FindFactor(bool shrink) { return shrink ? 0.95F : 1.05F; }

}  // namespace

void ViewRange::Update() {
  maxX = X2 - X1;
  maxY = Y2 - Y1;
  ratioX = FindRatio(maxX, Width);
  ratioY = FindRatio(maxY, Height);
}

void ViewRange::Resize(int width, int height) {
  Width = width;
  Height = height;
  Update();
}

// Both edges move by the same amount, so the lengths and ratios stay valid without Update.
void ViewRange::Shift(int pixelsX, int pixelsY) {
  const float x = static_cast<float>(pixelsX) * std::abs(X2 - X1) / static_cast<float>(Width);
  const float y = static_cast<float>(pixelsY) * std::abs(Y2 - Y1) / static_cast<float>(Height);
  X1 -= x;
  X2 -= x;
  Y1 -= y;
  Y2 -= y;
}

void ViewRange::ScaleX(bool shrink) {
  const float center = (X1 + X2) / 2;
  X1 = center - std::abs(center - X1) * FindFactor(shrink);
  X2 = center + std::abs(center - X2) * FindFactor(shrink);
  Update();
}

void ViewRange::ScaleY(bool shrink, float reference) {
  Y1 = reference - std::abs(reference - Y1) * FindFactor(shrink);
  Y2 = reference + std::abs(reference - Y2) * FindFactor(shrink);
  Update();
}

int ViewRange::PixelX(float x) const { return FindPixel(x - X1, ratioX); }
int ViewRange::PixelY(float y) const { return FindPixel(y - Y1, ratioY); }

}  // namespace marram
