#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Goes through the columns of aligned records from left to right. Only the records that cover a
// column are touched there, so the whole way costs as much as there are elements.
class ColumnSweep {
 public:
  // Takes the records of a group (0: all) and cuts off the gaps at their ends.
  ColumnSweep(std::span<VexilRecord> records, int group);

  std::size_t RecordCount() const { return rows_.size(); }
  std::int64_t FirstColumn() const { return first_; }
  std::int64_t EndColumn() const { return end_; }

  // True when the records leave so many columns between them empty that an offset must be wrong.
  bool IsTooWide() const;

  // The elements of the next column, starting with the first one.
  const std::string& NextColumn();

 private:
  struct Row {
    std::string_view elements;
    std::int64_t offset;
    std::int64_t end;
  };

  std::vector<Row> rows_;      // by offset
  std::vector<Row> covering_;  // those at the present column
  std::size_t nextRow_ = 0;
  std::int64_t first_ = 0;
  std::int64_t end_ = 0;
  std::int64_t column_ = 0;
  std::string elements_;
};

}  // namespace vexil
