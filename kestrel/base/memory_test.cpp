/*
 * Asks for an impossible number of elements and checks the report and that the old elements
 * survive.
 */
#include "kestrel/base/memory.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kestrel {
namespace {

TEST(Memory, ReportsWhatCannotBeHad) {
  // More ints than a vector can ever hold, so the request throws instead of taking memory.
  constexpr std::size_t kTooMuch = PTRDIFF_MAX;
  std::vector<int> held = SafeMalloc<int>(3);
  EXPECT_THAT(held, testing::ElementsAre(0, 0, 0));
  testing::internal::CaptureStdout();
  EXPECT_TRUE(SafeMalloc<int>(kTooMuch).empty());
  EXPECT_EQ(SafeRealloc(held, kTooMuch), ERROR);
  EXPECT_EQ(held.size(), 3u);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::StartsWith("   Out of memory. Most probable course for the problem"));
}

}  // namespace
}  // namespace kestrel
