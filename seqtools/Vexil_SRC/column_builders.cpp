#include "seqtools/Vexil_SRC/column_builders.hpp"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <fstream>
#include <string>

#include "seqtools/Vexil_SRC/column_sweep.hpp"
#include "seqtools/Vexil_SRC/iupac_code.hpp"
#include "seqtools/Vexil_SRC/letter_case.hpp"
#include "seqtools/Vexil_SRC/unique_id.hpp"
#include "seqtools/Vexil_SRC/warning.hpp"

namespace vexil {
namespace {

// Fills the result with what `elementOf` makes of each column.
template <class ElementOf>
int BuildColumns(ColumnSweep& sweep, VexilRecord& result, ElementOf elementOf) {
  if (sweep.RecordCount() == 0) return 0;
  if (sweep.IsTooWide()) {
    std::fprintf(stderr, "The records lie too far apart: they span the columns %lld to %lld.\n",
                 static_cast<long long>(sweep.FirstColumn()),
                 static_cast<long long>(sweep.EndColumn() - 1));
    return 0;
  }
  result.offset = sweep.FirstColumn();
  result.hasSequence = true;
  std::string& sequence = result.sequence;
  const std::size_t columnCount = static_cast<std::size_t>(sweep.EndColumn() - sweep.FirstColumn());
  sequence.reserve(columnCount);
  while (sequence.size() < columnCount) sequence += elementOf(sweep.NextColumn());
  return 1;
}

void StartResult(std::span<const VexilRecord> records, VexilRecord& result) {
  CleanRecord(result);
  if (records.empty()) return;
  const VexilRecord& first = records.front();
  if (!first.contig.empty()) {
    result.name = first.contig + '.';
  } else if (first.name.starts_with("cons.")) {
    result.name = first.name;
  } else {
    result.name = ("cons." + first.name).substr(0, kMaxNameLength);
  }
  result.sequence_id = uniqueID();
  result.contig = first.contig;
}

// The nucleotides that the records have in one column.
struct ColumnCodes {
  explicit ColumnCodes(const std::string& elements) {
    for (const char element : elements) {
      // A character without a code says nothing about the nucleotide, like a gap.
      const int code = element == '-' ? 0 : std::max(Default_IUPAC_Trans(element), 0);
      ++counts[code];
      all |= static_cast<unsigned>(code);
      isDisputed = isDisputed || code == 0 || IsLowerCase(element);
    }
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

char ScoreOf(const std::string& elements) {
  std::array<std::size_t, 4> counts{};
  std::size_t gapCount = 0;
  std::size_t total = 0;
  for (const char element : elements) {
    const std::size_t base = std::string_view("ACGT").find(UpperCase(element));
    const bool isGap = element == '-' || element == 'n' || element == 'N';
    if (base != std::string_view::npos) ++counts[base];
    if (isGap) ++gapCount;
    if (isGap || base != std::string_view::npos) ++total;
  }
  if (total == 0) return '0';
  const std::size_t most = std::ranges::max(counts);
  const std::size_t score = gapCount > 0 && gapCount + most == total ? 15 : most * 14 / total;
  return "0123456789ABCDEF"[score];
}

void WriteCounts(const std::string& mask) {
  const auto ones = std::ranges::count(mask, '1');
  std::ofstream file(".phylomask", std::ios::binary);
  file << "Number of 1s in mask: " << ones << '\n'
       << "Number of 0s in mask: " << static_cast<std::ptrdiff_t>(mask.size()) - ones << "\n\n";
  file.close();
  if (!file) Warning("the counts could not be written to .phylomask");
}

}  // namespace

int MakeConsensus(std::span<VexilRecord> records, VexilRecord& result, int group) {
  ColumnSweep sweep(records, group);
  StartResult(records, result);
  return BuildColumns(sweep, result, [](const std::string& elements) {
    const ColumnCodes column(elements);
    return column.Letter(column.all);
  });
}

int MajorityCons(std::span<VexilRecord> records, VexilRecord& result, int group, int percent) {
  ColumnSweep sweep(records, group);
  StartResult(records, result);
  return BuildColumns(sweep, result, [percent](const std::string& elements) {
    const ColumnCodes column(elements);
    if (elements.empty()) return '-';
    const auto best = std::ranges::max_element(column.counts);
    const bool hasWon = static_cast<int>(*best * 100 / elements.size()) >= percent;
    return column.Letter(hasWon ? best - column.counts.begin() : column.all);
  });
}

int MakeScore(std::span<VexilRecord> records, VexilRecord& result, int group) {
  ColumnSweep sweep(records, group);
  StartResult(records, result);
  return BuildColumns(sweep, result, ScoreOf);
}

int MakePhyloMask(std::span<VexilRecord> records, VexilRecord& result, int group,
                  const AllowedCharacters& allowed) {
  ColumnSweep sweep(records, group);
  StartResult(records, result);
  result.name = "Mask";
  result.type = "MASK";
  const auto isAllowed = [&allowed](char element) {
    const auto code = static_cast<unsigned char>(element);
    return code < allowed.size() && allowed[code];
  };
  const int built = BuildColumns(sweep, result, [&](const std::string& elements) {
    const bool isCovered =
        elements.size() == sweep.RecordCount() && std::ranges::all_of(elements, isAllowed);
    return isCovered ? '1' : '0';
  });
  if (built == 1) WriteCounts(result.sequence);
  return built;
}

}  // namespace vexil
