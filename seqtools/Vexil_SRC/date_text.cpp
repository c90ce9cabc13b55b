/*
 * Turns a date text into numbers and checks their ranges. strToDate takes month, day, year, hour,
 * minute and second off the front of the text in this order and stops at the first one it can't
 * read. On a result of 0 the date may already hold some of the numbers.
 */
#include "seqtools/Vexil_SRC/date_text.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <string_view>

namespace vexil {
namespace {

constexpr std::string_view kBlanks = " \t\n\r\v\f";

void SkipBlanks(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
}

// Takes a number off the front of the text.
bool TakeNumber(std::string_view& text, int& number) {
  SkipBlanks(text);
  // std::from_chars reads a '-' but not a '+'.
  if (text.starts_with('+')) text.remove_prefix(1);
  const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  text.remove_prefix(static_cast<std::size_t>(rest - text.data()));
  return error == std::errc();
}

int DaysInMonth(const Date& date) {
  constexpr std::array kDays = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  const int year = 1900 + date.year;
  const bool isLeapYear = (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
  // The month must be 1 to 12 here, so strToDate checks it before the day.
  return date.month == 2 && isLeapYear ? 29 : kDays[date.month - 1];
}

void ApplyHalfOfDay(std::string_view text, int& hour) {
  SkipBlanks(text);
  const bool isMorning = text.starts_with("am") || text.starts_with("AM");
  const bool isAfternoon = text.starts_with("pm") || text.starts_with("PM");
  // 12 am is hour 0 and 12 pm stays 12, while 10 pm becomes 22.
  if (isMorning && hour == 12) hour = 0;
  if (isAfternoon && hour != 12) hour += 12;
}

int Refuse(const char* part, const std::string& text) {
  std::fprintf(stderr, "invalid %s %s\n", part, text.c_str());
  return 0;
}

}  // namespace

int strToDate(const std::string& text, Date& date) {
  const std::string padded = text + "   -1/-1/-1  ";  // stands for a time that is missing
  std::string_view rest = padded;
  for (int* const part :
       {&date.month, &date.day, &date.year, &date.hour, &date.minute, &date.second}) {
    if (!TakeNumber(rest, *part)) break;
    if (part == &date.second) {
      ApplyHalfOfDay(rest, date.hour);
    } else {
      // Drops the separator, whatever it is. The padding ends in blanks, so there is a character
      // to drop.
      rest.remove_prefix(1);
    }
  }
  // A file holds 2001 as 101, and that must come back as it was.
  if (date.year >= 1900) date.year -= 1900;

  // -1 is allowed, as it stands for a missing time.
  const auto isBelow = [](int value, int limit) { return value >= -1 && value < limit; };
  if (date.month < 1 || date.month > 12) return Refuse("month", text);
  if (date.day < 1 || date.day > DaysInMonth(date)) return Refuse("day", text);
  if (!isBelow(date.hour, 24) || !isBelow(date.minute, 60) || !isBelow(date.second, 60)) {
    return Refuse("time", text);
  }
  return 1;
}

}  // namespace vexil
