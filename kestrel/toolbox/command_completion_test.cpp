/*
 * Checks that completion ignores case, keeps to the first word of a line and yields nothing for an
 * unknown prefix, with matches in the expected order.
 */
#include "kestrel/toolbox/command_completion.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/command_table.hpp"

namespace kestrel {
namespace {

TEST(CommandCompletion, OffersCommandsForTheFirstWord) {
  SetUpParms();
  EXPECT_THAT(readline_completion("SUM", 0), testing::ElementsAre("Sump", "Sumss", "Sumt"));
  EXPECT_THAT(readline_completion("sum", 4), testing::IsEmpty());
  EXPECT_THAT(readline_completion("frob", 0), testing::IsEmpty());
}

}  // namespace
}  // namespace kestrel
