#include "common/byte_order_mark.hpp"

#include <cstdio>
#include <iterator>
#include <sstream>
#include <string>

#include <gtest/gtest.h>

namespace common {
namespace {

std::string Rest(std::istringstream file) {
  SkipByteOrderMark(file);
  return std::string(std::istreambuf_iterator<char>(file), {});
}

std::string RestOfFile(const std::string& text) {
  std::FILE* const file = std::tmpfile();
  std::fputs(text.c_str(), file);
  std::rewind(file);
  SkipByteOrderMark(file);
  std::string rest(text.size(), '\0');
  rest.resize(std::fread(rest.data(), 1, rest.size(), file));
  std::fclose(file);
  return rest;
}

TEST(SkipByteOrderMarkTest, TakesTheMarkAndNothingElse) {
  // The last two begin like it: a wide letter and a text that is cut off.
  for (const std::string text : {"", "text", "\xEF\xBC\xA1", "\xEF\xBB"}) {
    for (const std::string mark : {"", "\xEF\xBB\xBF"}) {
      EXPECT_EQ(Rest(std::istringstream(mark + text)), text);
      EXPECT_EQ(RestOfFile(mark + text), text);
    }
  }
}

}  // namespace
}  // namespace common
