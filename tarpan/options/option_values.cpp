/*
 * Turns the text after an option into a checked value, or ends the run with a message that names
 * the option. Numbers pass through ReadNumber, and each reader then applies its own range; values
 * that are legal but unusual draw a warning and are still returned. Names of models and criteria
 * become their position in a list, so the order of those lists is part of the result.
 * FindBootstopCriterion is the exception that reports an unknown name to its caller instead of
 * ending the run.
 */
#include "tarpan/options/option_values.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <optional>
#include <string_view>
#include <type_traits>

#include "common/parse_number.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/data_type_names.hpp"

namespace tarpan {
namespace {

constexpr std::size_t kMaxFileNameLength = 1023;
constexpr int kRunIdTooLong = 128;  // named in the message, however long the text is
constexpr std::size_t kMaxOutgroupNameLength = 255;

// The position is what callers receive: autoFC is 0 and autoMRE_IGN is 3. New names belong at the
// end, or the existing numbers shift.
constexpr std::array<std::string_view, 4> kBootstopCriteria = {"autoFC", "autoMR", "autoMRE",
                                                               "autoMRE_IGN"};
constexpr std::array<std::string_view, 3> kMultiStateModels = {"ORDERED", "MK", "GTR"};

// There is no return after Refuse, so this relies on Refuse not coming back. The type of number
// also picks the wording of the message.
template <class Number>
Number ReadNumber(char option, const std::string& text) {
  const std::optional<Number> number = common::ParseNumber<Number>(text);
  if (number) return *number;
  Refuse("\nError: the option -%c needs %s, you specified \"%s\"\n", option,
         std::is_integral_v<Number> ? "an integer number" : "a number", text.c_str());
}

// Its place in the list, or -1.
template <std::size_t Count>
int IndexOf(const std::array<std::string_view, Count>& names, std::string_view name) {
  const auto found = std::ranges::find(names, name);
  return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

}  // namespace

int ReadInteger(char option, const std::string& text) { return ReadNumber<int>(option, text); }

int ReadCount(char option, const std::string& text) {
  const int count = ReadNumber<int>(option, text);
  if (count < 1) Refuse("\nError: the number specified via -%c must be at least 1\n", option);
  return count;
}

std::int64_t ReadSeed(char option, const std::string& text, const char* purpose) {
  const auto seed = ReadNumber<std::int64_t>(option, text);
  if (seed <= 0) {
    Refuse("%s seed specified via -%c must be greater than zero\n", purpose, option);
  }
  // The generator would return one number for ever.
  if (seed % (std::int64_t{1} << 30) == 0) {
    // Multiples of 2 to the power of 30 are refused: 1073741824 leaves remainder 0, while
    // 1073741825 leaves 1 and passes. Zero and negative seeds have already been turned away.
    Refuse("%s seed %s specified via -%c gives no random numbers, please use another one\n",
           purpose, text.c_str(), option);
  }
  return seed;
}

double ReadEpsilon(const std::string& text) {
  const auto epsilon = ReadNumber<double>('e', text);
  // The negated comparison also catches a value that is not a number, since comparing it gives
  // false. Infinity is greater than zero and needs its own test.
  if (!(epsilon > 0.0) || std::isinf(epsilon)) {
    Refuse("\nError: the likelihood epsilon specified via -e must be greater than zero\n");
  }
  return epsilon;
}

double ReadBootstopThreshold(const std::string& text) {
  const auto threshold = ReadNumber<double>('B', text);
  // Both ends are excluded, and a value that is not a number fails as well. Writing this as two
  // plain comparisons joined by "or" would let it through.
  if (!(threshold > 0.0 && threshold < 1.0)) {
    Refuse(
        "\nBootstrap threshold must be set to values between 0.0 and 1.0, you just set it to %f\n",
        threshold);
  }
  // Only a warning: 0.2 is reported and still returned, while 0.01 and 0.05 themselves count as
  // reasonable.
  if (threshold < 0.01 || threshold > 0.05) {
    std::printf(
        "\n\nWARNING, reasonable settings for Bootstopping threshold with MR-based criteria range "
        "between 0.01 and 0.05.\n"
        "You are just setting it to %f, the most reasonable empirically determined setting is 0.03 "
        "\n\n",
        threshold);
  }
  return threshold;
}

double ReadEpaThreshold(const std::string& text) {
  const auto threshold = ReadNumber<double>('G', text);
  if (!(threshold > 0.0 && threshold < 1.0)) {
    Refuse(
        "\nHeuristic EPA threshold must be set to values between 0.0 and 1.0, you just set it to "
        "%f\n",
        threshold);
  }
  if (threshold < 0.015625 || threshold > 0.5) {
    std::printf(
        "\n\nWARNING, reasonable settings for heuristic EPA threshold range between 0.015625 "
        "(1/64) and 0.5 (1/2).\n"
        "You are just setting it to %f\n\n",
        threshold);
  }
  return threshold;
}

int ReadWindowSize(const std::string& text) {
  const int size = ReadNumber<int>('W', text);
  if (size < 1) {
    Refuse("You can't use a sliding window size smaller than 1, you specified %d\n", size);
  }
  // Sizes from 11 to 499 pass silently; 10 and 500 already bring the question, but are accepted.
  if (size <= 10 || size >= 500) {
    std::printf("You specified a %s sliding window size of %d sites\n",
                size <= 10 ? "small" : "large", size);
    std::puts("Are you sure you want to do this?");
  }
  return size;
}

std::string ReadFileName(char option, const std::string& text) {
  if (text.empty()) Refuse("\nError: the option -%c needs a file name\n", option);
  if (text.size() > kMaxFileNameLength) {
    Refuse("\nError: the file name specified via -%c has more than %zu characters\n", option,
           kMaxFileNameLength);
  }
  return text;
}

std::string ReadRunId(const std::string& text) {
  if (text.empty()) Refuse("Error: please provide a string for the run id after \"-n\" \n");
  if (text.find('/') != std::string::npos) {
    Refuse("Error character %c not allowed in run ID\n", '/');
  }
  // The limit itself is too long, so 127 characters is the most that passes.
  if (text.size() >= kRunIdTooLong) {
    Refuse(
        "Error: run id after \"-n\" is too long, it has %d characters please use a shorter one\n",
        kRunIdTooLong);
  }
  return text;
}

std::vector<std::string> ReadOutgroups(const std::string& text) {
  // Starting with one empty name gives back() something to append to before the first comma. "A,B"
  // fills the first name, adds a second at the comma and fills that.
  std::vector<std::string> names(1);
  for (const char c : text) {
    if (c == ',') {
      names.emplace_back();
    } else {
      names.back() += c;
    }
  }
  for (const std::string& name : names) {
    if (name.size() <= kMaxOutgroupNameLength) continue;
    Refuse("\nError: the outgroup name %s has more than %zu characters\n", name.c_str(),
           kMaxOutgroupNameLength);
  }
  return names;
}

int ReadSecondaryModel(const std::string& text) {
  for (std::size_t i = 0; i < secondaryModelList.size(); ++i) {
    const std::string_view name = secondaryModelList[i];
    // Only the part before the first space is compared, as list entries may carry more text after
    // the name. Without a space, find returns npos and substr keeps the whole entry.
    if (name.substr(0, name.find(' ')) == text) return static_cast<int>(i);
  }
  Refuse("The secondary structure model %s you want to use does not exist, exiting .... \n",
         text.c_str());
}

int ReadMultiStateModel(const std::string& text) {
  const int model = IndexOf(kMultiStateModels, text);
  if (model >= 0) return model;
  Refuse("The multi-state model %s you want to use does not exist, exiting .... \n", text.c_str());
}

// An unknown name gives -1 here, which leaves the caller free to read the text in another way.
int FindBootstopCriterion(const std::string& text) { return IndexOf(kBootstopCriteria, text); }

}  // namespace tarpan
