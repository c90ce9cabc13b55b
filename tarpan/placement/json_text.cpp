#include "tarpan/placement/json_text.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "common/format.hpp"

namespace tarpan {
namespace {

// The length of the UTF-8 character at the beginning, or 0 when there is none.
std::size_t Utf8Length(std::string_view text) {
  const auto first = static_cast<std::uint8_t>(text[0]);
  if (first < 0x80) return 1;
  const std::size_t length = first < 0xc2 ? 0 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : 4;
  if (length == 0 || first > 0xf4 || text.size() < length) return 0;
  const auto continues = [](char c) { return (static_cast<std::uint8_t>(c) & 0xc0) == 0x80; };
  if (!std::ranges::all_of(text.substr(1, length - 1), continues)) return 0;
  // Some begin too low (a shorter form exists) or too high (surrogates, or beyond the last one).
  const auto second = static_cast<std::uint8_t>(text[1]);
  const bool tooLow = (first == 0xe0 && second < 0xa0) || (first == 0xf0 && second < 0x90);
  const bool tooHigh = (first == 0xed && second > 0x9f) || (first == 0xf4 && second > 0x8f);
  return tooLow || tooHigh ? 0 : length;
}

}  // namespace

std::string JsonText(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const std::size_t length = Utf8Length(text);
    const auto first = static_cast<std::uint8_t>(text[0]);
    if (length == 0 || first < 0x20) {
      result += common::Format("\\u%04x", first);
    } else {
      if (first == '"' || first == '\\') result += '\\';
      result += text.substr(0, length);
    }
    text.remove_prefix(std::max<std::size_t>(length, 1));
  }
  return result;
}

}  // namespace tarpan
