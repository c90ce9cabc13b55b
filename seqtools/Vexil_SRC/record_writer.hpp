#pragma once

#include <ostream>
#include <span>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Writes the record with all its fields, or with those whose numbers are given, in that order. The
// result is 0 when no field had anything to write.
int WriteRecord(std::ostream& stream, const VexilRecord& record);
int WriteRecord(std::ostream& stream, const VexilRecord& record, std::span<const int> fields);

}  // namespace vexil
