/*
 * Runs small trees of six taxa through DoesTreeSatisfyConstraints, each with a single negative or
 * partial constraint. The taxa must be defined before the constraint, and the constraint before
 * the tree is tied to it.
 */
#include "kestrel/model/constraint_tests.hpp"

#include <string>

#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

struct ConstraintCase {
  std::string name, tree;
  ConstraintType type;
  std::vector<int> one, two;
  bool isSatisfied;
};

class ConstraintTestsTest : public ConstraintsTest,
                            public testing::WithParamInterface<ConstraintCase> {};

TEST_P(ConstraintTestsTest, LooksForABranch) {
  DefineTaxa(6);
  Define(GetParam().type, GetParam().one, GetParam().two);
  const TreePtr tree = TreeFrom(GetParam().tree);
  Constrain(*tree);
  EXPECT_EQ(DoesTreeSatisfyConstraints(*tree), GetParam().isSatisfied);
}

const char* const kRooted = "(((1,2),3),((4,5),6))";
// Taxon 1 is the outgroup, so {1, 2, 3} is no clade here; the branch to ((4,5),6) still sets these
// three apart, which breaks the negative constraint.
const char* const kUnrooted = "((2,3),((4,5),6),1)";
// In the rooted tree, the smallest clade with 1 and 3 also holds 2: that fails OneInside, but not
// Separated, where 2 is in neither set.
INSTANTIATE_TEST_SUITE_P(
    Trees, ConstraintTestsTest,
    testing::Values(
        ConstraintCase{"ThreeTogether", kRooted, NEGATIVE_CONSTRAINT, {1, 2, 3}, {}, NO},
        ConstraintCase{"ThreeApart", kRooted, NEGATIVE_CONSTRAINT, {1, 2, 4}, {}, YES},
        ConstraintCase{
            "TogetherWithTheOutgroup", kUnrooted, NEGATIVE_CONSTRAINT, {1, 2, 3}, {}, NO},
        ConstraintCase{"Separated", kRooted, PARTIAL_CONSTRAINT, {1, 3}, {4, 6}, YES},
        ConstraintCase{"OneInside", kRooted, PARTIAL_CONSTRAINT, {1, 3}, {2, 6}, NO},
        // An unrooted branch separates the second set as well as the first.
        ConstraintCase{"SecondSetTogether", kUnrooted, PARTIAL_CONSTRAINT, {1, 2, 6}, {4, 5}, YES},
        ConstraintCase{"Mixed", kUnrooted, PARTIAL_CONSTRAINT, {2, 4}, {3, 5}, NO}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
