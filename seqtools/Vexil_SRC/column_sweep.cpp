/*
 * Sorts the trimmed records by offset and then walks along the columns, handing out the elements
 * of the records that cover each one. The rows only view the records' sequences, so the records
 * must stay unchanged until the last column is read.
 */
#include "seqtools/Vexil_SRC/column_sweep.hpp"

#include <algorithm>

#include "seqtools/Vexil_SRC/sequence_functions.hpp"

namespace vexil {

ColumnSweep::ColumnSweep(std::span<VexilRecord> records, int group) {
  for (VexilRecord& record : records) {
    if (group != 0 && record.group_number != group) continue;
    SeqNormal(record);
    rows_.push_back({record.sequence, record.offset, record.EndColumn()});
  }
  if (rows_.empty()) return;
  std::ranges::stable_sort(rows_, {}, &Row::offset);
  first_ = rows_.front().offset;
  end_ = std::ranges::max(rows_, {}, &Row::end).end;
  column_ = first_;
}

bool ColumnSweep::IsTooWide() const {
  constexpr std::int64_t kMaxEmptyColumns = 100'000'000;
  std::int64_t elementCount = 0;
  for (const Row& row : rows_) elementCount += row.end - row.offset;
  return end_ - first_ > elementCount + kMaxEmptyColumns;
}

const std::string& ColumnSweep::NextColumn() {
  for (; nextRow_ < rows_.size() && rows_[nextRow_].offset == column_; ++nextRow_) {
    covering_.push_back(rows_[nextRow_]);
  }
  // Comes after the rows are added, so that a row whose end equals its offset is dropped before it
  // is read.
  std::erase_if(covering_, [this](const Row& row) { return row.end == column_; });
  elements_.clear();
  for (const Row& row : covering_) elements_ += row.elements[column_ - row.offset];
  ++column_;
  return elements_;
}

}  // namespace vexil
