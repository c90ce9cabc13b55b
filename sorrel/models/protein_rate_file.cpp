/*
 * Reads an amino-acid model from a stream of numbers separated by white space. A small reader
 * hands out one checked number at a time, first for the exchangeabilities and then for the
 * frequencies, so the order of the calls is the file format. Input that can't be used ends the
 * run.
 */
#include "sorrel/models/protein_rate_file.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

class RateReader {
 public:
  explicit RateReader(std::FILE* stream) : stream_(stream) {}

  // The next number, which is finite and not negative.
  double Next() {
    constexpr auto isSpace = [](int character) {
      return character == ' ' || (character >= '\t' && character <= '\r');
    };
    std::string word;
    // EOF isn't white space, so this ends at the end of the file and leaves the word empty.
    int character = std::fgetc(stream_);
    while (isSpace(character)) character = std::fgetc(stream_);
    for (; character != EOF && !isSpace(character); character = std::fgetc(stream_)) {
      word += static_cast<char>(character);
    }
    // Counted before the check, so that messages number from 1; the first frequency is number 191.
    ++count_;
    const auto number = common::ParseNumber<double>(word);
    if (!number || !std::isfinite(*number) || *number < 0.0) {
      Warn_And_Exit(common::Format(
          "\n. Err: number %d of the protein rate file is '%s', but should be 0 or more\n", count_,
          word.c_str()));
    }
    return *number;
  }

 private:
  std::FILE* stream_;
  int count_ = 0;
};

}  // namespace

void Read_Qmat(std::span<double> matrix, std::span<double> freqs, std::FILE* stream) {
  RateReader reader(stream);
  double total = 0.0;
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j) {
      // Fills both halves at once. The total only serves to detect rates that are all 0.
      total += matrix[i * 20 + j] = matrix[j * 20 + i] = reader.Next();
    }
  }
  std::ranges::generate(freqs, [&reader] { return reader.Next(); });
  const double sum = std::accumulate(freqs.begin(), freqs.end(), 0.0);
  if (total == 0.0 || sum == 0.0) {
    Warn_And_Exit("\n. Err: all rates or frequencies of the protein rate file are 0\n");
  }
  // Sums this close to 1 are left as they are, while percentages, with a sum of 100, are divided
  // by it.
  if (std::abs(sum - 1.0) > 1e-6) {
    Sorrel_Printf("\n. Scaling amino-acid frequencies...\n");
    for (double& frequency : freqs) frequency /= sum;
  }
}

}  // namespace sorrel
