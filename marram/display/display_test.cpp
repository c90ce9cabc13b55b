#include <gmock/gmock.h>

#include "common/testing/x_server.hpp"
#include "marram/display/depth_view.hpp"
#include "marram/display/x11_drawing.hpp"

namespace marram {
namespace {

constexpr unsigned long kRed = 0xff0000, kBlack = 0;

// A black window of 100 x 100 pixels that shows the world from 0 to 200.
class DrawingTest : public testing::Test {
 protected:
  DrawingTest() : user_(server_.Name()) {
    settings_.DISPLAY = server_.Name();
    window_ = std::make_unique<TraceWindow>(chromatogram_, settings_, 100);
    EXPECT_TRUE(window_->Open("drawing", 0, 0, 200, 200, 100, 100));
    XSync(window_->view.display, 0);
    EXPECT_TRUE(user_.FindWindow("drawing"));
    setcolor(window_->view, Color(window_->view, "red"));
  }
  // The colours of some pixels: 'r' for red, '.' for black, '?' for others.
  std::string Look(const std::vector<std::pair<int, int>>& pixels) {
    XSync(window_->view.display, 0);
    std::string seen;
    for (const auto& [x, y] : pixels) {
      const unsigned long color = user_.ColorAt(x, y);
      seen += color == kRed ? 'r' : color == kBlack ? '.' : '?';
    }
    return seen;
  }
  common::XServer server_;
  common::XUser user_;
  Chromatogram chromatogram_;
  Settings settings_;
  std::unique_ptr<TraceWindow> window_;
};

TEST_F(DrawingTest, DrawsShapesAtWorldPlaces) {
  const View& view = window_->view;
  const Window w = window_->window;
  line(view, w, 20, 20, 60, 20);
  EXPECT_EQ(Look({{9, 10}, {10, 10}, {30, 10}, {31, 10}, {20, 11}}), ".rr..");
  lines(view, w, {{100, 0}, {100, 20}, {120, 20}});
  putpixel(view, w, 180, 180);
  EXPECT_EQ(Look({{50, 5}, {55, 10}, {55, 5}, {90, 90}}), "rr.r");
  fillrectangle(view, w, -20, 40, 60, 20);
  EXPECT_EQ(Look({{0, 20}, {20, 29}, {21, 25}, {10, 30}}), "rr..")
      << "narrower by what lies outside";
  rectangle(view, w, -20, 80, 60, 20);
  EXPECT_EQ(Look({{0, 40}, {21, 45}, {10, 45}, {0, 45}}), "rr..") << "its left side lies outside";
}

TEST_F(DrawingTest, DrawsRoundShapesInTheirBox) {
  const View& view = window_->view;
  const Window w = window_->window;
  circle(view, w, 0, 0, 40);
  FillFullCircle(view, w, 60, 0, 40);
  DrawArc(view, w, 160, 40, 20, 0, 90);
  EXPECT_EQ(Look({{0, 10}, {10, 10}, {40, 10}, {31, 1}}), "r.r.");
  EXPECT_EQ(Look({{90, 20}, {80, 10}, {70, 20}, {80, 30}}), "rr..");
}

TEST_F(DrawingTest, GradesColorsTowardsTheBackground) {
  View& view = window_->view;
  init_graded_colors(view, "red");
  ASSERT_EQ(view.ColorScale.size(), 1U);
  ASSERT_EQ(view.ColorScale[0].size(), 26U);
  EXPECT_EQ(view.ColorScale[0][0], kRed);
  EXPECT_EQ(view.ColorScale[0][25], kBlack);
  EXPECT_EQ(view.ColorScale[0][13] >> 16, 122U);  // 12/25 of 255
  EXPECT_EQ(Colorgraded(view, "red", 0.1, true), kRed);
}

TEST_F(DrawingTest, KeepsTheFontWhenANameIsUnknown) {
  View& view = window_->view;
  setfont(view, "fixed");
  const Font fixed = view.font;
  EXPECT_NE(fixed, 0U);
  EXPECT_GT(getFontStruct(view, fixed)->ascent, 0);
  setfont(view, "no such font");
  EXPECT_EQ(view.font, fixed);
}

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
  depth.putcross_3Dg(w, {100, 160, 0.1F}, 20, 10, 0, 10, 0);
  EXPECT_EQ(Look({{41, 80}, {50, 84}, {41, 84}}), "rr.");
}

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
  depth.font_size_float = 24;
  depth.zoom_font(window_->window, "font", true);
  EXPECT_FLOAT_EQ(depth.font_size_float, 24);
  depth.invert(window_->window);
  EXPECT_EQ(Look({{50, 50}}), "?") << "white now";
}

}  // namespace
}  // namespace marram
