#pragma once

#include <istream>
#include <vector>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Reads every sequence of a Vardo file and returns their number.
int ReadVardotoVexil(std::istream& stream, std::vector<VexilRecord>& records);

// Reads the one sequence of a Vardo file. The result is 0 when it is empty (after a message on
// standard error), otherwise -1.
int ReadVardo(std::istream& stream, VexilRecord& record);

}  // namespace vexil
