/*
 * Checks that the three seeds taken from the clock lie near the current time.
 */
#include "kestrel/program/start_up.hpp"

#include <ctime>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

using StartUpTest = KestrelTest;

TEST_F(StartUpTest, SeedsAllStreamsFromTheClock) {
  GetTimeSeed();
  for (const std::int32_t seed : {settings.globalSeed, settings.swapSeed, settings.runIDSeed}) {
    // The 60 seconds leave room for a slow run.
    EXPECT_NEAR(seed, static_cast<double>(std::time(nullptr)), 60.0);
  }
}

}  // namespace
}  // namespace kestrel
