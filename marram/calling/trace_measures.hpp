#pragma once

#include <array>
#include <span>
#include <vector>

#include "marram/base/chromatogram.hpp"

namespace marram {

// For each trace and point, how much the trace around it looks like a peak: 0 to 1.
using PeakShares = std::array<std::vector<float>, kBaseCount>;

struct MeanDeviation {
  float mean = 0;
  float deviation = 0;  // of a sample
};

// Means of the peak heights: of all peaks, and of the first, second and last third of them.
using HeightMeans = std::array<float, 4>;

// The trace that the calling works on: all four, weighted by their shares. Peaks are compared with
// a bell curve of 2 x halfWidth + 1 points.
void calcSumTrace(const Traces& traces, int halfWidth, double sigma, PeakShares& shares,
                  std::vector<float>& sum);

// 0 when one side hardly varies. Both sides have the same length.
float correlation_coefficient(std::span<const float> x, std::span<const float> y);
float correlation_coefficient_int(std::span<const int> x, std::span<const int> y);

// The correlation of the two sides' ranks.
float spearman(std::span<const float> x, std::span<const float> y);

// The correlation of the values with themselves, shifted by 0 to lags - 1 points.
std::vector<float> auto_correlation(std::span<const float> values, int lags);

// Fewer than three values are reported and have a deviation of 0.
MeanDeviation calc_mean_stddev(std::span<const float> values);

// Half a point before the first maximum that follows a minimum.
float findFirstMax(std::span<const float> values);

// How much of the signal between two neighbouring calls belongs to neither; 0.5 when it can't be
// told.
float calcDirtRatio(const std::vector<MrmCall>& calls, int index, const PeakShares& shares,
                    const Chromatogram& chromatogram);

// Marks where each trace dominates, by the height that a peak has there, and where none does.
void calcRectTrace(const HeightMeans& heights, Chromatogram& chromatogram);

// The trace with the largest value at a point, and that value.
int FindLargestTrace(const Traces& traces, int point);
int FindLargestValue(const Traces& traces, int point);

}  // namespace marram
