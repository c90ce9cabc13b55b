#pragma once

#include <string>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Writes the program's own calls in phred's format. A file that can't be written is reported.
[[nodiscard]] bool writePHDFile(const std::string& fileName, const std::string& chromatogramName,
                                const Chromatogram& chromatogram);

}  // namespace marram
