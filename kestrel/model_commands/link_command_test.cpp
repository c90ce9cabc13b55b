/*
 * Runs link and unlink commands on data cut into six one-column divisions and checks the numbers
 * left in links.linkTable, where divisions with the same number share a parameter. One
 * parameterised test covers the forms of a division list. The others check how numbers are given
 * out, when a note is printed and which lists are refused.
 */
#include "kestrel/model_commands/link_command.hpp"

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

struct ListCase {
  std::string name, list;
  std::vector<int> linked;  // link numbers of the six divisions
};

// The TEST_F cases use this fixture too, which googletest allows as long as they don't call
// GetParam().
class LinkCommandTest : public KestrelTest, public testing::WithParamInterface<ListCase> {
  void SetUp() override {
    const char* const format =
        "datatype=mixed(dna:1,dna:2,dna:3,dna:4,dna:5,dna:6) gap=- missing=?";
    ASSERT_EQ(Execute(DataBlock({"ape ACGTAC", "bat ACGTAC", "cat ACGTAC", "dog AGGTAA"}, format)),
              NO_ERROR)
        << printed;
  }
};

TEST_P(LinkCommandTest, ReadsDivisionLists) {
  ASSERT_EQ(Execute("link shape=" + GetParam().list + ";"), NO_ERROR) << printed;
  EXPECT_EQ(links.linkTable[PARAM_SHAPE], GetParam().linked);
}
// Listed divisions get 1 and the rest keep 0. A backward range such as 3-1 names no division, yet
// the command succeeds.
INSTANTIATE_TEST_SUITE_P(Lists, LinkCommandTest,
                         testing::Values(ListCase{"All", "(al)", {1, 1, 1, 1, 1, 1}},
                                         ListCase{"One", "(2)", {0, 1, 0, 0, 0, 0}},
                                         ListCase{"Ranges", "(1-3,5-6)", {1, 1, 1, 0, 1, 1}},
                                         ListCase{
                                             "NumberAfterRange", "(1-2,4)", {1, 1, 0, 1, 0, 0}},
                                         ListCase{"Backwards", "(3-1)", {0, 0, 0, 0, 0, 0}}),
                         [](const auto& test) { return test.param.name; });

TEST_F(LinkCommandTest, UnlinkSeparatesAndLinkJoins) {
  ASSERT_EQ(Execute("unlink theta=(all) brlens=(1,2);\nlink brlens=(2-3) bmvar=(1);"), NO_ERROR)
      << printed;
  // One running count serves all these parameters: theta ends at 8, so the link command goes on
  // with 9 and 10.
  EXPECT_THAT(links.linkTable[PARAM_POPSIZE], ElementsAre(3, 4, 5, 6, 7, 8));
  EXPECT_THAT(links.linkTable[PARAM_BRLENS], ElementsAre(1, 9, 9, 0, 0, 0));
  EXPECT_THAT(links.linkTable[PARAM_TK02VAR], ElementsAre(10, 0, 0, 0, 0, 0));
  EXPECT_EQ(Execute("unlink bmvar=(1);"), ERROR);
}

TEST_F(LinkCommandTest, UnlinkingWaitsForSeparateTrees) {
  const std::string note =
      "   NOTE: A tree has one theta. Unlinking it takes effect once the trees are separate\n";
  ASSERT_EQ(Execute("unlink theta=(1,2) shape=(all);"), NO_ERROR);
  EXPECT_THAT(printed, testing::EndsWith(note));
  // Topology is unlinked in the same command, so the trees are separate and no note is due.
  ASSERT_EQ(Execute("unlink topology=(all) theta=(all);"), NO_ERROR);
  EXPECT_EQ(printed.find("NOTE"), std::string::npos);
}

TEST_F(LinkCommandTest, RefusesDivisionsThatDoNotExist) {
  for (const char* const list : {"(7)", "(0)", "(0-2)", "(3-7)"}) {
    EXPECT_EQ(Execute(std::string("link shape=") + list + ";"), ERROR);
    EXPECT_THAT(printed, HasSubstr("   Partition delimiter is too large\n")) << list;
  }
  EXPECT_EQ(Execute("link shape=(some);"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Do not understand delimiter \"some\"\n"));
  // A refused list links nothing, not even the valid divisions 3 to 6 of (3-7).
  EXPECT_THAT(links.linkTable[PARAM_SHAPE], Each(0));
}

}  // namespace
}  // namespace kestrel
