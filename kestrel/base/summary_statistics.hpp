#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The samples of one quantity, one span for each run.
using RunValues = std::vector<std::span<const KesFlt>>;

struct SummaryStats {
  KesFlt mean = 0.0;
  KesFlt median = 0.0;
  KesFlt lower = 0.0;  // bounds of the 95% interval
  KesFlt upper = 0.0;
  KesFlt variance = 0.0;
  KesFlt PSRF = 0.0;    // only with several runs
  KesFlt avgESS = 0.0;  // over the runs
  KesFlt minESS = 0.0;
};

void SortKesFlt(std::span<KesFlt> values);  // ascending
// Sorts ascending, or descending; a companion of the same length is rearranged alike, an empty one
// is left alone. Not stable: the order of equal values is part of the result.
void SortInts(std::span<int> values, std::span<int> companion, bool descending);

// Divisor n - 1; the variance of fewer than two values is 0.
void MeanVariance(std::span<const KesFlt> values, KesFlt& mean, KesFlt& variance);
// Logarithms of mean and variance (divisor n) of values given as logarithms.
void MeanVarianceLog(std::span<const KesFlt> logValues, KesFlt& logMean, KesFlt* logVariance);
// ERROR when values were too extreme and are left out; the means then hold for the others.
Status HarmonicArithmeticMeanOnLogs(std::span<const KesFlt> logValues, KesFlt& logArithmeticMean,
                                    KesFlt& logHarmonicMean);

std::vector<KesFlt> EstimatedSampleSize(const RunValues& runs);  // one for each run
KesFlt PotentialScaleReduction(const RunValues& runs);           // -1 when undefined

// Sort the values; the interval holds 95% of them, with equal tails or as short as possible.
void LowerUpperMedian(std::span<KesFlt> values, KesFlt& lower, KesFlt& upper, KesFlt& median);
void LowerUpperMedianHPD(std::span<KesFlt> values, KesFlt& lower, KesFlt& upper, KesFlt& median);

SummaryStats GetSummary(const RunValues& runs, bool hpd);
// Without the effective sample sizes, which take longer than all else.
SummaryStats GetValueSummary(const RunValues& runs, bool hpd);
// Mean, variance, equal-tail interval and median only.
SummaryStats GetIntSummary(const std::vector<std::span<const int>>& runs);

}  // namespace kestrel
