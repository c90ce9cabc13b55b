/*
 * Draws points, lines, circles and text in colors that follow their depth. The shaded drawing
 * methods first ask SetShade, which sets the color or reports that the depth is out of range, in
 * which case nothing may be drawn. Two ranges are at work: `bottom` and `top` spread the shades,
 * while z_slab_bottom and z_slab_top only cut. The methods that take a window change this shared
 * state, the view or the points, and then repaint; z_buffering moves the cutting slab through the
 * model and draws once per slice.
 */
#include "marram/toolbox/depth_view.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "common/format.hpp"

namespace marram {
namespace {

constexpr int kLastShade = 24;

// Cuts the range into 25 equal bands: depth 5 in 0 to 10 gives 12.5, so shade 12. A depth at
// `top`, or rounded up to it, would give 25 and is brought back to 24.
int FindShade(float z, float bottom, float top) {
  const int shade = static_cast<int>((z - bottom) / (top - bottom) * (kLastShade + 1));
  return shade < 0 || shade > kLastShade ? kLastShade : shade;
}

// Both ends are excluded, so a range with equal or swapped limits admits nothing. This keeps
// FindShade from dividing by zero after SetShade has agreed.
bool IsBetween(float low, float z, float high) { return low < z && z < high; }

}  // namespace

// False when nothing is drawn at this depth.
bool DepthView::SetShade(float z, float bottom, float top, int row) {
  if (!IsBetween(z_slab_bottom, z, z_slab_top) || !IsBetween(bottom, z, top)) return false;
  setcolor(view_, view_.ColorScale.at(row)[FindShade(z, bottom, top)]);
  return true;
}

void DepthView::putpixels_3Dg(Drawable d, std::span<const Vector> points, float bottom, float top,
                              int row) {
  for (const Vector& point : points) {
    if (SetShade(point.z, bottom, top, row)) putpixel(view_, d, point.x, point.y);
  }
}

void DepthView::putpixels_3Dg_hydro(Drawable d, std::span<const Vector> points, float bottom,
                                    float top, int row1, int row2) {
  for (std::size_t i = 0; i < points.size(); ++i) {
    // Marks belong to points by their place in the span; points past the end of HYDROPHOB count as
    // unmarked.
    const bool isMarked = i < HYDROPHOB.size() && HYDROPHOB[i] == 1;
    putpixels_3Dg(d, points.subspan(i, 1), bottom, top, isMarked ? row1 : row2);
  }
}

void DepthView::putpixels_3Dg_slab(Drawable d, std::span<const Vector> points, float bottom,
                                   float top, float low, float high, int row) {
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (!IsBetween(low, points[i].z, high)) continue;
    putpixels_3Dg(d, points.subspan(i, 1), bottom, top, row);
  }
}

void DepthView::circle_3D(Drawable d, const Vector& corner, float r, float bottom, float top,
                          int row) {
  if (SetShade(corner.z, bottom, top, row)) circle(view_, d, corner.x, corner.y, r);
}

void DepthView::FillFullCircle_3Dg(Drawable d, const Vector& corner, float r, float bottom,
                                   float top, int row) {
  if (SetShade(corner.z, bottom, top, row)) FillFullCircle(view_, d, corner.x, corner.y, r);
}

void DepthView::outtextXY_3Dg(Drawable d, const Vector& place, const std::string& text, int row) {
  // Text takes its shades from the members, so while bottom_z and top_z are equal, as at the
  // start, no text appears.
  if (SetShade(place.z, bottom_z, top_z, row)) outtextXY(view_, d, place.x, place.y, text);
}

void DepthView::putcross_3Dg(Drawable d, const Vector& point, float hx, float hy, float bottom,
                             float top, int row) {
  if (!SetShade(point.z, bottom, top, row)) return;
  line(view_, d, point.x - hx, point.y, point.x + hx, point.y);
  line(view_, d, point.x, point.y - hy, point.x, point.y + hy);
}

// Ignores depth altogether: the current color is used and the slab does not cut.
void DepthView::lines_3D(Drawable d, std::span<const Vector> points) {
  std::vector<std::pair<float, float>> flat;
  for (const Vector& point : points) flat.emplace_back(point.x, point.y);
  lines(view_, d, flat);
}

void DepthView::lines_3Dg(Drawable d, std::span<const Vector> points, float bottom, float top,
                          int row) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    line_3Dg(d, points[i - 1], points[i], bottom, top, row);
  }
}

void DepthView::line_3Dg(Drawable d, const Vector& p1, const Vector& p2, float bottom, float top,
                         int row) {
  // The middle of the line decides for the whole of it: ends at depths 0 and 8 count as 4, and a
  // line that crosses a limit of the slab is not clipped.
  const float z = (p1.z + p2.z) / 2;
  const bool isFramed = FRAME && !NOFRAME;
  if (!SetShade(z, bottom, top, isFramed ? FrameColor : row)) return;
  const unsigned long color = view_.ColorScale.at(row)[FindShade(z, bottom, top)];
  // The outline is a stroke two wider in FrameColor, already set by SetShade. The line's own width
  // and color must be back before it is drawn on top, or the outline would hide it.
  if (isFramed) {
    setLineWidth(view_, linewidth + 2);
    line(view_, d, p1.x, p1.y, p2.x, p2.y);
    setLineWidth(view_, linewidth);
    setcolor(view_, color);
  }
  if (view_.SHADOW != 0) {
    const Vector direction = p2 - p1;
    setcolor_light(color, direction);
    if (!isFramed) std::printf("> %f %f %f\n", direction.x, direction.y, direction.z);
  }
  line(view_, d, p1.x, p1.y, p2.x, p2.y);
}

void DepthView::setcolor_light(unsigned long color, const Vector& direction) {
  constexpr Vector kLight{0, 0, 1};
  constexpr float kPi = std::numbers::pi_v<float>;
  const float brightness = std::abs(kPi - Angle_between_lines(kLight, direction)) / kPi;
  const unsigned long lit = color * 10 + 1;
  std::printf("%f %f %f\n %f %f %f\n\n", kLight.x, kLight.y, kLight.z, direction.x, direction.y,
              direction.z);
  std::printf("%f %i %i\n\n\n", brightness, static_cast<int>(color), static_cast<int>(lit));
  XSetForeground(view_.display, view_.Context(), lit);
}

void DepthView::rotate(Window target, int axis, std::span<Vector> points, float angle,
                       bool repaint) {
  const float c = std::cos(angle), s = std::sin(angle);
  for (Vector& p : points) {
    // Turns the points in place about the origin, so calls add up. The new vector is built in full
    // before it is assigned, so each formula reads the old coordinates. With axis 2, a quarter
    // turn takes (1, 0, -3) to (0, 1, -3). bottom_z and top_z stay as they were.
    if (axis == 0) p = {p.x * c + p.z * s, p.y, p.z * c - p.x * s};
    if (axis == 1) p = {p.x, p.y * c - p.z * s, p.y * s + p.z * c};
    if (axis == 2) p = {p.x * c - p.y * s, p.x * s + p.y * c, p.z};
  }
  if (repaint) update(target);
}

void DepthView::update(Window target) { window_.Repaint(target); }

void DepthView::invert(Window target) {
  isWhite_ = !isWhite_;
  const int screen = DefaultScreen(view_.display);
  view_.backgroundpixel =
      isWhite_ ? WhitePixel(view_.display, screen) : BlackPixel(view_.display, screen);
  // Xlib applies a new background only when the window is next cleared, hence the order: set,
  // clear, draw.
  XSetWindowBackground(view_.display, target, view_.backgroundpixel);
  XClearWindow(view_.display, target);
  window_.draw(target);
}

void DepthView::slab_shift(Window target, int direction) {
  // A positive direction moves the range down, 0 or less moves it up, by a twentieth of its
  // thickness: -2.6 to 4.6 shifts down by 0.36 to -2.96 and 4.24.
  const float step = (top_z - bottom_z) / (direction <= 0 ? 20 : -20);
  bottom_z += step;
  top_z += step;
  update(target);
}

void DepthView::slab_thick(Window target, int direction) {
  // Both ends move, so the center stays: with direction 0, -3 to 5 becomes -2.6 to 4.6. A positive
  // direction widens the range.
  const float step = (top_z - bottom_z) / (direction <= 0 ? 20 : -20);
  bottom_z += step;
  top_z -= step;
  update(target);
}

void DepthView::reset_slab(Window target, std::span<const Vector> points) {
  // The limits start swapped so that the first point replaces both. Without points they stay
  // swapped, and text is then not drawn.
  bottom_z = 1e7F;
  top_z = -1e7F;
  for (const Vector& point : points) {
    bottom_z = std::min(bottom_z, point.z);
    top_z = std::max(top_z, point.z);
  }
  update(target);
}

void DepthView::zoom(Window target, bool shrink) {
  const float factor = shrink ? 0.9F : 1.1F;
  // Scales about the center: at 0.9, limits of 0 and 200 become 10 and 190.
  const auto scale = [factor](float& low, float& high) {
    const float center = (low + high) / 2;
    low = center + (low - center) * factor;
    high = center + (high - center) * factor;
  };
  scale(view_.X1, view_.X2);
  scale(view_.Y1, view_.Y2);
  view_.Update();
  update(target);
}

void DepthView::zoom_font(Window target, const std::string& fontname, bool grow) {
  constexpr std::array<int, 5> kSizes{24, 18, 14, 12, 10};
  constexpr int kSmallest = 8;
  font_size_float *= grow ? 1.05F : 0.95F;
  // The sizes descend, so this finds the largest one below the wanted size: 12.6 gives 12, but
  // exactly 12 gives 10.
  const auto size =
      std::ranges::find_if(kSizes, [&](int s) { return font_size_float > static_cast<float>(s); });
  setfont(view_,
          common::Format("%s%i", fontname.c_str(), size == kSizes.end() ? kSmallest : *size));
  // Clamping has to follow the choice. Growing from 24 gives 25.2, which selects 24; clamped to 24
  // beforehand, it would select 18.
  font_size_float = std::clamp(font_size_float, 8.0F, 24.0F);
  update(target);
}

void DepthView::z_buffering(Window target) {
  constexpr int kSlices = 500;
  XClearWindow(view_.display, target);
  FRAME = true;
  const float thickness = (top_z - bottom_z) / kSlices;
  // Later slices paint over earlier ones, so things at small z end up in front. For depths 0 to 10
  // a slice is 0.02 thick, and the first one starts at 10, just above the model.
  for (int n = kSlices; n >= 0; --n) {
    z_slab_bottom = bottom_z + static_cast<float>(n) * thickness;
    z_slab_top = z_slab_bottom + thickness;
    window_.draw(target);
  }
  // Opens the slab again for ordinary drawing. Limits that a caller had set before are not
  // restored.
  z_slab_bottom = -1e35F;
  z_slab_top = 1e35F;
  FRAME = false;
}

}  // namespace marram
