#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string_view>

namespace common {

// The number that the whole text spells, or nothing: no blanks, no rest, no overflow. One leading
// '+' is allowed.
template <class Number>
requires std::integral<Number> || std::floating_point<Number> std::optional<Number> ParseNumber(
    std::string_view text) {
  if (text.size() > 1 && text[0] == '+' && text[1] != '-' && text[1] != '+') text.remove_prefix(1);
  Number value{};
  const char* const end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, value);
  if (error != std::errc() || rest != end) return std::nullopt;
  return value;
}

}  // namespace common
