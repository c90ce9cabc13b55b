/*
 * Sends constraint commands as text to Execute and checks what they leave in the global
 * constraints and modelParams records. Both suites share a fixture with five taxa and a taxon set,
 * and both define a valid constraint first. The sound commands must then add theirs at index 1
 * with the expected kind and members. The refused ones must return an error, print their message
 * and leave the count at one.
 */
#include "kestrel/data/constraint_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// Taxa a to e, and a taxon set that is called like taxon e.
class ConstraintCommandTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"a A", "b A", "c A", "d A", "e A"}) + "taxset pair = 1 2;"),
              NO_ERROR)
        << printed;
  }
  // Joins the names of the members in taxon order, so bits 0, 1 and 3 give "abd". Bits count from
  // zero, while commands count taxa from one.
  static std::string Members(const BitSet& set) {
    std::string text;
    for (int i = 0; i < taxa.numTaxa; ++i) {
      if (IsBitSet(i, set)) text += taxa.taxaNames[i];
    }
    return text;
  }
};

// The command text is put right after the name x, so it brings its own leading blank where one is
// needed. An empty two means that no second set is expected.
struct ConstraintCase {
  std::string name, command;
  int type;
  std::string one, two;
};
class SoundConstraintTest : public ConstraintCommandTest,
                            public testing::WithParamInterface<ConstraintCase> {};

TEST_P(SoundConstraintTest, IsDefined) {
  ASSERT_EQ(Execute("constraint first = 1-3; constraint x" + GetParam().command), NO_ERROR)
      << printed;
  ASSERT_EQ(constraints.numDefinedConstraints(), 2);
  EXPECT_EQ(constraints.constraintNames[1], "x");
  EXPECT_EQ(constraints.definedConstraintsType[1], GetParam().type);
  EXPECT_EQ(Members(constraints.definedConstraint[1]), GetParam().one);
  const BitSet& two = constraints.definedConstraintTwo[1];
  EXPECT_EQ(two.empty() ? "" : Members(two), GetParam().two);
  // The records kept per constraint must grow along with the constraints. The expected flags are
  // two zeros, so defining a constraint does not activate it.
  EXPECT_EQ(constraints.nodeCalibration.size(), 2);
  EXPECT_EQ(modelParams[0].activeConstraints, std::vector<int>(2));
}
// In Plain, pair gives a and b, and D finds taxon d despite its case. The dot in 3-. stands for
// the last taxon, so that range gives c, d and e. Of two kinds the later one counts. The weights
// change neither kind nor members.
INSTANTIATE_TEST_SUITE_P(
    Commands, SoundConstraintTest,
    testing::Values(
        ConstraintCase{"Plain", "= pair D;", HARD_CONSTRAINT, "abd", ""},
        ConstraintCase{"OneTaxon", " hard = 5;", HARD_CONSTRAINT, "e", ""},
        ConstraintCase{"Negative", " negative = 3-.;", NEGATIVE_CONSTRAINT, "cde", ""},
        ConstraintCase{"Partial", " partial = 1 2 : 3 e;", PARTIAL_CONSTRAINT, "ab", "ce"},
        ConstraintCase{"LastKind", " partial negative = 1 2;", NEGATIVE_CONSTRAINT, "ab", ""},
        ConstraintCase{"Weight", " 0.3 = 1 2;", HARD_CONSTRAINT, "ab", ""},
        ConstraintCase{"NegativeWeight", " - 100 = 1 2;", HARD_CONSTRAINT, "ab", ""},
        ConstraintCase{"Exponent", " partial exp(-2) = 1 2 : 3;", PARTIAL_CONSTRAINT, "ab", "c"}),
    [](const auto& test) { return test.param.name; });

struct RefusedConstraint {
  std::string name, command, message;
};
class RefusedConstraintTest : public ConstraintCommandTest,
                              public testing::WithParamInterface<RefusedConstraint> {};

TEST_P(RefusedConstraintTest, IsNotDefined) {
  // Gives UsedName a name to clash with and sets the count that a refused command must leave as it
  // is.
  ASSERT_EQ(Execute("constraint used = 1 2;"), NO_ERROR);
  EXPECT_EQ(Execute("constraint " + GetParam().command), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  EXPECT_EQ(constraints.numDefinedConstraints(), 1);
}
// USED clashes with used because names are compared without regard to case. The ranges 3-1 and 4-3
// run backwards and yield no taxa. In SecondListOfHard the colon is the twentieth character of the
// whole command, counted from one.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedConstraintTest,
    testing::Values(
        RefusedConstraint{"UsedName", "USED = 1 3;",
                          "Constraint name 'USED' has been used previously"},
        RefusedConstraint{"LongName", std::string(100, 'x') + " = 1 3;",
                          "Constraint name is too long"},
        RefusedConstraint{"UnknownKind", "x soft = 1 3;", "Do not understand soft"},
        RefusedConstraint{"UnknownTaxon", "x = 1 f;", "Could not find a taxset called f"},
        RefusedConstraint{"Empty", "x = 3-1;",
                          "This constraint does not include any taxa and will not be defined"},
        RefusedConstraint{
            "NegativeOfOne", "x negative = 5;",
            "Negative constraint should include more than one taxa. Constraint will not be "
            "defined"},
        RefusedConstraint{
            "PartialOfOne", "x partial = 5 : 1;",
            "This partial constraint include only one taxa. It is alwayes satisfied and "
            "will not be defined."},
        RefusedConstraint{"Overlap", "x partial = 1 2 : 2 3;",
                          "Two sets of taxa in partial constraint are not allowed to intersect. "
                          "Constraint will not be defined"},
        RefusedConstraint{
            "EmptySecondList", "x partial = 1 2 : 4-3;",
            "This partial constraint does not include any taxa in the second set and will "
            "not be defined"},
        RefusedConstraint{"PartialWithoutSecondList", "x partial = 1 2;",
                          "Expecting  : or - or <name> or <number> or / or \\"},
        RefusedConstraint{"SecondListOfHard", "x = 1 2 : 3;",
                          "Instead found ':' in command 'Constraint'"
                          " at position 20"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
