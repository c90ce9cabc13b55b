#pragma once

#include <string>

#include "marram/base/chromatogram.hpp"
#include "marram/base/settings.hpp"

namespace marram {

// Write the files that the settings ask for, named after `baseName`. What can't be written is
// reported and makes the result false; without the sequence itself nothing further is written.
[[nodiscard]] bool write_trace(const std::string& baseName, const std::string& sequenceName,
                               const Chromatogram& chromatogram, const Settings& settings);
[[nodiscard]] bool write_out_ascii_coded(const std::string& baseName,
                                         const std::string& sequenceName,
                                         const Chromatogram& chromatogram,
                                         const Settings& settings);

// A number as one printable character, which is never '>'.
char convert2char(int value);

}  // namespace marram
