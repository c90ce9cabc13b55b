/*
 * Lengths of 511, 512 and 513 lie around the buffer's limit; the second format adds six characters
 * to each.
 */
#include "common/format.hpp"

#include <gtest/gtest.h>

namespace common {
namespace {

TEST(FormatTest, KeepsTextsAroundTheBufferSizeWhole) {
  for (const std::size_t length : {0, 1, 511, 512, 513, 5000}) {
    const std::string text(length, 'x');
    EXPECT_EQ(Format("%s", text.c_str()), text);
    EXPECT_EQ(Format("<%s|%03d>", text.c_str(), 7), "<" + text + "|007>");
  }
}

}  // namespace
}  // namespace common
