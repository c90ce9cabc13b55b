/*
 * Runs small standard matrices through the command parser and checks the records that the set-up
 * leaves: the number of states and the ordering of each character, where its matrices and
 * frequencies start, and which models are refused. A test hands its commands to SetUp, which reads
 * the data first and then runs the commands in a block of their own. The helpers read division 0
 * from the global records, so most tests assert that SetUp succeeded before they look at them.
 */
#include "kestrel/model/standard_characters.hpp"

#include <numeric>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

// SetUp takes arguments here and so hides the hook of the test framework instead of overriding it:
// each test has to call it itself.
class StandardCharactersTest : public KestrelTest {
 protected:
  // Characters of 2, 3, 4 and 3 states.
  Status SetUp(const std::string& commands,
               const std::vector<std::string>& rows = {"ape 0000", "bat 0111", "cat 1222",
                                                       "dog 1132", "eel 0121"}) {
    if (Execute(DataBlock(rows, "datatype=standard")) != NO_ERROR) return ERROR;
    // The commands bring their own semicolons, since showparams follows after just a space.
    return Execute("begin kestrel; " + commands + " showparams; end;");
  }
  // Takes a pointer to a member, such as &StdCharacter::bsIndex, and returns that member of each
  // character in order, so that one matcher covers them all.
  template <class Field>
  static std::vector<int> ValuesOf(Field field) {
    std::vector<int> values;
    for (const StdCharacter& character : modelSettings[0].stdCharacters) {
      values.push_back(character.*field);
    }
    return values;
  }
  static const Param& Freqs() { return *modelSettings[0].stateFreq; }
};

TEST_F(StandardCharactersTest, CharactersOfOneKindShareMatricesAndEqualFrequencies) {
  ASSERT_EQ(SetUp("ctype ordered: 4; lset coding=all rates=gamma;"), NO_ERROR) << printed;
  EXPECT_THAT(ValuesOf(&StdCharacter::stateSize), ElementsAre(2, 3, 4, 3));
  EXPECT_THAT(ValuesOf(&StdCharacter::ordering),
              ElementsAre(UNORDERED, UNORDERED, UNORDERED, ORDERED));
  // Each start is the one before plus 4 times the squared number of states: 16 for two states, 36
  // for three, 64 for four. The ordered character gets matrices of its own although the second one
  // has three states too.
  EXPECT_THAT(ValuesOf(&StdCharacter::tiIndex), ElementsAre(0, 4 * 4, 4 * 13, 4 * 29));
  EXPECT_THAT(ValuesOf(&StdCharacter::bsIndex), ElementsAre(0, 2, 5, 9));
  EXPECT_EQ(modelSettings[0].numCijkParts, 0);
  constexpr KesFlt kThird = 1.0 / 3.0;
  // Equal frequencies are exact and not drawn, so they can be compared without a tolerance, and in
  // whatever chain.
  EXPECT_THAT(GetParamStdStateFreqs(Freqs(), 3, 0),
              ElementsAre(0.5, 0.5, kThird, kThird, kThird, 0.25, 0.25, 0.25, 0.25, kThird, kThird,
                          kThird));
  EXPECT_FALSE(Freqs().printParam);
}

TEST_F(StandardCharactersTest, MultistateCharactersHaveTheirOwnFrequencies) {
  ASSERT_EQ(SetUp("lset coding=all rates=gamma nbetacat=3; prset symdirihyperpr=fixed(2.0);"),
            NO_ERROR)
      << printed;
  EXPECT_THAT(ValuesOf(&StdCharacter::tiIndex),
              ElementsAre(0, 3 * 4 * 4, 3 * 4 * 4 + 4 * 9, 3 * 4 * 4 + 4 * 25));
  // Three beta categories with two frequencies each take 6 places. The others add 3, 4 and 3,
  // which makes the 16 values checked below.
  EXPECT_THAT(ValuesOf(&StdCharacter::bsIndex), ElementsAre(0, 6, 9, 13));
  // The characters with more than two states; the binary one is not among them.
  EXPECT_EQ(modelSettings[0].numCijkParts, 3);
  EXPECT_EQ(modelSettings[0].cijkSpaceSize, 2 * CijkSize(3) + CijkSize(4));
  EXPECT_TRUE(Freqs().printParam);
  EXPECT_THAT(Freqs().paramHeader,
              ElementsAre("alpha_symdir", "pi_2(0)", "pi_2(1)", "pi_2(2)", "pi_3(0)", "pi_3(1)",
                          "pi_3(2)", "pi_3(3)", "pi_4(0)", "pi_4(1)", "pi_4(2)"));
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    const std::span<const KesFlt> freqs = GetParamStdStateFreqs(Freqs(), chain, 0);
    ASSERT_EQ(freqs.size(), 16);
    EXPECT_NEAR(freqs[0] + freqs[1], 1.0, 1e-12);
    EXPECT_NEAR(freqs[0], freqs[5], 1e-6);  // the distribution is symmetric
    // The same state in the first and the second beta category: the categories are sorted by
    // rising frequency.
    EXPECT_LT(freqs[0], freqs[2]);
    for (const MultistateFreqs& character : Freqs().sympi) {
      const std::span<const KesFlt> own = freqs.subspan(character.offset, character.numStates);
      EXPECT_THAT(own, Each(testing::Gt(9e-5)));
      EXPECT_NEAR(std::accumulate(own.begin(), own.end(), 0.0), 1.0, 1e-12);
    }
  }
}

TEST_F(StandardCharactersTest, DummiesAreBinary) {
  ASSERT_EQ(
      SetUp("lset coding=variable; ctype ordered: all;", {"ape 00", "bat 11", "cat 12", "dog 03"}),
      NO_ERROR)
      << printed;
  // The data have two characters, so two of the four entries are dummies. Binary entries stay
  // unordered even under 'ctype ordered: all'.
  EXPECT_THAT(ValuesOf(&StdCharacter::stateSize), ElementsAre(2, 2, 2, 4));
  EXPECT_THAT(ValuesOf(&StdCharacter::ordering),
              ElementsAre(UNORDERED, UNORDERED, UNORDERED, ORDERED));
}

// Their entries are the same.
TEST_F(StandardCharactersTest, OrderedAndUnorderedCharactersAreDifferentPatterns) {
  ASSERT_EQ(
      SetUp("lset coding=all; ctype ordered: 1 3;", {"ape 000", "bat 111", "cat 222", "dog 000"}),
      NO_ERROR)
      << printed;
  EXPECT_THAT(ValuesOf(&StdCharacter::ordering), ElementsAre(ORDERED, UNORDERED));
  // Characters 1 and 3 are both ordered and share pattern 0. Character 2 has the same states but
  // another ordering, so it becomes pattern 1.
  EXPECT_THAT(compressedData.compCharPos, ElementsAre(0, 1, 0));
}

TEST_F(StandardCharactersTest, ConstantCharactersCountAsBinary) {
  ASSERT_EQ(SetUp("lset coding=all;", {"ape 10", "bat 00", "cat 00"}), NO_ERROR);
  // The compressed number counts from 0 and the original one from 1, so both mean the second
  // character.
  EXPECT_THAT(printed, HasSubstr("WARNING: Compressed character 1 (original character 2) of "
                                 "division 1 has less \n"));
  EXPECT_THAT(ValuesOf(&StdCharacter::stateSize), ElementsAre(2, 2));
}

struct RefusedCase {
  std::string name, commands, message;
};
class RefusedCharactersTest : public StandardCharactersTest,
                              public testing::WithParamInterface<RefusedCase> {};

TEST_P(RefusedCharactersTest, TheSetUpFails) {
  // The second character shows only the states 0, 1 and 6, yet it is refused for more than 6
  // states: the highest state counts, not how many occur.
  EXPECT_EQ(SetUp(GetParam().commands, {"ape 00", "bat 11", "cat 26"}), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
}

INSTANTIATE_TEST_SUITE_P(
    Types, RefusedCharactersTest,
    testing::Values(RefusedCase{"Irreversible", "ctype irreversible: 1;",
                                "Irreversible model not yet supported"},
                    RefusedCase{"Dollo", "ctype dollo: 1;", "Dollo model not yet supported"},
                    RefusedCase{
                        "ManyOrderedStates", "ctype ordered: 2;",
                        "Only unordered model supported for characters with more than 6 states"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
