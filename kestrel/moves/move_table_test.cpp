/*
 * Checks the table of move kinds for consistent defaults and for the kinds it offers a parameter.
 * The fixture fills the global moveTypes before each test and empties it afterwards, so no entries
 * carry over. KindsFor filters that table by parameter id, and the second test compares the result
 * with fixed lists.
 */
#include "kestrel/moves/move_table.hpp"

#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {
namespace {

class MoveTableTest : public testing::Test {
 protected:
  MoveTableTest() { SetUpMoveTypes(); }
  ~MoveTableTest() override { moveTypes.clear(); }

  static std::multiset<std::string> KindsFor(int paramId) {
    // A multiset keeps duplicates, so a kind that is entered twice for one id fails the comparison
    // instead of merging into one.
    std::multiset<std::string> kinds;
    for (const MoveType& type : moveTypes) {
      if (std::ranges::count(type.applicableIds, paramId) > 0) kinds.insert(type.abbreviation);
    }
    return kinds;
  }
};

TEST_F(MoveTableTest, DefaultsLieWithinTheirLimits) {
  for (const MoveType& type : moveTypes) {
    for (const Tuning& tuning : type.tuning) {
      EXPECT_LE(tuning.minimum, tuning.defaultValue) << type.name;
      EXPECT_LE(tuning.defaultValue, tuning.maximum) << type.name;
    }
    // A kind has both or neither: a tuning function with a target of 0.0 fails here, as does a
    // target without a function.
    EXPECT_EQ(type.autotuneFunction != nullptr, type.targetAcceptance > 0.0) << type.name;
    // Experimental kinds are used only after the user has switched them on.
    if (type.level == USERLEVEL_DEVELOPER) {
      EXPECT_EQ(type.defaultProbability, 0.0) << type.name;
    }
  }
}

TEST_F(MoveTableTest, OffersTheKindsThatFitAParameter) {
  EXPECT_EQ(KindsFor(kTopologyConstrainedMany), (std::multiset<std::string>{"MultNNI"}));
  EXPECT_EQ(KindsFor(kParsimonyTopologyUniform), (std::multiset<std::string>{"ParsNNI"}));
  EXPECT_EQ(KindsFor(kRelaxedTopologyConstrained),
            (std::multiset<std::string>{"ExtSprClock", "ExtSsClock", "NNIClock", "ParsSPRClock"}));
  // Ny98 with a fixed first omega, an exponential third and free class frequencies.
  EXPECT_EQ(KindsFor(kOmegaNy98 + 8), (std::multiset<std::string>{"Dirichlet", "Slider"}));
  EXPECT_TRUE(KindsFor(kOmegaM10Last).empty());
  EXPECT_TRUE(KindsFor(kTratioFixed).empty());
}

}  // namespace
}  // namespace kestrel
