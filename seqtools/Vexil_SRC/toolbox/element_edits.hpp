#pragma once

#include <cstdint>
#include <string_view>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Columns outside the sequence hold the gap '-'.
char GetElem(const VexilRecord& record, std::int64_t column);

// Sets one element. The sequence grows to the column, except for a gap outside it.
void ReplaceElem(VexilRecord& record, std::int64_t column, char element);

// Inserts elements from the column on. Later ones move right; gaps fill the way to a column
// outside.
void InsertElems(VexilRecord& record, std::int64_t column, std::string_view elements);
void InsertElem(VexilRecord& record, std::int64_t column, char element);

}  // namespace vexil
