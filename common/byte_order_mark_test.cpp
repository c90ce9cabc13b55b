#include "common/byte_order_mark.hpp"

#include <sstream>

#include <gtest/gtest.h>

namespace common {
namespace {

TEST(SkipByteOrderMarkTest, TakesTheMarkAndNothingElse) {
  // The last two begin like it: a wide letter and a text that is cut off.
  for (const std::string text : {"", "text", "\xEF\xBC\xA1", "\xEF\xBB"}) {
    for (const std::string mark : {"", "\xEF\xBB\xBF"}) {
      std::istringstream file(mark + text);
      SkipByteOrderMark(file);
      std::string rest;
      std::getline(file, rest);
      EXPECT_EQ(rest, text);
    }
  }
}

}  // namespace
}  // namespace common
