/*
 * Tests how the coding of a division shapes its compressed data: the dummy patterns put in front,
 * and the characters left out because they contradict the coding. The fixture runs a data block,
 * overwrites coding and ordering in the global records, and then runs the analysis setup, whose
 * results the tests read from compressedData and modelSettings. One further group calls the coding
 * check directly on columns with ambiguous entries.
 */
#include "kestrel/model/dummy_characters.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Restriction sites or standard characters, whose coding the test sets.
class DummyCharactersTest : public KestrelTest {
 protected:
  // Execute comes first because it creates the divisions and characters whose coding and ordering
  // are then overwritten, and SetUpAnalysis comes last because it has to see the new values. Only
  // the output of SetUpAnalysis is returned. There must be no more codings than divisions, as the
  // index isn't checked.
  std::string SetUp(const std::vector<std::string>& rows, const std::string& format,
                    const std::vector<const char*>& codings, int ordering = UNORDERED) {
    EXPECT_EQ(Execute(DataBlock(rows, format)), NO_ERROR) << printed;
    for (std::size_t i = 0; i < codings.size(); ++i) modelParams[i].coding = codings[i];
    for (CharInfo& info : characters.charInfo) info.ordering = ordering;
    testing::internal::CaptureStdout();
    EXPECT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
    return testing::internal::GetCapturedStdout();
  }
  // The patterns as the taxa's state sets: 1 for state 0, 2 for state 1.
  static std::vector<std::string> Patterns() {
    std::vector<std::string> patterns(compressedData.compMatrixRowSize);
    // One string for each column, with the taxa in order, so a column 1011 of restriction sites
    // reads 2122.
    for (int column = 0; column < compressedData.compMatrixRowSize; ++column) {
      for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
        patterns[column] += std::to_string(compressedData.Entry(taxon, column));
      }
    }
    return patterns;
  }
};

// Character 1 is 0000, which a variable coding rules out, so it is dropped. Characters 2 and 3 are
// both 1011 and share a pattern of weight 2. Characters 4 and 5 are constant but stay under the
// coding All. Characters 6 and 7 are both 0011 and share the last pattern. The informative
// division has 10 dummies: 2 constant patterns, 4 with a single 0 and 4 with a single 1.
TEST_F(DummyCharactersTest, ComeBeforeThePatternsOfTheirDivision) {
  const std::string text = SetUp({"ape 0110100", "bat 0000100", "cat 0110111", "dog 0110111"},
                                 "datatype=mixed(restriction:1-3,restriction:4-5,restriction:6-7)",
                                 {"Variable", "All", "Informative"});
  EXPECT_THAT(Patterns(), ElementsAre("1111", "2222", "2122",          // without 0000
                                      "1111", "2222",                  // all that there are
                                      "1111", "2222",                  // the dummies
                                      "2111", "1211", "1121", "1112",  //
                                      "1222", "2122", "2212", "2221", "1122"));
  // Dummies have weight 0, as no site in the data shows them.
  EXPECT_THAT(compressedData.numSitesOfPat,
              ElementsAre(0, 0, 2, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2));
  // A dummy stems from no character and has -1; a pattern shared by several characters names the
  // first of them, such as 1 for characters 1 and 2, counted from 0.
  EXPECT_THAT(compressedData.origChar,
              ElementsAre(-1, -1, 1, 3, 4, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 5));
  // The dropped character has -1. The positions count over all divisions and include the dummies,
  // so the last two characters are at 15.
  EXPECT_THAT(compressedData.compCharPos, ElementsAre(-1, 2, 2, 3, 4, 15, 15));
  // Two of the three characters are left after the drop.
  EXPECT_EQ(modelSettings[0].numDivChars, 2);
  EXPECT_EQ(modelSettings[1].firstCompChar, 3);
  EXPECT_EQ(modelSettings[2].numDummyChars, 10);
  EXPECT_EQ(modelSettings[2].endCompCol, compressedData.compMatrixRowSize);
  EXPECT_THAT(text, HasSubstr("   Adding dummy characters (unobserved site patterns) for division "
                              "1\n   WARNING: There is one character incompatible with the "
                              "specified\n            coding bias. This character will be "
                              "excluded.\n"));
}

// One column with a single symbol for each taxon, and whether it must survive under the given
// coding and ordering.
struct CodingCase {
  std::string name, format;
  const char* coding;
  int ordering;
  std::string column;  // of the taxa
  bool isKept;
};
class CodingTest : public DummyCharactersTest, public testing::WithParamInterface<CodingCase> {};

TEST_P(CodingTest, DropsCharactersThatContradictIt) {
  std::vector<std::string> rows;
  // Each symbol of the column becomes a taxon of its own, with a second character beside it.
  for (const char state : GetParam().column) {
    // The second character fits every coding.
    const char other = "1001"[rows.size() % 4];
    rows.push_back("taxon" + std::to_string(rows.size()) + " " + state + other);
  }
  SetUp(rows, "datatype=" + GetParam().format + " missing=?", {GetParam().coding},
        GetParam().ordering);
  EXPECT_EQ(compressedData.compCharPos[0] >= 0, GetParam().isKept);
  // The second column reads 1001: two taxa in each state, so it is variable and informative and
  // has both presences and absences. If it were lost too, the removal would have hit more than the
  // tested column.
  EXPECT_GE(compressedData.compCharPos[1], 0);
}
// A missing entry may be any state, so 00?0 could be constant and isn't variable. Unordered
// characters need two states with two taxa each, which 0012 lacks. Ordered ones need a cut in the
// order with two taxa on both sides: 0012 has it between 0 and 1, while 012? has only one certain
// taxon on one side of either cut.
INSTANTIATE_TEST_SUITE_P(
    Columns, CodingTest,
    testing::Values(
        CodingCase{"ConstantButForMissing", "standard", "Variable", UNORDERED, "00?0", NO},
        CodingCase{"AllPresent", "standard", "Variable", UNORDERED, "1111", NO},
        CodingCase{"NineStates", "standard", "Variable", UNORDERED, "08?0", YES},
        CodingCase{"Singleton", "standard", "Informative", UNORDERED, "0001", NO},
        CodingCase{"TwoPairs", "standard", "Informative", UNORDERED, "0011", YES},
        CodingCase{"OnePairUnordered", "standard", "Informative", UNORDERED, "0012", NO},
        CodingCase{"OnePairOrdered", "standard", "Informative", ORDERED, "0012", YES},
        CodingCase{"AllDifferentOrdered", "standard", "Informative", ORDERED, "012?", NO},
        CodingCase{"SingletonOfRestrictionSites", "restriction", "Informative", UNORDERED, "0001",
                   NO},
        CodingCase{"AbsentOrMissing", "restriction", "Noabsencesites", UNORDERED, "00?0", NO},
        CodingCase{"PresentInOne", "restriction", "Noabsencesites", UNORDERED, "0010", YES},
        CodingCase{"AllAbsentWithoutPresence", "restriction", "Nopresencesites", UNORDERED, "0000",
                   YES},
        CodingCase{"PresentWithoutPresence", "restriction", "Nopresencesites", UNORDERED, "1111",
                   NO}),
    [](const auto& test) { return test.param.name; });

// One entry for each taxon; an entry in parentheses is a set of states, one of which is the true
// one.
struct AmbiguousCase {
  std::string name;
  std::vector<std::string> entries;
  int ordering;
  bool isInformative;
};
class AmbiguousTest : public DummyCharactersTest,
                      public testing::WithParamInterface<AmbiguousCase> {};

// A column is informative when it is so however its ambiguous entries are resolved.
TEST_P(AmbiguousTest, ResolvesSetsOfStates) {
  std::string text = "begin data;\ndimensions ntax=5 nchar=1;\nformat datatype=standard;\nmatrix\n";
  for (std::size_t i = 0; i < GetParam().entries.size(); ++i) {
    text += "taxon" + std::to_string(i) + " " + GetParam().entries[i] + "\n";
  }
  ASSERT_EQ(Execute(text + ";\nend;\n"), NO_ERROR) << printed;
  // The block has a single character, which follows the dummies of its division, so their number
  // is also its column.
  const int column = modelSettings[0].numDummyChars;
  // The ordering goes in as an argument, so the character's own setting plays no part. Five states
  // cover 0 to 4.
  const CodingType type = CheckCharCodingType(column, GetParam().ordering, 5);
  // Each case has two taxa whose entries share no state, so the column varies however the sets are
  // resolved.
  EXPECT_TRUE(type.variable);
  EXPECT_EQ(type.informative, GetParam().isInformative);
}
// With 0 0 0 1 (12) the set may be 2, leaving 1 and 2 with one taxon each. With 0 0 1 (12) (12)
// either a set is 1 and joins the taxon with 1, or both are 2. With (123) and (12) the last three
// taxa can be 1, 3 and 2. In the ordered cases, 0 1 1 1 (12) never has two taxa on both sides of a
// cut, but (12) and (34) both lie above the three zeros.
INSTANTIATE_TEST_SUITE_P(
    Columns, AmbiguousTest,
    testing::Values(AmbiguousCase{"OneMayDiffer", {"0", "0", "0", "1", "(12)"}, UNORDERED, NO},
                    AmbiguousCase{"TwoMustShare", {"0", "0", "1", "(12)", "(12)"}, UNORDERED, YES},
                    AmbiguousCase{
                        "ThreeStatesForTwo", {"0", "0", "1", "(123)", "(12)"}, UNORDERED, NO},
                    AmbiguousCase{"OneOnEachSide", {"0", "1", "1", "1", "(12)"}, ORDERED, NO},
                    AmbiguousCase{"TwoAbove", {"0", "0", "0", "(12)", "(34)"}, ORDERED, YES}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
