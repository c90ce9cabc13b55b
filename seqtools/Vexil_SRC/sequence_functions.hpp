#pragma once

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Cuts off the gaps at both ends; the remaining elements keep their columns.
void SeqNormal(VexilRecord& record);

}  // namespace vexil
