#include "common/testing/x_server.hpp"

#include <gtest/gtest.h>

namespace common {
namespace {

// Any program may look for a display in between: the server must not start afresh when it leaves.
TEST(XServerTest, KeepsServingWhenItsLastClientLeaves) {
  const XServer server;
  for (int i = 0; i < 20; ++i) EXPECT_NO_THROW(const XUser visitor(server.Name())) << i;
}

}  // namespace
}  // namespace common
