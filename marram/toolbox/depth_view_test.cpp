// Xlib defines words that gtest uses, so gtest comes first.
// clang-format off
#include <gtest/gtest.h>

#include "marram/display/testing/drawing_test.hpp"
#include "marram/toolbox/depth_view.hpp"
// clang-format on

namespace marram {
namespace {

// Look takes coordinates half as large as those drawn: the point at (40, 20) is seen at (20, 10).
// Depth 5 of 10 falls into shade 12, a color that Look shows as "?".
TEST_F(DrawingTest, ShadesTheModelByItsDepth) {
  DepthView depth(*window_);
  const Window w = window_->window;
  init_graded_colors(window_->view, "red");
  depth.putpixels_3Dg(
      w, std::vector<Vector>{{20, 20, 0.01F}, {40, 20, 5}, {60, 20, 0}, {80, 20, 10}}, 0, 10, 0);
  EXPECT_EQ(Look({{10, 10}, {20, 10}, {30, 10}, {40, 10}}), "r?..") << "not at the very ends";
  depth.z_slab_top = 4;
  depth.line_3Dg(w, {20, 100, 0.1F}, {60, 100, 0.1F}, 0, 10, 0);
  depth.line_3Dg(w, {120, 100, 4.5F}, {160, 100, 4.5F}, 0, 10, 0);
  EXPECT_EQ(Look({{20, 50}, {70, 50}}), "r.") << "outside the slab";
  // Seen by Look, the strokes run from 40 to 60 across and from 75 to 85 down, so (41, 84) lies
  // beside both.
  depth.putcross_3Dg(w, {100, 160, 0.1F}, 20, 10, 0, 10, 0);
  EXPECT_EQ(Look({{41, 80}, {50, 84}, {41, 84}}), "rr.");
}

// The steps build on each other: thinning moves each end by 8 / 20 = 0.4, and the shift is then a
// twentieth of the remaining 7.2.
TEST_F(DrawingTest, MovesTheModelAndItsSlab) {
  DepthView depth(*window_);
  std::vector<Vector> points{{1, 0, -3}, {0, 0, 5}};
  depth.reset_slab(window_->window, points);
  EXPECT_EQ(depth.bottom_z, -3);
  EXPECT_EQ(depth.top_z, 5);
  depth.slab_thick(window_->window, 0);
  EXPECT_FLOAT_EQ(depth.bottom_z, -2.6F);
  EXPECT_FLOAT_EQ(depth.top_z, 4.6F);
  depth.slab_shift(window_->window, 1);
  EXPECT_FLOAT_EQ(depth.top_z, 4.24F);
  depth.rotate(window_->window, 2, points, 1.5707964F, true);
  EXPECT_NEAR(points[0].x, 0, 1e-6);
  EXPECT_NEAR(points[0].y, 1, 1e-6);
  depth.zoom(window_->window, true);
  EXPECT_FLOAT_EQ(window_->view.X1, 10);
  depth.zoom_font(window_->window, "font", true);
  EXPECT_FLOAT_EQ(depth.font_size_float, 12.6F);
  // Growing from the upper limit gives 25.2, which must be brought back to 24.
  depth.font_size_float = 24;
  depth.zoom_font(window_->window, "font", true);
  EXPECT_FLOAT_EQ(depth.font_size_float, 24);
  depth.invert(window_->window);
  EXPECT_EQ(Look({{50, 50}}), "?") << "white now";
}

}  // namespace
}  // namespace marram
