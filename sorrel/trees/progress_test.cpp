/*
 * Checks the printed time and the three memory messages by capturing the screen output. The sizes
 * are set through the number of patterns alone.
 */
#include "sorrel/trees/progress.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

TEST(PrintTimeInfoTest, SplitsSecondsIntoHoursAndMinutes) {
  testing::internal::CaptureStdout();
  // The 62 minutes carry over into a third hour.
  Print_Time_Info(1000, 1000 + 2 * 3600 + 62 * 60 + 5);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::StartsWith("\n\n. Time used 3h2m5s\n\nooooo"));
}

struct MemoryCase {
  int patterns;
  bool quiet;
  std::string text;
};
class MemoryTest : public testing::TestWithParam<MemoryCase> {};

TEST_P(MemoryTest, WarnsAboutLargeAnalyses) {
  const std::unique_ptr<Run_Options> options = Make_Input();
  options->quiet = GetParam().quiet;
  const std::unique_ptr<Phylo_Tree> tree = Make_Tree(10);
  // The tree only points to the model and the options, so `options` must outlive it. The expected
  // sizes need 4 states and 4 rate classes: 272 + 816 + 192 + 3,072 bytes a pattern.
  tree->model = options->model.get();
  tree->options = options.get();
  tree->n_patterns = GetParam().patterns;
  testing::internal::CaptureStdout();
  // The case above 256 is a quiet one, since the question would wait for a key.
  Check_Memory_Amount(*tree);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), GetParam().text);
}
// 10 taxa have 17 edges, 24 of whose sides don't face a tip: 4,352 bytes a pattern, and 8,704.
INSTANTIATE_TEST_SUITE_P(
    Sizes, MemoryTest,
    testing::Values(
        MemoryCase{1000, false, "\n. This analysis requires at least 4 Mo of memory space.\n"},
        MemoryCase{30000, false,
                   "\n. WARNING: this analysis will use at least 131 Mo of memory space...\n"},
        MemoryCase{30000, true, ""},
        MemoryCase{100000, true,
                   "\n. WARNING: this analysis requires at least 435 Mo of memory space.\n"}));

}  // namespace
}  // namespace sorrel
