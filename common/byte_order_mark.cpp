/*
 * Both overloads take the mark's bytes one at a time while they match; at the first mismatch they
 * give back what they took, so the caller reads the text from its start.
 */
#include "common/byte_order_mark.hpp"

#include <string_view>

namespace common {
namespace {

constexpr std::string_view kMark = "\xEF\xBB\xBF";

}  // namespace

void SkipByteOrderMark(std::istream& file) {
  std::size_t taken = 0;
  while (taken < kMark.size() && file.peek() == static_cast<unsigned char>(kMark[taken])) {
    file.get();
    ++taken;
  }
  if (taken == kMark.size()) return;
  // unget first clears the end-of-file flag, which peek sets when the text stops inside the mark.
  for (; taken > 0; --taken) file.unget();
}

void SkipByteOrderMark(std::FILE* file) {
  std::size_t taken = 0;
  int character = std::fgetc(file);
  while (character == static_cast<unsigned char>(kMark[taken])) {
    if (++taken == kMark.size()) return;
    character = std::fgetc(file);
  }
  std::ungetc(character, file);
  for (; taken > 0; --taken) std::ungetc(static_cast<unsigned char>(kMark[taken - 1]), file);
}

}  // namespace common
