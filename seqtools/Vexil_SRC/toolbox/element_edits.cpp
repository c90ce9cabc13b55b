/*
 * Reads and changes single elements by column, where the column minus the record's offset is the
 * place in the string. Both kinds of edit first pad the sequence until it touches the column.
 */
#include "seqtools/Vexil_SRC/toolbox/element_edits.hpp"

#include <cstddef>

namespace vexil {
namespace {

bool Covers(const VexilRecord& record, std::int64_t column) {
  return record.offset <= column && column < record.EndColumn();
}

// Adds gaps until the column lies inside the sequence or right behind its end.
void PadTo(VexilRecord& record, std::int64_t column) {
  // An empty sequence just moves to the column and needs no gaps.
  if (record.seqlen() == 0) {
    record.offset = column;
  } else if (column < record.offset) {
    // With "CG" at 5, column 3 gives "--CG" and the offset 3.
    record.sequence.insert(0, static_cast<std::size_t>(record.offset - column), '-');
    record.offset = column;
  } else if (column > record.EndColumn()) {
    record.sequence.append(static_cast<std::size_t>(column - record.EndColumn()), '-');
  }
}

}  // namespace

char GetElem(const VexilRecord& record, std::int64_t column) {
  return Covers(record, column) ? record.sequence[column - record.offset] : '-';
}

void ReplaceElem(VexilRecord& record, std::int64_t column, char element) {
  if (element == '-' && !Covers(record, column)) return;
  PadTo(record, column);
  // After the padding, the column is either inside or right behind the end, where there is nothing
  // to overwrite.
  if (column == record.EndColumn()) {
    record.sequence.push_back(element);
  } else {
    record.sequence[column - record.offset] = element;
  }
}

void InsertElems(VexilRecord& record, std::int64_t column, std::string_view elements) {
  // Must come first, as it may change the offset used below.
  PadTo(record, column);
  record.sequence.insert(static_cast<std::size_t>(column - record.offset), elements);
}

void InsertElem(VexilRecord& record, std::int64_t column, char element) {
  InsertElems(record, column, {&element, 1});
}

}  // namespace vexil
