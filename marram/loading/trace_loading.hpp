#pragma once

#include <string>

#include "marram/base/chromatogram.hpp"

namespace marram {

enum class [[nodiscard]] LoadStatus{kLoaded, kNotOpened, kInconsistent};

// Fill an empty chromatogram from a file. What is wrong with the file is printed. Stored calls that
// are missing or incomplete don't make a chromatogram unusable.
LoadStatus read_abi_chrom_direct(const std::string& path, Chromatogram& chromatogram, bool verbose);
LoadStatus read_scf_chrom_direct(const std::string& path, Chromatogram& chromatogram, bool verbose);

}  // namespace marram
