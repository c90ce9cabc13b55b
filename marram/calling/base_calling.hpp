#pragma once

#include <vector>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Calls the bases of a prepared chromatogram, in order of location, and leaves the summed trace and
// the rectangle traces in it. The qualities still need the instrument's calibration.
std::vector<MrmCall> baseCall(Chromatogram& chromatogram, bool verbose);

}  // namespace marram
