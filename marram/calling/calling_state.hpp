#pragma once

#include <vector>

#include "marram/base/chromatogram.hpp"
#include "marram/calling/trace_measures.hpp"

namespace marram {

// What the steps of the base calling hand on.
struct CallingState {
  Chromatogram& chromatogram;
  PeakShares shares{};
  std::vector<MrmCall> calls{};  // in order of location
  MeanDeviation spacing{};       // of the peaks, over the whole trace
  HeightMeans heights{};
  float largestQuality = -1000;

  float Height(const MrmCall& call) const { return chromatogram.trace_of_sum[call.location]; }
};

}  // namespace marram
