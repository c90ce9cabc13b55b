/*
 * Computes the share of g and c and a mean over pairs of neighbouring bases. MST first brings the
 * text to lower-case DNA, so that its letters can be turned into indices of kNeighbourValues.
 */
#include "seqtools/Vexil_SRC/toolbox/sequence_measures.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"

namespace vexil {
namespace {

// The order of these letters must match the table's rows and columns.
constexpr std::string_view kBases = "acgt";
constexpr std::array<std::array<int, 4>, 4> kNeighbourValues = {{
    // clang-format off
    //  a   c   g   t    second base
    {{ 55,  98, 58, 57}},  // a
    {{ 55,  86, 73, 58}},  // c
    {{ 87, 136, 86, 98}},  // g
    {{ 37,  87, 55, 55}},  // t
    // clang-format on
}};

}  // namespace

int GCcontent(std::string_view text) {
  if (text.empty()) return 0;
  const auto isStrong = [](char base) { return LowerCase(base) == 'g' || LowerCase(base) == 'c'; };
  // Multiplying first keeps the fraction: "GcA" gives 200 / 3 = 66. Gaps count in the length.
  return static_cast<int>(100 * std::ranges::count_if(text, isStrong) /
                          static_cast<std::ptrdiff_t>(text.size()));
}

float MST(std::string_view text) {
  std::string bases = DnaText(text);
  // Bases on both sides of a gap become neighbours: "G-C" counts as the pair gc.
  std::erase(bases, '-');
  long sum = 0;
  long pairCount = 0;
  for (std::size_t i = 1; i < bases.size(); ++i) {
    const std::size_t first = kBases.find(bases[i - 1]);
    const std::size_t second = kBases.find(bases[i]);
    // Another letter drops the pairs it belongs to: "guxac" keeps gt and ac, (98 + 98) / 2 = 98.
    if (first == std::string_view::npos || second == std::string_view::npos) continue;
    sum += kNeighbourValues[first][second];
    ++pairCount;
  }
  return static_cast<float>(static_cast<double>(sum) / static_cast<double>(pairCount));
}

}  // namespace vexil
