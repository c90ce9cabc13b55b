/*
 * Condenses each column of a group of records into one character. BuildColumns() collects a
 * column's elements and calls the given function for the character. The two consensus builders
 * share a summary of the column as four-bit nucleotide codes, whereas the score counts plain
 * letters itself.
 */
#include "seqtools/Vexil_SRC/toolbox/consensus_builders.hpp"

#include <algorithm>
#include <array>
#include <bit>
#include <string>
#include <string_view>

#include "seqtools/Vexil_SRC/column_builders.hpp"
#include "seqtools/Vexil_SRC/toolbox/iupac_code.hpp"
#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"

namespace vexil {
namespace {

// The nucleotides that the records have in one column.
struct ColumnCodes {
  explicit ColumnCodes(const std::string& elements) {
    for (const char element : elements) {
      // A character without a code says nothing about the nucleotide, like a gap.
      const int code = element == '-' ? 0 : std::max(Default_IUPAC_Trans(element), 0);
      ++counts[code];
      all |= static_cast<unsigned>(code);
      // One gap, unknown character or lower case letter is enough to turn the column's letter to
      // lower case.
      isDisputed = isDisputed || code == 0 || IsLowerCase(element);
    }
    // More than one bit means different bases or an ambiguous letter: A and G give 1 | 4 = 5,
    // written 'r'. An empty set counts as disputed, too.
    isDisputed = isDisputed || !std::has_single_bit(all);
  }

  char Letter(std::size_t code) const {
    const char letter = Default_DNA_Trans[code];
    return isDisputed ? letter : UpperCase(letter);
  }

  std::array<std::size_t, 16> counts{};
  unsigned all = 0;
  bool isDisputed = false;
};

char ScoreOf(const std::string& elements, std::size_t /*recordCount*/) {
  std::array<std::size_t, 4> counts{};
  std::size_t gapCount = 0;
  std::size_t total = 0;
  for (const char element : elements) {
    // Other letters, such as 'r', count neither as a base nor towards the total.
    const std::size_t base = std::string_view("ACGT").find(UpperCase(element));
    const bool isGap = element == '-' || element == 'n' || element == 'N';
    if (base != std::string_view::npos) ++counts[base];
    if (isGap) ++gapCount;
    if (isGap || base != std::string_view::npos) ++total;
  }
  if (total == 0) return '0';
  const std::size_t most = std::ranges::max(counts);
  // A, A, C scores 2 * 14 / 3 = 9, and a unanimous column 14, or E. A, A and a gap give 1 + 2 ==
  // 3, hence 15, or F.
  const std::size_t score = gapCount > 0 && gapCount + most == total ? 15 : most * 14 / total;
  return "0123456789ABCDEF"[score];
}

}  // namespace

int MakeConsensus(std::span<VexilRecord> records, VexilRecord& result, int group) {
  return BuildColumns(records, result, group,
                      [](const std::string& elements, std::size_t /*recordCount*/) {
                        const ColumnCodes column(elements);
                        return column.Letter(column.all);
                      });
}

int MajorityCons(std::span<VexilRecord> records, VexilRecord& result, int group, int percent) {
  return BuildColumns(
      records, result, group, [percent](const std::string& elements, std::size_t /*recordCount*/) {
        const ColumnCodes column(elements);
        // Keeps the division below from a zero size.
        if (elements.empty()) return '-';
        // Gaps compete as code 0. On a tie the first maximum, the lowest code, is taken.
        const auto best = std::ranges::max_element(column.counts);
        // The division rounds down: two of three are 66 percent, enough for 60 but not for 70.
        const bool hasWon = static_cast<int>(*best * 100 / elements.size()) >= percent;
        return column.Letter(hasWon ? best - column.counts.begin() : column.all);
      });
}

int MakeScore(std::span<VexilRecord> records, VexilRecord& result, int group) {
  return BuildColumns(records, result, group, ScoreOf);
}

}  // namespace vexil
