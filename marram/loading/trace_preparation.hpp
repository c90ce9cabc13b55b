#pragma once

#include "marram/base/chromatogram.hpp"

namespace marram {

// Takes negative values for 0, finds the largest one and gives peaks that are flat at it, because
// the instrument was saturated, a rounded top. These tops rise above maxPeakGlobal, which later
// steps rely on.
void pre_process_trace(Chromatogram& chromatogram);

// Turns the traces, the stored calls and phred's calls around.
void reverse_and_complement(Chromatogram& chromatogram);

}  // namespace marram
