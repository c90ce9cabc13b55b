/*
 * Runs ctype commands on a mixed matrix and compares the return status, the exact printed text and
 * the orderings left in characters.charInfo. Each case first defines a character set called dollo
 * and makes character 1 irreversible. That known start shows whether a refused command leaves the
 * orderings alone and whether a sound one changes just the characters it names.
 */
#include "kestrel/data/ctype_command.hpp"

#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

// Characters 1 to 3 are standard, 4 and 5 are nucleotides.
class CtypeTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"a 012AC", "b 120AC", "c 201AC"},
                                "datatype=mixed(standard:1-3,dna:4-5)")),
              NO_ERROR)
        << printed;
  }
};

// Here printed is the full output of the tested command, not a part of it, and orderings lists
// characters 1 to 3 in order.
struct CtypeCase {
  std::string name, command;
  Status status;
  std::string printed;
  std::vector<int> orderings;  // of the standard characters
};
class CtypeCommandTest : public CtypeTest, public testing::WithParamInterface<CtypeCase> {};

TEST_P(CtypeCommandTest, SetsTheOrderOfStandardCharacters) {
  // After this line the orderings are irreversible, unordered, unordered, which the refused cases
  // expect to find again. The set named dollo contains character 2 and competes with the ordering
  // of the same name.
  EXPECT_EQ(Execute("charset dollo = 2; ctype irr: 1;"), NO_ERROR);
  EXPECT_EQ(Execute("ctype " + GetParam().command), GetParam().status);
  // The text of the setup command is not expected here, so printed must hold the output of the
  // latest Execute alone.
  EXPECT_EQ(printed, GetParam().printed);
  std::vector<int> orderings;
  for (int i = 0; i < 3; ++i) orderings.push_back(characters.charInfo[i].ordering);
  EXPECT_EQ(orderings, GetParam().orderings);
  // Index 3 is character 4, a nucleotide, which must stay unordered whatever the command asks for.
  EXPECT_EQ(characters.charInfo[3].ordering, UNORDERED);
}
// AllAfterRange has two nucleotides but expects their message once, and a count of 3. In Unordered
// the nucleotides take part, so the count is 5. SetLikeAnOrdering changes character 2 through the
// set, not the ordering. TwoOrderings fails only after its first ordering was announced, so both
// lines are printed, yet no character changes because orderings are applied at the end of a
// command.
INSTANTIATE_TEST_SUITE_P(
    Commands, CtypeCommandTest,
    testing::Values(CtypeCase{"AllAfterRange",
                              "o: 1-2 all;",
                              NO_ERROR,
                              "   Setting characters to o\n"
                              "   Ctype not applied to DNA states which must be unordered\n"
                              "   Ctype was applied to 3 standard characters\n",
                              {ORDERED, ORDERED, ORDERED}},
                    CtypeCase{"OnlyNucleotides",
                              "Dollo: 4 5;",
                              NO_ERROR,
                              "   Setting characters to Dollo\n"
                              "   Ctype not applied to DNA states which must be unordered\n"
                              "   No standard characters found to apply ctype to\n",
                              {IRREVERSIBLE, UNORDERED, UNORDERED}},
                    CtypeCase{"Unordered",
                              "unord: all;",
                              NO_ERROR,
                              "   Setting characters to unord\n"
                              "   Ctype was applied to 5 standard characters\n",
                              {UNORDERED, UNORDERED, UNORDERED}},
                    CtypeCase{"SetLikeAnOrdering",
                              "ordered: DOLLO;",
                              NO_ERROR,
                              "   Setting characters to ordered\n"
                              "   Ctype was applied to 1 standard characters\n",
                              {IRREVERSIBLE, ORDERED, UNORDERED}},
                    CtypeCase{
                        "TwoOrderings",
                        "ordered: 1 unordered;",
                        ERROR,
                        "   Setting characters to ordered\n"
                        "   You cannot specify more than one ordering with a single use of ctype\n",
                        {IRREVERSIBLE, UNORDERED, UNORDERED}},
                    CtypeCase{"AllIsWrittenInFull",
                              "ordered: al;",
                              ERROR,
                              "   Setting characters to ordered\n"
                              "   Could not find a character set called al\n",
                              {IRREVERSIBLE, UNORDERED, UNORDERED}},
                    CtypeCase{"UnknownOrdering",
                              "sideways: 1;",
                              ERROR,
                              "   Do not understand delimiter \"sideways\"\n",
                              {IRREVERSIBLE, UNORDERED, UNORDERED}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
