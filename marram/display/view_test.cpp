/*
 * Checks the conversion from world to pixels, the layout of traces and calls, the choice of
 * colours and of the first view, and the search for the nearest call. The view from MakeView
 * serves both the range tests and the layout fixture. That fixture lays out one synthetic
 * chromatogram and turns the lines into text, so that the expectations read as pixel coordinates.
 */
#include <gmock/gmock.h>

#include "marram/display/trace_layout.hpp"
#include "marram/display/view_range.hpp"

namespace marram {
namespace {

// Shows 100 units on 500 pixels across, 0.2 per pixel, and 1250 units on 250 pixels down, 5 per
// pixel. The edges are set first because Resize derives the ratios from them.
ViewRange MakeView() {
  ViewRange view;
  view.X1 = 100;
  view.X2 = 200;
  view.Y2 = 1250;
  view.Resize(500, 250);
  return view;
}

TEST(ViewRangeTest, FindsPixels) {
  const ViewRange view = MakeView();
  EXPECT_EQ(view.PixelX(150), 250);
  EXPECT_EQ(view.PixelX(99.9F), 0);
  EXPECT_EQ(view.PixelX(1e30F), 32000) << "more than a coordinate can hold";
  EXPECT_EQ(view.PixelY(1250), 250);
}

TEST(ViewRangeTest, MovesAndScales) {
  ViewRange view = MakeView();
  view.ScaleX(true);
  // The centre 150 stays and the half width 50 shrinks to 47.5; the new length 95 on 500 pixels
  // gives the ratio 0.19.
  EXPECT_FLOAT_EQ(view.X1, 102.5);
  EXPECT_FLOAT_EQ(view.X2, 197.5);
  EXPECT_FLOAT_EQ(view.ratioX, 0.19F);
  view = MakeView();
  view.ScaleX(false);
  EXPECT_FLOAT_EQ(view.X1, 97.5);
  view = MakeView();
  view.Shift(50, 0);
  // 50 pixels at 0.2 units each are 10 units, and a positive shift lowers the edges.
  EXPECT_FLOAT_EQ(view.X1, 90);
  EXPECT_FLOAT_EQ(view.X2, 190);
  view.ScaleY(true, 1250);
  // The reference is the bottom edge, which therefore stays, while the top becomes 1250 - 1250 *
  // 0.95.
  EXPECT_FLOAT_EQ(view.Y1, 62.5);
  EXPECT_FLOAT_EQ(view.Y2, 1250);
}

TEST(ViewRangeTest, ShowsAnEmptyRange) {
  ViewRange view;
  view.X1 = view.X2 = 7;
  view.Resize(500, 300);
  // With both edges at 7 the ratio falls back to 1; dividing by a ratio of 0 would give 0 / 0
  // here.
  EXPECT_EQ(view.PixelX(7), 0);
}

// A trace of 300 points with the value 500, and a call at every tenth point.
class TraceLayoutTest : public testing::Test {
 protected:
  TraceLayoutTest() {
    for (auto& trace : chromatogram_.trace) trace.assign(300, 0);
    chromatogram_.trace[2].assign(300, 500);
    for (int i = 0; i < 30; ++i) chromatogram_.CALL.push_back({10 * i, 'G'});
    MrmCall call;
    call.location = 150;
    call.base = 'T';
    call.quality = 30.5F;
    call.gapQuality = 12;
    chromatogram_.MY_CALL = {call};
    chromatogram_.PHD_CALL = {call};
  }
  // The default flag of -1 lies left of the view, which begins at 100.
  TraceLayout LayOut(float flag = -1) const {
    return LayOutTrace(chromatogram_, settings_, MakeView(), 1250, flag);
  }
  // All lines of a colour and width as "x1,y1-x2,y2 ".
  std::string Lines(const TraceLayout& layout, int color, int width) const {
    std::string text;
    for (const ColoredLine& line : layout.lines) {
      if (line.color != color || line.width != width) continue;
      text += std::to_string(line.x1) + ',' + std::to_string(line.y1) + '-' +
              std::to_string(line.x2) + ',' + std::to_string(line.y2) + ' ';
    }
    return text;
  }
  Chromatogram chromatogram_;
  Settings settings_;
};

TEST_F(TraceLayoutTest, DrawsTracesUpwardsFromTwentyPixelsAboveTheBottom) {
  // Points are 5 pixels apart. The empty trace runs along y = 230, and the value 500 at 5 units
  // per pixel rises 100 pixels above it, to 130.
  const std::string green = Lines(LayOut(), 0, 2), yellow = Lines(LayOut(), 2, 2);
  EXPECT_TRUE(green.starts_with("5,230-10,230 10,230-")) << green.substr(0, 40);
  EXPECT_TRUE(yellow.starts_with("5,130-10,130 ")) << yellow.substr(0, 40);
  EXPECT_TRUE(yellow.ends_with(" 495,130-500,130 "));
}

TEST_F(TraceLayoutTest, WritesStoredCallsWithinTheView) {
  const TraceLayout layout = LayOut();
  std::string letters, numbers;
  for (const ColoredText& text : layout.texts) {
    if (text.y == 20) letters += text.text;
    if (text.y == 248) numbers += text.text + '@' + std::to_string(text.x) + ' ';
  }
  // The view spans 100 to 200, so the calls from 110 to 190 remain: nine letters.
  EXPECT_EQ(letters, "GGGGGGGGG") << "those at the edges are left out";
  EXPECT_EQ(numbers, "15@250 ");
  EXPECT_TRUE(Lines(layout, 2, 1).starts_with("50,25-50,35 100,25-100,35 "));
}

TEST_F(TraceLayoutTest, HangsQualityBarsFromTheirRow) {
  // The quality 30.5 becomes a bar 30 pixels long below y = 50.
  EXPECT_EQ(Lines(LayOut(), 3, 1), "250,50-250,80 ");
  EXPECT_EQ(Lines(LayOut(), kDarkGrey, 1), "0,65-500,65 0,50-500,50 ");
  settings_.DRAW_GAP_Q = settings_.PhredCall = true;
  chromatogram_.PHD_CALL[0].stageQuality = 9;
  // The PHD row takes y = 50 and pushes the stored call's bars down to 100; the gap quality 12
  // stands 5 pixels to the right of the quality.
  EXPECT_EQ(Lines(LayOut(), 3, 1), "250,50-250,59 250,100-250,130 255,100-255,112 ");
  settings_.MyCall = false;
  EXPECT_EQ(Lines(LayOut(), 3, 1), "250,50-250,59 ");
  // The flag at 120 is 20 units from the left edge, hence at pixel 100.
  EXPECT_TRUE(Lines(LayOut(120), kDarkGrey, 1).starts_with("100,0-100,250 ")) << "the flag";
}

TEST(ChooseColorsTest, KeepsAllBasesVisibleOnWhite) {
  Settings settings;
  settings.colG = "pink";
  settings.colA = "blue";
  EXPECT_EQ(ChooseColors(settings)[0], "blue");
  EXPECT_EQ(ChooseColors(settings)[2], "pink");
  settings.bg_color = "antiquewhite";
  EXPECT_EQ(ChooseColors(settings)[2], "orange");
  EXPECT_EQ(ChooseColors(settings)[kOtherBase], "black");
}

TEST_F(TraceLayoutTest, ChoosesTheFirstView) {
  chromatogram_.trace[1][40] = 900;
  chromatogram_.trace[1][90] = 2000;
  const auto choose = [&](int start, int count, std::optional<int> center) {
    const FirstView view = ChooseFirstView(chromatogram_, {start, count}, center);
    return std::vector<int>{static_cast<int>(view.left), static_cast<int>(view.right),
                            view.maxPeak};
  };
  // Calls 3 to 7 lie at 30 to 70, so the peak 900 at 40 counts and the 2000 at 90 doesn't.
  EXPECT_THAT(choose(3, 5, {}), testing::ElementsAre(30, 70, 900));
  // A given centre overrides the range of the calls: 50 points to either side of 77, which takes
  // in the peak at 90.
  EXPECT_THAT(choose(0, 30, 77), testing::ElementsAre(27, 127, 2000));
  // The view is widened to 50 points on either side of the call, but the peaks at 40 and 90 don't
  // raise the maximum.
  EXPECT_THAT(choose(5, 1, {}), testing::ElementsAre(0, 100, 500)) << "a single call";
  chromatogram_.CALL.clear();
  chromatogram_.maxPeakGlobal = 2000;
  EXPECT_THAT(choose(0, 0, {}), testing::ElementsAre(0, 300, 2000));
}

TEST(FindNearestCallTest, LooksWithinAThousandPoints) {
  std::vector<MrmCall> calls(3);
  calls[1].location = 100;
  calls[2].location = 110;
  // 105 is equally far from 100 and 110, and the earlier call wins.
  EXPECT_EQ(FindNearestCall(calls, 105), 1);
  EXPECT_EQ(FindNearestCall(calls, 1109), 2);
  // A distance of 999 still finds the call, one of 1000 doesn't.
  EXPECT_EQ(FindNearestCall(calls, 1110), -1);
}

}  // namespace
}  // namespace marram
