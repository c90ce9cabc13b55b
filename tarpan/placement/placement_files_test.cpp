/*
 * Checks the two kinds of text that the placement files consist of. JsonTextTest runs the escaping
 * over valid and broken byte sequences. ReferenceTextTest reads a small tree, writes it again
 * through Tree2StringClassify and compares the joined pieces with the expected Newick text.
 */
#include "tarpan/placement/placement_files.hpp"

#include <regex>

#include <gtest/gtest.h>

#include "tarpan/placement/json_text.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

struct JsonCase {
  std::string name, text, expected;
};
class JsonTextTest : public testing::TestWithParam<JsonCase> {};

TEST_P(JsonTextTest, CanStandInAJsonString) {
  EXPECT_EQ(JsonText(GetParam().text), GetParam().expected);
}
// Valid UTF-8 stays as it is. Bytes that don't form a valid character are escaped one by one, each
// as the code of its own value, so the result is valid in any case.
INSTANTIATE_TEST_SUITE_P(
    Texts, JsonTextTest,
    testing::Values(JsonCase{"Plain", "E. coli/K-12", "E. coli/K-12"},
                    JsonCase{"QuoteAndBackslash", "a\"b\\c", "a\\\"b\\\\c"},
                    JsonCase{"ControlCharacter", "a\tb\x01", "a\\u0009b\\u0001"},
                    JsonCase{"Utf8", "\u00e9\u4e2d\U0001f9ec", "\u00e9\u4e2d\U0001f9ec"},
                    JsonCase{"Latin1", "Caf\xe9", "Caf\\u00e9"},
                    JsonCase{"CutShort", "\xe4\xb8", "\\u00e4\\u00b8"},
                    JsonCase{"Surrogate", "\xed\xa0\x80", "\\u00ed\\u00a0\\u0080"},
                    JsonCase{"LongerThanNeeded", "\xe0\x80\xaf", "\\u00e0\\u0080\\u00af"}),
    [](const auto& test) { return test.param.name; });

class ReferenceTextTest : public testing::Test {
 protected:
  std::string Text(const std::string& newick, bool withQueries, bool jointLabels) {
    source.Read(newick);
    const referenceTree reference = setupBranchInfo(source.tr, true);
    // Indexed by branch: branch 1 has one query and branch 3 has two, which covers both shapes of
    // a group.
    const std::vector<std::vector<int>> queries = {{}, {0}, {}, {0, 1}, {}};
    // edgesOf stays empty because only the portable file calls it.
    const queryPlaces places = {[&](int branch) { return queries[branch]; }, {}, {0.25, 0.5}};
    std::string text;
    Tree2StringClassify(source.tr, reference, withQueries ? &places : nullptr, jointLabels,
                        [&](const std::string& piece) { text += piece; });
    // Cuts the 20 decimals down to two, so that rounding errors in the last digits don't matter.
    return std::regex_replace(text, std::regex(R"((\.\d\d)\d+)"), "$1");
  }

  TestTree source{std::vector<std::string>{"a", "b", "c", "d", "it's", "q"}};
};

TEST_F(ReferenceTextTest, HangsQueriesOnTheirBranches) {
  EXPECT_EQ(
      Text("(a,b,(c,d));", true, false),
      "(b:0.90[I0],('QUERY___it''s':0.25,(c:0.90[I2],(('QUERY___it''s':0.25,QUERY___q:0.50):0.0,"
      "d:0.45[I3]):0.45[I3]):0.45[I1]):0.45[I1],a:0.90[I4]);");
  EXPECT_EQ(Text("(a,b,(c,d));", false, true),
            "(a:0.90{0},b:0.90{1},(c:0.90{2},d:0.90{3}):0.90{4});");
}

// The branch between the pairs has label 2. Its second half gets 5, the number of branches.
TEST_F(ReferenceTextTest, NumbersBothHalvesOfABranchWithARoot) {
  EXPECT_EQ(Text("((a,b),(c,d));", false, true),
            "((a:0.90{0},b:0.90{1}):0.45{2},(c:0.90{3},d:0.90{4}):0.45{5});");
}

}  // namespace
}  // namespace tarpan
