/*
 * Reads Newick texts, mostly to write them back and compare, which tests reader and writer
 * together. Other tests look at the numbers of nodes and edges, at refused texts and at the
 * supports. The written text shows what reading changes: roots go, large groups are split and
 * names of groups are lost.
 */
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/newick_writer.hpp"

namespace sorrel {
namespace {

using testing::HasSubstr;

// Numbers with two decimals where the others are 0.
std::string WithoutLastZeros(std::string text) {
  for (std::size_t point = text.find('.'); point != std::string::npos;
       point = text.find('.', point + 1)) {
    // Ten decimals are written, so eight follow the two that stay: "1.0000000000" becomes "1.00",
    // but "0.0000000001" is kept whole.
    if (text.compare(point + 3, 8, "00000000") == 0) text.erase(point + 3, 8);
  }
  return text;
}

struct TreeCase {
  std::string name, text, written;
};
class NewickTest : public testing::TestWithParam<TreeCase> {};

TEST_P(NewickTest, WritesWhatItHasRead) {
  const std::unique_ptr<Phylo_Tree> tree = Read_Tree(GetParam().text);
  EXPECT_EQ(WithoutLastZeros(Write_Tree(*tree)), GetParam().written);
}
// A length of -1 comes back as 0.0000000001 and one of 1e3 as 100. The "[x]" behind a length is
// dropped.
INSTANTIATE_TEST_SUITE_P(
    Trees, NewickTest,
    testing::Values(
        TreeCase{"Plain", "((ant:0.1,bee:0.2):0.05,cat:0.3,dog:0.4)",
                 "((ant:0.10,bee:0.20):0.05,cat:0.30,dog:0.40);"},
        TreeCase{"NameWithinAName", "(giant:0.1,ant:0.2,(tant:0.3,an:0.4)ant:0.5)root",
                 "(giant:0.10,ant:0.20,(tant:0.30,an:0.40):0.50);"},
        // Both parts of the root's edge stay.
        TreeCase{"RootedAtAGroup", "((ant:1,bee:2):3,cat:4)", "(ant:1.00,bee:2.00,cat:7.00);"},
        TreeCase{"RootedAtATip", "(ant:1,(bee:2,cat:3):4)", "(bee:2.00,cat:3.00,ant:5.00);"},
        // Only the edges that the text doesn't have are short.
        TreeCase{"Star", "(a:1,b:2,c:3,d:4,e:5)",
                 "(((a:1.00,b:2.00):0.0000000001,c:3.00):0.0000000001,d:4.00,e:5.00);"},
        TreeCase{"InnerStar", "((a:1,b:2,c:3):4,d:1,e:1)",
                 "(((a:1.00,b:2.00):0.0000000001,c:3.00):4.00,d:1.00,e:1.00);"},
        TreeCase{"LongAndNegativeLengths", "(a:-1,b:1e3,c:+2[x])",
                 "(a:0.0000000001,b:100.00,c:2.00);"},
        TreeCase{"Labels", "((a#x#y:1,b:1)#z:1,c:1,d:1)",
                 "((a#x#y:1.00,b:1.00)#z:1.00,c:1.00,d:1.00);"}),
    [](const auto& test) { return test.param.name; });

TEST(NewickReaderTest, NumbersNodesAndEdgesInTheOrderOfTheText) {
  const auto tree = Read_Tree("((ant,bee),cat,dog)");
  EXPECT_FALSE(tree->has_branch_lengths);
  // Tips have the numbers 0 to 3, so 4 is the outermost group and 5 the pair. An edge has the node
  // nearer to 4 on its left.
  const std::vector<std::pair<int, int>> ends{{4, 5}, {5, 0}, {5, 1}, {4, 2}, {4, 3}};
  for (const Phylo_Edge& edge : tree->edges) {
    EXPECT_EQ(std::pair(edge.left->num, edge.rght->num), ends[edge.num]);
    // Edges get this length when the text has none, while `has_branch_lengths` stays false.
    EXPECT_EQ(edge.len, 1e-10);
  }
  EXPECT_EQ(tree->nodes[3].name, "dog");
}

TEST(NewickReaderTest, NamesTheTipsOfAText) {
  // The x behind the group names no tip.
  EXPECT_EQ(TipNamesOfText("(a:1,(d,b)x,c)"), (std::vector<std::string>{"a", "d", "b", "c"}));
}

class BadNewickTest : public testing::TestWithParam<std::string> {};

TEST_P(BadNewickTest, EndsTheRun) { EXPECT_THROW(Read_Tree(GetParam()), RunEnd); }
// "(a,b)c,d)" ends at its first ')' and so has only two tips. "(a,b,(c))" has a group of one,
// "(a,b,,c)" a tip without a name, and the last text lacks a ',' between two groups.
INSTANTIATE_TEST_SUITE_P(Texts, BadNewickTest,
                         testing::Values("", "ant", "(a,b)", "(a,b,(c))", "(a,b,c", "(a,b,(c,d)",
                                         "(a,b,,c)", "(a,b)c,d)", "(a:x,b,c)", "(a,b c,d)",
                                         "(a,(b,c)(d,e))"));

TEST(NewickWriterTest, PutsTheSupportsBehindTheirGroups) {
  const auto tree = Read_Tree("((a:1,b:1):1,c:1,d:1)");
  // Edge 0 leads to the group of a and b, the only internal edge.
  tree->edges[0].bip_score = 87;
  tree->edges[0].alrt_support = 0.25;
  tree->print_alrt_val = true;
  EXPECT_THAT(Write_Tree(*tree), HasSubstr(")0.2500000000:1"));
  // With both kinds asked for, `bip_score` is the one written.
  tree->print_boot_val = true;
  EXPECT_THAT(Write_Tree(*tree), HasSubstr(")87:1"));
}

}  // namespace
}  // namespace sorrel
