#pragma once

#include <cstdint>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

void SeqCopy(const VexilRecord& source, VexilRecord& destination);

// Reverses the elements of the columns first to last.
void SeqRev(VexilRecord& record, std::int64_t first, std::int64_t last);

// Complements every element in its place.
void SeqComp(VexilRecord& record);

}  // namespace vexil
