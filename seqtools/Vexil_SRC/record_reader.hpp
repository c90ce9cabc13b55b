#pragma once

#include <istream>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Reads the next record of a flat file: 1 when it is complete, 0 when it is damaged (after a
// message on standard error), -1 at the end of the input. An input that ends inside a record also
// sets `cutOff`.
int ReadRecord(std::istream& stream, VexilRecord& record, bool* cutOff = nullptr);

}  // namespace vexil
