#pragma once

#include <span>
#include <string>
#include <vector>

#include "marram/display/trace_window.hpp"
#include "marram/toolbox/vectors.hpp"

namespace marram {

// Draws a three-dimensional model into the trace window. The shade of a thing follows its depth z,
// and only what lies within the depth slab is drawn.
class DepthView {
 public:
  explicit DepthView(TraceWindow& window) : window_(window), view_(window.view) {}

  float bottom_z = 0, top_z = 0;  // depths of the model: the first and the last shade
  float z_slab_bottom = -1e20F, z_slab_top = 1e20F;
  bool FRAME = false;    // lines get a darker outline, as while slices are painted
  bool NOFRAME = false;  // no outlines even then
  int FrameColor = 0;    // the outlines' row of ColorScale
  int linewidth = 1;
  std::vector<int> HYDROPHOB;  // for each point, 1 or 0
  float font_size_float = 12;

  // `row` is a row of the view's ColorScale; `bottom` and `top` are the depths of its shades.
  void putpixels_3Dg(Drawable d, std::span<const Vector> points, float bottom, float top, int row);
  // Points that HYDROPHOB marks take the first row, others the second.
  void putpixels_3Dg_hydro(Drawable d, std::span<const Vector> points, float bottom, float top,
                           int row1, int row2);
  // Only the points between `low` and `high`.
  void putpixels_3Dg_slab(Drawable d, std::span<const Vector> points, float bottom, float top,
                          float low, float high, int row);
  void circle_3D(Drawable d, const Vector& corner, float r, float bottom, float top, int row);
  void FillFullCircle_3Dg(Drawable d, const Vector& corner, float r, float bottom, float top,
                          int row);
  void outtextXY_3Dg(Drawable d, const Vector& place, const std::string& text, int row);
  void putcross_3Dg(Drawable d, const Vector& point, float hx, float hy, float bottom, float top,
                    int row);
  void lines_3D(Drawable d, std::span<const Vector> points);
  void lines_3Dg(Drawable d, std::span<const Vector> points, float bottom, float top, int row);
  void line_3Dg(Drawable d, const Vector& p1, const Vector& p2, float bottom, float top, int row);
  // The light falls along z. Reports how it meets the direction.
  void setcolor_light(unsigned long color, const Vector& direction);

  // About y (axis 0), x (1) or z (2); the angle in radians.
  void rotate(Window target, int axis, std::span<Vector> points, float angle, bool repaint);
  void update(Window target);
  void invert(Window target);  // a white background, then a black one, in turn
  void slab_shift(Window target, int direction);
  void slab_thick(Window target, int direction);
  void reset_slab(Window target, std::span<const Vector> points);
  void zoom(Window target, bool shrink);
  // The font's name is completed by the size that fits best.
  void zoom_font(Window target, const std::string& fontname, bool grow);
  void z_buffering(Window target);  // slice by slice, from the top of the model to its bottom

 private:
  bool SetShade(float z, float bottom, float top, int row);

  TraceWindow& window_;
  View& view_;
  bool isWhite_ = false;
};

}  // namespace marram
