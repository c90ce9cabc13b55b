/*
 * Checks what the output tools produce for small inputs, mostly by comparing whole texts, and for
 * the circle drawing by a few positions and strokes. Trees come from Newick text through Parsed,
 * the collection and the TREES block from string streams.
 */
#include <sstream>

#include <gmock/gmock.h>

#include "ormolu/Burlwood/drawing/testing/recording.hpp"
#include "ormolu/Burlwood/trees/testing/newick_of.hpp"
#include "ormolu/toolbox/circle_tree_drawer.hpp"
#include "ormolu/toolbox/collection_listings.hpp"
#include "ormolu/toolbox/other_writers.hpp"
#include "ormolu/toolbox/text_drawing.hpp"
#include "ormolu/toolbox/trees_block_report.hpp"

namespace ormolu {
namespace {

Tree Parsed(const std::string& description) {
  Tree tree;
  // ASSERT_EQ works only in functions that return void, so a failed parse is reported here and the
  // tree is returned all the same.
  EXPECT_EQ(tree.Parse(description), 0);
  return tree;
}

std::string DrawingOf(const Tree& tree) {
  std::ostringstream text;
  Draw(tree, text);
  return text.str();
}

TEST(TextDrawingTest, ShowsTheShape) {
  EXPECT_EQ(DrawingOf(Parsed("((A,B),C);")),
            " +- A\n"
            "+|\n"
            "|+- B\n"
            "|\n"
            "+-- C\n");
  // The label of an inner node stands in the line below its first child, so Z comes after A and Y
  // after B.
  EXPECT_EQ(DrawingOf(Parsed("(A,(B,(C,D)X)Y)Z;")),
            "+--- A\n"
            "|Z\n"
            "|+-- B\n"
            "+|Y\n"
            " |+- C\n"
            " +|X\n"
            "  +- D\n");
  EXPECT_EQ(DrawingOf(Tree()), "(No tree)\n");
}

TEST(OtherWritersTest, WriteShortNames) {
  // The last name has 35 characters and loses five. The doubled apostrophe is a single one in the
  // label and gives one underscore.
  EXPECT_EQ(NewickOf<ThorneTreeWriter>(Parsed(
                "(('O''Brien':1,Homo_sapiens:2)x:1,a2345678901234567890123456789012345:1);")),
            "((O_Brien,Homo_sapiens),a23456789012345678901234567890);");
}

TEST(OtherWritersTest, WriteXml) {
  // The end tag of R is indented like its children, because openNodes still counts R when it is
  // written.
  EXPECT_EQ(NewickOf<TreeBolicTreeWriter>(Parsed("(A,'<B&>')R;")),
            "<tree>\n"
            "<nodes>\n"
            "<node id = \"1\">\n"
            "   <label>R</label>\n"
            "   <node id = \"2\">\n"
            "      <label>A</label>\n"
            "   </node>\n"
            "   <node id = \"3\">\n"
            "      <label>&lt;B&amp;></label>\n"
            "   </node>\n"
            "   </node>\n"
            "</nodes>\n"
            "</tree>\n");
}

TEST(CircleTreeDrawerTest, PutsTheRootIntoTheMiddle) {
  Tree tree = Parsed("((a,b)x,c,d);");
  CircleTreeDrawer drawer(&tree);
  Recording surface;
  drawer.SetDC(&surface);
  drawer.CalcCoordinates();
  drawer.Draw();
  // The leaves a to d have the indexes 0 to 3, x has 4 and the root 5. Four leaves lie 90 degrees
  // apart on a circle of radius 200 around (200,200).
  const auto at = [&](int index) { return drawer.PositionOf(tree[index]); };
  EXPECT_NEAR(at(1).x, 200, 1e-9);  // b, a quarter of the circle behind a
  EXPECT_NEAR(at(1).y, 400, 1e-9);
  EXPECT_NEAR(at(4).x, 200 + 100 * std::sqrt(0.5), 1e-9);  // x, half-way out
  EXPECT_NEAR(at(5).x, 200, 1e-9);
  EXPECT_NEAR(at(5).y, 200, 1e-9);
  EXPECT_THAT(surface.drawn, testing::IsSupersetOf({"400,200-300,200", "a@408,192"}));
}

TEST(CollectionListingsTest, ListLabelsAndTrees) {
  std::istringstream file("(B,A);\n(C,(A,B));\n");
  Profile trees;
  ASSERT_TRUE(trees.ReadTrees(file));
  std::ostringstream labels;
  ShowLabelList(trees, labels);
  // The numbers follow the first appearance in the file, B, A, C, while the list is sorted by
  // label.
  EXPECT_EQ(labels.str(), "\nNumber of labels = 3\nA - 1\nB - 0\nC - 2\n\n");
  EXPECT_EQ(GetIndexOfLabel(trees, "C"), 2);
  EXPECT_EQ(MakeLabelFreqList(trees), (std::map<std::string, int>{{"A", 2}, {"B", 2}, {"C", 1}}));
  std::ostringstream drawings;
  ShowTrees(trees, drawings);
  EXPECT_THAT(drawings.str(), testing::StartsWith("+- B\n|\n+- A\n+-- C\n"));
}

TEST(TreesBlockReportTest, ListsTrees) {
  std::istringstream file(
      "; translate 1 Homo_sapiens, 2 Pan, 3 Gorilla; tree t = (1,(2,3),4);"
      " tree best_tree = [&W 1/2] (1,2); end;");
  NexusToken token(file);
  // With no taxa the table may have any number of pairs. Leaf 4 has no entry in it and so gets an
  // empty name.
  const TaxaBlock taxa;
  TreesBlock block(taxa);
  block.Read(token);
  EXPECT_EQ(GetTranslatedTreeDescription(block, 0), "('Homo_sapiens',('Pan','Gorilla'),'')");
  std::ostringstream report;
  Report(block, report);
  EXPECT_EQ(report.str(),
            "\nTREES block contains 2 trees\n"
            "\t1\tt\t(unrooted, weight = 1,default tree)\n"
            "\t2\tbest tree\t(unrooted, weight = 0.5)\n");
}

}  // namespace
}  // namespace ormolu
