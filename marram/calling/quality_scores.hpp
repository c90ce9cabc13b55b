#pragma once

#include <vector>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Lowers qualities that stand out from those around them. Calls in order of location.
void smoothMRMQscores(std::vector<MrmCall>& calls);

// Turns the caller's scores into phred's scale, which depends on the instrument.
void CalibrateScores(std::vector<MrmCall>& calls, const Chromatogram& instrument,
                     bool is3700Sequencer);

// Lowers the qualities of two neighbours between which a base may be missing.
void combineWithGapScore(std::vector<MrmCall>& calls);

}  // namespace marram
