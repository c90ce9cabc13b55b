#pragma once

#include <string>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Writes a file of one line, the record's comments and its sequence. Throws the message that ends
// the program when that fails.
void VexiltoIQ(const std::string& path, const VexilRecord& record);

}  // namespace vexil
