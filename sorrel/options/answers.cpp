/*
 * Turns the text of an answer into a checked value, or into nothing when it doesn't fit.
 * LeadingInt and LeadingNumber read a number at the front of the text, and the functions with a
 * range narrow their results, so a text without a number and a number out of range look the same
 * to the caller. RunName checks only the length.
 */
#include "sorrel/options/answers.hpp"

#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace sorrel {
namespace {

constexpr double kSmallestShape = 1e-10;
constexpr std::size_t kMaxRunName = 99;

std::optional<double> NumberFrom(double minimum, double maximum, const std::string& text) {
  const std::optional<double> number = LeadingNumber(text);
  return number && *number >= minimum && *number <= maximum ? number : std::nullopt;
}

}  // namespace

// "12abc" gives 12 and "abc" nothing. errno is cleared first because strtol sets it on overflow
// but never resets it.
std::optional<int> LeadingInt(const std::string& text) {
  char* rest = nullptr;
  errno = 0;
  const long number = std::strtol(text.c_str(), &rest, 10);
  if (rest == text.c_str() || errno == ERANGE || number > std::numeric_limits<int>::max() ||
      number < std::numeric_limits<int>::min()) {
    return std::nullopt;
  }
  return static_cast<int>(number);
}

std::optional<double> LeadingNumber(const std::string& text) {
  char* rest = nullptr;
  const double number = std::strtod(text.c_str(), &rest);
  // strtod also reads "inf" and "nan", and gives an infinity on overflow.
  if (rest == text.c_str() || !std::isfinite(number)) return std::nullopt;
  return number;
}

std::optional<int> PositiveInt(const std::string& text) {
  const std::optional<int> number = LeadingInt(text);
  return number && *number > 0 ? number : std::nullopt;
}

std::optional<double> PositiveNumber(const std::string& text) {
  const std::optional<double> number = LeadingNumber(text);
  return number && *number > 0.0 ? number : std::nullopt;
}

std::optional<double> Proportion(const std::string& text) { return NumberFrom(0.0, 1.0, text); }

std::optional<double> GammaShape(const std::string& text) {
  return NumberFrom(kSmallestShape, std::numeric_limits<double>::max(), text);
}

std::optional<std::string> RunName(const std::string& text) {
  return text.size() <= kMaxRunName ? std::optional(text) : std::nullopt;
}

}  // namespace sorrel
