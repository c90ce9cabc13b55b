/*
 * Builds a record with one character for each column that a group of aligned records spans.
 * BuildColumns moves a ColumnSweep on by one column per character and asks a function what stands
 * for the elements there. MakePhyloMask supplies a function that answers '1' or '0', and then
 * writes the counts of both.
 */
#include "seqtools/Vexil_SRC/column_builders.hpp"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <string>

#include "seqtools/Vexil_SRC/column_sweep.hpp"
#include "seqtools/Vexil_SRC/unique_id.hpp"
#include "seqtools/Vexil_SRC/warning.hpp"

namespace vexil {
namespace {

// Contig "c1" gives the name "c1."; without a contig the first record's name gets "cons." in
// front, unless it has it. The first record counts even when it is not in the chosen group.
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

void WriteCounts(const std::string& mask) {
  const auto ones = std::ranges::count(mask, '1');
  std::ofstream file(".phylomask", std::ios::binary);
  file << "Number of 1s in mask: " << ones << '\n'
       << "Number of 0s in mask: " << static_cast<std::ptrdiff_t>(mask.size()) - ones << "\n\n";
  file.close();
  if (!file) Warning("the counts could not be written to .phylomask");
}

}  // namespace

int BuildColumns(std::span<VexilRecord> records, VexilRecord& result, int group,
                 const ElementOf& elementOf) {
  ColumnSweep sweep(records, group);
  StartResult(records, result);
  if (sweep.RecordCount() == 0) return 0;
  // Has to come before the reserve below, or one stray offset would ask for a sequence of enormous
  // length.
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
  while (sequence.size() < columnCount)
    sequence += elementOf(sweep.NextColumn(), sweep.RecordCount());
  return 1;
}

int MakePhyloMask(std::span<VexilRecord> records, VexilRecord& result, int group,
                  const AllowedCharacters& allowed) {
  const auto isAllowed = [&allowed](char element) {
    // A char may be negative: '\xff' becomes 255 here, which is beyond the table.
    const auto code = static_cast<unsigned char>(element);
    return code < allowed.size() && allowed[code];
  };
  const auto maskOf = [&](const std::string& elements, std::size_t recordCount) {
    // The size tells whether each record covers the column; all_of alone would be true for an
    // empty one.
    const bool isCovered =
        elements.size() == recordCount && std::ranges::all_of(elements, isAllowed);
    return isCovered ? '1' : '0';
  };
  const int built = BuildColumns(records, result, group, maskOf);
  // Set only now, since BuildColumns cleans the record and names it.
  result.name = "Mask";
  result.type = "MASK";
  if (built == 1) WriteCounts(result.sequence);
  return built;
}

}  // namespace vexil
