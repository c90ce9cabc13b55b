/*
 * Checks the closing message of a command for a sole division, for all of several and for
 * selections of one, two and three. Tokens go to activeParts directly, with parser.expecting set
 * by hand in place of the parser.
 */
#include "kestrel/model_commands/division_lists.hpp"

#include <gmock/gmock.h>

#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

// The numbers in selected count from 1, as a user types them.
struct ReportCase {
  std::string name;
  int divisions;
  std::vector<const char*> selected;
  std::string report;
};
// The list and the records are global, so the state of one case must be cleared before the next.
class ReportTargetsTest : public testing::TestWithParam<ReportCase> {
  void TearDown() override {
    characters = {};
    parser = {};
    activeParts = {};
  }
};

TEST_P(ReportTargetsTest, NamesTheDivisions) {
  characters.numCurrentDivisions = GetParam().divisions;
  // Sizes the list by the count set above; numbers beyond it would be refused.
  activeParts.Clear();
  for (const char* const number : GetParam().selected) {
    parser.expecting = Expecting(TOKEN_NUMBER);
    ASSERT_EQ(activeParts.TakeToken(number), NO_ERROR);
    // The comma takes the waiting number into the list; without it the last one would be missing
    // from the report.
    parser.expecting = Expecting(TOKEN_COMMA);
    ASSERT_EQ(activeParts.TakeToken(","), NO_ERROR);
  }
  testing::internal::CaptureStdout();
  ReportTargets("prior model", "   ");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), GetParam().report);
}
INSTANTIATE_TEST_SUITE_P(
    Selections, ReportTargetsTest,
    testing::Values(
        ReportCase{"OnlyOneThereIs", 1, {}, "   Successfully set prior model parameters\n"},
        ReportCase{"None",
                   5,
                   {},
                   "   Successfully set prior model parameters to all\n"
                   "      applicable data partitions \n"},
        ReportCase{"One",
                   5,
                   {"2"},
                   "   Successfully set prior model parameters to\n"
                   "   partition 2 (if applicable)\n"},
        ReportCase{"Two",
                   5,
                   {"2", "5"},
                   "   Successfully set prior model parameters to\n"
                   "   partitions 2 and 5 (if applicable)\n"},
        ReportCase{"Three",
                   5,
                   {"1", "2", "4"},
                   "   Successfully set prior model parameters to\n"
                   "   partitions 1, 2, and 4 (if applicable)\n"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
