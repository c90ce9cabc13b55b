/*
 * Reads traces and base calls from two kinds of text: a dump of tagged lines and a PHD file. For a
 * dump, each line is sorted by its tag into a Dump, FindFault judges the whole, and only then is
 * the chromatogram filled, so a refused dump leaves it untouched. PHD lines are judged one by one
 * instead, and those that aren't calls are skipped.
 */
#include "marram/loading/text_loading.hpp"

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <string_view>

#include "common/parse_number.hpp"

namespace marram {
namespace {

constexpr std::array<std::string_view, kBaseCount> kTraceTags{"DATA.9", "DATA.10", "DATA.11",
                                                              "DATA.12"};

constexpr float kHighestScore = 1e6;

// Decimal, octal after a leading 0 or hexadecimal after 0x.
std::optional<int> ParseDumpNumber(const std::string& word) {
  errno = 0;
  char* end = nullptr;
  const long value = std::strtol(word.c_str(), &end, 0);
  if (errno != 0 || *end != '\0' || value != static_cast<int>(value)) return std::nullopt;
  return static_cast<int>(value);
}

// One bad word voids the list, whereas a line without words gives an empty list, which FindFault
// reports differently.
std::optional<std::vector<int>> ReadNumbers(std::istream& words) {
  std::vector<int> numbers;
  std::string word;
  while (words >> word) {
    const auto number = ParseDumpNumber(word);
    if (!number) return std::nullopt;
    numbers.push_back(*number);
  }
  return numbers;
}

// Stops at the first character that isn't a capital: "GAnn" gives "GA".
std::string ReadCapitals(std::istream& words) {
  std::string text;
  words >> text;
  const auto end = std::ranges::find_if(text, [](char c) { return c < 'A' || c > 'Z'; });
  return {text.begin(), end};
}

struct Dump {
  std::string wheel;
  std::string bases;
  std::vector<int> locations;
  std::vector<std::vector<int>> traces;
  bool isReadable = true;  // every number is one
};

// The name and the number that a line begins with, whatever stands behind them.
std::string ReadTag(std::istream& words) {
  constexpr const char* kDigits = "0123456789";
  std::string tag;
  words >> tag;
  const std::size_t number = tag.find_first_of(kDigits);
  return tag.substr(0, tag.find_first_not_of(kDigits, number));
}

void ReadLine(const std::string& line, Dump& dump) {
  std::istringstream words(line);
  const std::string tag = ReadTag(words);
  if (tag == "FWO_.1") {
    // Each word replaces the one before, so the last on the line remains: "(char) GATC" leaves
    // "GATC".
    while (words >> dump.wheel) {
    }
  } else if (tag == "PBAS.2") {
    // A remark may stand in front of the tab.
    if (line.find('\t') != std::string::npos) words.ignore(std::ssize(line), '\t');
    dump.bases = ReadCapitals(words);
  } else if (tag == "PLOC.2" || std::ranges::count(kTraceTags, tag) > 0) {
    auto numbers = ReadNumbers(words);
    if (!numbers) {
      dump.isReadable = false;
    } else if (tag == "PLOC.2") {
      dump.locations = std::move(*numbers);
      // A negative place spoils the whole dump, just like a word that isn't a number.
      if (std::ranges::any_of(dump.locations, [](int i) { return i < 0; })) dump.isReadable = false;
    } else if (dump.traces.size() < kBaseCount) {
      dump.traces.push_back(std::move(*numbers));
    }
  }
}

// Samples are 16-bit numbers, with or without a sign.
bool IsSample(int value) { return value >= -0x8000 && value <= 0xffff; }

// Gives the first fault found, or null. The wheel must hold each base exactly once, which
// read_trace relies on when it looks up their positions.
const char* FindFault(const Dump& dump) {
  if (!std::is_permutation(dump.wheel.begin(), dump.wheel.end(), kBases.begin(), kBases.end())) {
    return "No filter wheel order";
  }
  if (!dump.isReadable || dump.traces.size() < kBaseCount) return "some data missing";
  if (std::ranges::any_of(dump.traces, [](const auto& t) { return t.empty(); })) return "no data";
  const bool isSampled = std::ranges::all_of(
      dump.traces, [](const auto& trace) { return std::ranges::all_of(trace, IsSample); });
  return isSampled ? nullptr : "some data missing";
}

}  // namespace

bool read_trace(std::istream& dump, Chromatogram& chromatogram) {
  Dump content;
  std::string line;
  while (std::getline(dump, line)) ReadLine(line, content);
  if (const char* const fault = FindFault(content)) {
    std::printf("%s\n", fault);
    return false;
  }
  std::size_t pointCount = 0;
  for (const auto& trace : content.traces) pointCount = std::max(pointCount, trace.size());
  chromatogram.baseT = content.wheel;
  for (int i = 0; i < kBaseCount; ++i) {
    // The position of each base in the wheel: in "GATC", 'A' is at 1 and 'G' at 0.
    chromatogram.order[i] = static_cast<int>(content.wheel.find(kBases[i]));
    chromatogram.trace[i] = std::move(content.traces[i]);
    // Shorter traces are filled up with zeros to the length of the longest.
    chromatogram.trace[i].resize(pointCount);
  }
  // Bases and places may differ in number; the surplus of either is dropped.
  const std::size_t callCount = std::min(content.bases.size(), content.locations.size());
  for (std::size_t i = 0; i < callCount; ++i) {
    chromatogram.CALL.push_back({content.locations[i], content.bases[i]});
  }
  return true;
}

std::vector<MrmCall> readPhredCalls(const std::string& path) {
  std::ifstream file(path);
  if (!file) {
    std::printf("Cannot open %s\n", path.c_str());
    return {};
  }
  std::vector<MrmCall> calls;
  bool isInside = false;
  for (std::string line; std::getline(file, line);) {
    if (line.find("END_DNA") != std::string::npos) break;
    if (line.find("BEGIN_DNA") != std::string::npos) {
      isInside = true;
      continue;
    }
    std::istringstream words(line);
    std::string base, quality, location;
    words >> base >> quality >> location;
    const auto score = common::ParseNumber<float>(quality);
    const auto place = common::ParseNumber<int>(location);
    // The limit on the score also rejects NaN, for which the comparison is false.
    const bool isCall = score && std::abs(*score) <= kHighestScore && place && *place >= 0;
    if (!isInside || !isCall) continue;
    MrmCall call;
    call.location = *place;
    // The base can't be empty here, since a quality was read after it. toupper needs the cast
    // because a negative char would be outside its domain.
    call.base = static_cast<char>(std::toupper(static_cast<unsigned char>(base[0])));
    call.stageQuality = *score;
    calls.push_back(call);
  }
  return calls;
}

}  // namespace marram
