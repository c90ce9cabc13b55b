/*
 * Draws small trees on a Recording and compares the strings it collects. Drawn runs one drawer
 * directly on the recording, so repeated lines would show up; Picture goes the whole way through
 * ArrangedTree, LabelWidth and DrawTree, where margins, label room and the sparing surface take
 * part. The expected numbers follow from the sizes given and from letters 8 wide and 16 high.
 */
#include "ormolu/Burlwood/drawing/tree_picture.hpp"

#include <vector>

#include <gmock/gmock.h>

#include "ormolu/Burlwood/drawing/phylogram_drawer.hpp"
#include "ormolu/Burlwood/drawing/testing/recording.hpp"

namespace ormolu {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Not;

template <class Drawer>
std::vector<std::string> Drawn(const std::string& description, int width, int height,
                               bool rooted = true) {
  Tree tree;
  EXPECT_EQ(tree.Parse(description), 0);
  Recording surface;
  Drawer drawer(&tree);
  drawer.SetDC(&surface);
  drawer.SetRect(0, 0, width, height);
  drawer.SetDrawRooted(rooted);
  drawer.CalcCoordinates();
  drawer.Draw();
  return surface.drawn;
}

// Three leaves in 300 by 200 give gaps of 100 both ways. A label begins 8 to the right of its node
// and 8 above it, hence 308,-8 for the leaf at 300,0.
TEST(TreeDrawerTest, SlantsTheEdges) {
  EXPECT_THAT(
      Drawn<TreeDrawer>("((a_1,b)x,c);", 300, 200),
      ElementsAre("300,0-200,50", "a 1@308,-8", "300,100-200,50", "b@308,92", "200,50-100,100",
                  "x@208,42", "300,200-100,100", "c@308,192", "0,100-100,100"));
  EXPECT_THAT(Drawn<TreeDrawer>("((a,b),c);", 300, 200, false), Contains("150,50-0,100"));
}

// The root stands half-way between its children at 50 and 200, so at 125, not in the middle of its
// leaves.
TEST(TreeDrawerTest, DrawsRectangles) {
  EXPECT_THAT(Drawn<RectangleTreeDrawer>("((a,b),c);", 300, 200),
              ElementsAre("300,0-200,0", "a@308,-8", "300,100-200,100", "b@308,92", "200,50-100,50",
                          "200,0-200,100", "300,200-100,200", "c@308,192", "100,50-100,200",
                          "0,125-100,125"));
}

// The longest path, 1 + 3, fills 400 pixels, so a length of 1 takes 100 and the bar for 0.1 takes
// 10. Of the height of 232, the tree gets 200.
TEST(PhylogramTest, HasAScaleBar) {
  EXPECT_THAT(Drawn<PhylogramDrawer>("((a:1,b:3):1,c:2);", 400, 232),
              IsSupersetOf({"200,0-100,0", "400,100-100,100", "200,200-0,200", "thin",
                            "0,216-10,216", "0.1@18,208"}));
}

// Two units fill 400 pixels, so the marks stand 200 apart, counted from the leaves at 400. Labels
// are centred on their marks: 0 is 8 wide and begins at 396.
TEST(PhylogramTest, HasATimeAxisWhenAllLeavesAreEquallyFar) {
  EXPECT_THAT(Drawn<PhylogramDrawer>("((a:1,b:1):1,c:2);", 400, 232),
              IsSupersetOf({"0,232-400,232", "400,232-400,222", "0@396,206", "200,232-200,222",
                            "1@196,206", "2@-4,206"}));
  // Years don't fit an int.
  EXPECT_THAT(Drawn<PhylogramDrawer>("(a:4e9,b:4e9);", 400, 232), Contains("4000000000@-40,206"));
}

TEST(PhylogramTest, CountsTheTimeOfLowTreesInSmallUnits) {
  EXPECT_THAT(Drawn<PhylogramDrawer>("((a:0.1,b:0.1):0.2,c:0.3);", 300, 232),
              IsSupersetOf({"0.0@288,206", "0.1@188,206", "0.2@88,206", "0.3@-12,206"}));
  EXPECT_THAT(Drawn<PhylogramDrawer>("(a:0.001,b:0.001);", 300, 232), Contains("0.001@-20,206"));
}

TEST(PhylogramTest, ShowsTheLengthsOfVerySimilarSequences) {
  EXPECT_THAT(Drawn<PhylogramDrawer>("((a:1e-6,b:3e-6):1e-6,c:2e-6);", 400, 232),
              IsSupersetOf({"200,0-100,0", "400,100-100,100", "200,200-0,200"}));
}

// Without lengths the leaves stand at 0 and no scale is drawn, which the missing thin pen shows.
TEST(PhylogramTest, StandsLengthsThatAreNone) {
  const std::vector<std::string> drawn = Drawn<PhylogramDrawer>("(a:0,b:0);", 400, 232);
  EXPECT_THAT(drawn, Contains("a@8,-8"));
  EXPECT_THAT(drawn, Not(Contains("thin")));
  EXPECT_THAT(Drawn<PhylogramDrawer>("(a:1e99,b:1);", 400, 232), Contains("400,200-0,200"));
  EXPECT_THAT(Drawn<PhylogramDrawer>("(a:1);", 400, 232), Contains("400,0-0,0"));
}

// Internal labels stay off here, as the settings leave them at their default.
std::vector<std::string> Picture(const std::string& description, int width, int height) {
  Tree tree;
  EXPECT_EQ(tree.Parse(description), 0);
  Tree arranged = ArrangedTree(tree, RIGHT_ORDER);
  Recording surface;
  const int labels = LabelWidth(surface, arranged);
  DrawTree(surface, arranged,
           {.width = width,
            .height = height,
            .makeDrawer = MakeDrawer<RectangleTreeDrawer>,
            .labelWidth = labels});
  return surface.drawn;
}

TEST(TreePictureTest, KeepsMarginsAndRoomForLabels) {
  // The widest label takes 60 of 400 pixels, the margins 40: the leaves end at 319.
  EXPECT_THAT(Picture("((a,bbbbbbb),c)x;", 396, 300),
              IsSupersetOf({"c@327,12", "a@327,141", "bbbbbbb@327,271"}));
  EXPECT_THAT(Picture("((a,bbbbbbb),c)x;", 396, 300), Not(Contains(testing::StartsWith("x@"))));
}

TEST(TreePictureTest, KeepsHalfOfTheRoomForTheTreeWhenLabelsTakeItAll) {
  // The labels are wider than the 100 pixels between the margins, so the tree gets 50 of them: its
  // leaves end at 69 and the label begins at 77.
  EXPECT_THAT(Picture("(a,bbbbbbbbbbbbbbb);", 140, 140), Contains("a@77,12"));
}

// Three leaves share a line of pixels.
TEST(TreePictureTest, DrawsNothingTwice) {
  // The tree is 1 pixel high, so its leaves are a third apart: 20, 20.33 and 20.67 are cut to 20,
  // and the last one stands at 21.
  EXPECT_THAT(Picture("(a,b,c,d);", 100, 42), ElementsAre("71,20-45,20", "a@79,12", "71,21-45,21",
                                                          "b@79,13", "45,20-45,21", "20,20-45,20"));
}

}  // namespace
}  // namespace ormolu
