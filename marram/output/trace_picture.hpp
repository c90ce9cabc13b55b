#pragma once

#include <string>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Dumps the own calls from index `first` up to `end`, with their stretch of the traces, and has the
// picture program turn the dump into a picture of the same name. What fails is reported.
[[nodiscard]] bool writeABIDump(const std::string& fileName, int first, int end,
                                const Chromatogram& chromatogram);

}  // namespace marram
