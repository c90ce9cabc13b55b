#pragma once

#include <istream>
#include <string>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Fills an empty chromatogram from a text dump of an ABIF file. False, with a message, when the
// dump has no filter wheel order or no readable traces.
[[nodiscard]] bool read_trace(std::istream& dump, Chromatogram& chromatogram);

// The calls of a PHD file, with phred's quality as their stage quality. A file that can't be opened
// is reported and gives no calls.
std::vector<MrmCall> readPhredCalls(const std::string& path);

}  // namespace marram
