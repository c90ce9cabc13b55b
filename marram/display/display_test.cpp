/*
 * Draws shapes into a real window on a test X server and reads single pixels back. The fixture
 * opens the window and sets red, so that each test can draw at once and compare with Look, which
 * waits for the server before it reads. World places are halved to get pixels.
 */
#include <gmock/gmock.h>

#include "marram/display/testing/drawing_test.hpp"
#include "marram/display/x11_drawing.hpp"

namespace marram {
namespace {

TEST_F(DrawingTest, DrawsShapesAtWorldPlaces) {
  const View& view = window_->view;
  const Window w = window_->window;
  line(view, w, 20, 20, 60, 20);
  EXPECT_EQ(Look({{9, 10}, {10, 10}, {30, 10}, {31, 10}, {20, 11}}), ".rr..");
  // The corner lies at pixel (50, 10). The black pixel (55, 5) shows that the path isn't closed.
  lines(view, w, {{100, 0}, {100, 20}, {120, 20}});
  putpixel(view, w, 180, 180);
  EXPECT_EQ(Look({{50, 5}, {55, 10}, {55, 5}, {90, 90}}), "rr.r");
  // World -20 to 40 is cut to pixels 0 to 20. If the full width of 30 pixels were kept, (21, 25)
  // would be red.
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
  // Centre and radius here, pixels (80, 20) and 10, not a box: the arc runs from the right to the
  // top.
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

}  // namespace
}  // namespace marram
