/*
 * Reduces the samples of one or more runs to means, intervals and measures of how well the runs
 * agree. GetSummary takes GetValueSummary, which pools the runs, and adds the sample sizes, which
 * need each run by itself and in its original order. RunningMoments supplies means and variances
 * in one pass. The functions for logarithms work relative to a reference that rises with the
 * values, so that exp doesn't overflow. They and the interval functions need at least one value;
 * the summaries return early when the pool is empty.
 */
#include "kestrel/base/summary_statistics.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "common/simd/pack.hpp"

namespace kestrel {
namespace {

// Covariances at greater distances say nothing about a run that is long enough.
constexpr std::size_t kMostLags = 2000;

// Mean and sum of squared deviations, value by value.
struct RunningMoments {
  KesFlt mean = 0.0;
  KesFlt squares = 0.0;
  std::size_t count = 0;

  void Add(KesFlt value) {
    // Updates without a second pass: the deviation from the old mean times that from the new one
    // is the growth of the sum of squares. After 1, the value 3 moves the mean from 1 to 2 and
    // adds 1 * 2 = 2.
    const KesFlt fromOldMean = value - mean;
    mean += fromOldMean / static_cast<KesFlt>(++count);
    squares += (value - mean) * fromOldMean;
  }
  KesFlt Variance() const { return count < 2 ? 0.0 : squares / static_cast<KesFlt>(count - 1); }
};

// Covariances at this distance and the next ones. Together they take hardly longer than one.
using Autocovariances = std::array<KesFlt, 8>;

SIMD_CLONES void AddProducts(const KesFlt* values, const KesFlt* later, std::size_t count,
                             Autocovariances& sums) {
  using Pack = common::simd::Pack<KesFlt, 4>;
  Pack first;
  Pack second;
  // Each value is multiplied by the eight values that begin at the same place in `later`. The
  // caller must make sure that later[count + 6] still exists.
  for (std::size_t i = 0; i < count; ++i) {
    const Pack value(values[i]);
    first += Pack::Load(later + i) * value;
    second += Pack::Load(later + i + 4) * value;
  }
  first.Store(sums.data());
  second.Store(sums.data() + 4);
}

Autocovariances GetAutocovariances(std::span<const KesFlt> deviations, std::size_t lag) {
  const std::size_t n = deviations.size();
  Autocovariances sums{};
  // The number of places where all eight partners exist: n - lag - 7, or 0. For n = 20 and lag = 1
  // it is 12, and place 11 reaches up to 19. The maximum keeps the unsigned subtraction from
  // wrapping around in short runs.
  const std::size_t whole = std::max(n + 1, lag + sums.size()) - lag - sums.size();
  AddProducts(deviations.data(), deviations.data() + lag, whole, sums);
  // The last places have fewer than eight partners, so the products are added one by one as far as
  // the run goes.
  for (std::size_t i = whole; i + lag < n; ++i) {
    for (std::size_t j = 0; j < sums.size() && i + lag + j < n; ++j) {
      sums[j] += deviations[i + lag + j] * deviations[i];
    }
  }
  for (std::size_t j = 0; j < sums.size() && lag + j < n; ++j) {
    // A distance of lag + j has n - lag - j products. Distances beyond the run are skipped and
    // stay 0.
    sums[j] /= static_cast<KesFlt>(n - lag - j);
  }
  return sums;
}

KesFlt SampleSizeOfRun(std::span<const KesFlt> values) {
  const std::size_t n = values.size();
  if (n < 2) return static_cast<KesFlt>(n);
  RunningMoments moments;
  for (const KesFlt value : values) moments.Add(value);
  std::vector<KesFlt> deviations;
  for (const KesFlt value : values) deviations.push_back(value - moments.mean);
  // With itself as partner the divisor is n, unlike in Variance. When all samples are equal this
  // is 0, and the result becomes 0 / 0, not a number; GetSummary relies on that.
  const KesFlt variance = GetAutocovariances(deviations, 0)[0];
  const std::size_t numLags = n >= kMostLags + 2 ? kMostLags : n - 1;
  KesFlt sum = variance;
  Autocovariances next{};
  for (std::size_t lag = 1; lag + 1 < numLags; lag += 2) {
    // Covariances come in blocks of eight, computed at lags 1, 9, 17 and so on. Lag 11 is at place
    // 2 of the block from 9. As the lag is odd, a pair never crosses two blocks.
    const std::size_t place = (lag - 1) % next.size();
    if (place == 0) next = GetAutocovariances(deviations, lag);
    const KesFlt pair = next[place] + next[place + 1];
    // The sum ends at the first pair that isn't positive. Written as a negation, the test also
    // stops at a value that is not a number.
    if (!(pair > 0.0)) break;
    sum += 2.0 * pair;
  }
  return static_cast<KesFlt>(n) * variance / sum;
}

// Log of the mean of exp(value). A sum relative to a reference that rises with the values; what
// lies too far above it is left out, and `allUsed` becomes NO.
KesFlt LogMeanExp(std::span<const KesFlt> logValues, KesFlt sign, bool& allUsed) {
  // The reference never falls, so the last value can't lie above it and is always used; numUsed is
  // therefore at least 1.
  KesFlt reference = sign * logValues.back();
  KesFlt sum = 0.0;
  std::size_t numUsed = 0;
  for (const KesFlt value : logValues) {
    const KesFlt above = sign * value - reference;
    if (above > 5000.0) {
      allUsed = NO;
      continue;
    }
    if (above > 400.0) {
      // Moves the reference to 100 below the new value and scales the old sum to match. A value of
      // 500 over reference 0 gives reference 400, the sum times exp(-400), and exp(100) for the
      // value itself.
      sum = sum * std::exp(100.0 - above) + std::exp(100.0);
      reference += above - 100.0;
    } else {
      sum += std::exp(above);
    }
    ++numUsed;
  }
  return std::log(sum / static_cast<KesFlt>(numUsed)) + reference;
}

// Place of a share of n sorted values.
std::size_t Place(KesFlt share, std::size_t n) {
  return static_cast<std::size_t>(share * static_cast<KesFlt>(n));
}

void SortIntRange(std::span<int> values, std::span<int> companion, std::ptrdiff_t first,
                  std::ptrdiff_t last, bool descending) {
  while (first < last) {
    // A copy, since the swaps may move the element it came from. Positions are signed because j
    // can end at -1, as it does for 1, 2 in ascending order, and `last` is -1 when there are no
    // values.
    const int pivot = values[(first + last) / 2];
    const auto isBefore = [descending](int a, int b) { return descending ? a > b : a < b; };
    std::ptrdiff_t i = first;
    std::ptrdiff_t j = last;
    while (i <= j) {
      while (isBefore(values[i], pivot)) ++i;
      while (isBefore(pivot, values[j])) --j;
      if (i > j) break;
      // Values equal to the pivot are swapped too. This and the choice of the pivot settle the
      // order of their companions, so another sorting method would change results.
      std::swap(values[i], values[j]);
      if (!companion.empty()) std::swap(companion[i], companion[j]);
      ++i;
      --j;
    }
    // The shorter part goes deeper, so that the depth stays small for any input.
    if (j - first < last - i) {
      SortIntRange(values, companion, first, j, descending);
      first = i;
    } else {
      SortIntRange(values, companion, i, last, descending);
      last = j;
    }
  }
}

}  // namespace

void SortKesFlt(std::span<KesFlt> values) { std::sort(values.begin(), values.end()); }

void SortInts(std::span<int> values, std::span<int> companion, bool descending) {
  SortIntRange(values, companion, 0, static_cast<std::ptrdiff_t>(values.size()) - 1, descending);
}

void MeanVariance(std::span<const KesFlt> values, KesFlt& mean, KesFlt& variance) {
  RunningMoments moments;
  for (const KesFlt value : values) moments.Add(value);
  mean = moments.mean;
  variance = moments.Variance();
}

void MeanVarianceLog(std::span<const KesFlt> logValues, KesFlt& logMean, KesFlt* logVariance) {
  KesFlt reference = logValues.back();
  RunningMoments moments;
  for (const KesFlt value : logValues) {
    const KesFlt above = value - reference;
    // The limit is lower than in LogMeanExp because the squares grow with twice the exponent. For
    // a value 300 above, the reference rises by 200, the mean shrinks by exp(-200) and the squares
    // by exp(-400).
    if (above > 200.0) {
      moments.mean *= std::exp(100.0 - above);
      moments.squares *= std::exp(-2.0 * (above - 100.0));
      reference += above - 100.0;
    }
    moments.Add(std::exp(value - reference));
  }
  // Adding the reference undoes the shift; the variance needs it twice, being made of squares.
  logMean = std::log(moments.mean) + reference;
  if (logVariance == nullptr) return;
  const KesFlt n = static_cast<KesFlt>(logValues.size());
  *logVariance = logValues.size() < 2 ? 0.0 : std::log(moments.squares / n) + 2.0 * reference;
}

Status HarmonicArithmeticMeanOnLogs(std::span<const KesFlt> logValues, KesFlt& logArithmeticMean,
                                    KesFlt& logHarmonicMean) {
  bool allUsed = YES;
  logArithmeticMean = LogMeanExp(logValues, 1.0, allUsed);
  // The harmonic mean is the reciprocal of the mean of reciprocals, so both signs turn around. One
  // flag serves both calls, and either can clear it.
  logHarmonicMean = -LogMeanExp(logValues, -1.0, allUsed);
  return allUsed ? NO_ERROR : ERROR;
}

std::vector<KesFlt> EstimatedSampleSize(const RunValues& runs) {
  std::vector<KesFlt> sizes;
  for (const std::span<const KesFlt> run : runs) sizes.push_back(SampleSizeOfRun(run));
  return sizes;
}

KesFlt PotentialScaleReduction(const RunValues& runs) {
  const KesFlt numRuns = static_cast<KesFlt>(runs.size());
  // Takes the mean of each run as a value, so its variance is the one between the runs.
  RunningMoments means;
  KesFlt within = 0.0;
  KesFlt length = 0.0;
  for (const std::span<const KesFlt> run : runs) {
    if (run.size() < 2) return -1.0;
    KesFlt mean = 0.0;
    KesFlt variance = 0.0;
    MeanVariance(run, mean, variance);
    means.Add(mean);
    within += variance / numRuns;
    length += static_cast<KesFlt>(run.size()) / numRuns;
  }
  // A fixed value that was computed from others varies in its last digits.
  const KesFlt rounding = 1e-13 * means.mean;
  // The bound is squared because it is compared with a variance. The negation also catches a
  // variance that is not a number.
  if (!(within > rounding * rounding)) return -1.0;
  // For runs 0, 2 and 4, 6 the means 1 and 5 have variance 8, and within the runs it is 2: the
  // root of 8 / 2 * 3 / 2 + 1 / 2, about 2.55.
  return std::sqrt(means.Variance() / within * (numRuns + 1.0) / numRuns + (length - 1.0) / length);
}

void LowerUpperMedian(std::span<KesFlt> values, KesFlt& lower, KesFlt& upper, KesFlt& median) {
  SortKesFlt(values);
  lower = values[Place(0.025, values.size())];
  upper = values[Place(0.975, values.size())];
  // For an even count this is the upper of the two middle values, not their mean.
  median = values[values.size() / 2];
}

void LowerUpperMedianHPD(std::span<KesFlt> values, KesFlt& lower, KesFlt& upper, KesFlt& median) {
  SortKesFlt(values);
  const std::size_t n = values.size();
  const std::size_t width = std::lround(0.95 * static_cast<KesFlt>(n));
  std::size_t best = 0;
  // Slides a window of `width` sorted values and keeps the narrowest. Among equally narrow ones
  // the lowest stays, as only a smaller span replaces it.
  for (std::size_t i = 1; i + width <= n; ++i) {
    if (values[i + width - 1] - values[i] < values[best + width - 1] - values[best]) best = i;
  }
  lower = values[best];
  upper = values[best + width - 1];
  median = values[n / 2];
}

SummaryStats GetValueSummary(const RunValues& runs, bool hpd) {
  // A copy, because the interval functions sort it, while the sample sizes still need the runs in
  // their order.
  std::vector<KesFlt> pool;
  for (const std::span<const KesFlt> run : runs) pool.insert(pool.end(), run.begin(), run.end());
  SummaryStats summary;
  if (pool.empty()) return summary;
  MeanVariance(pool, summary.mean, summary.variance);
  (hpd ? LowerUpperMedianHPD : LowerUpperMedian)(pool, summary.lower, summary.upper,
                                                 summary.median);
  if (runs.size() > 1) summary.PSRF = PotentialScaleReduction(runs);
  return summary;
}

SummaryStats GetSummary(const RunValues& runs, bool hpd) {
  SummaryStats summary = GetValueSummary(runs, hpd);
  const std::vector<KesFlt> sizes = EstimatedSampleSize(runs);
  // One run without a size makes the average not a number. So does an empty list of runs, which
  // keeps min_element below from being read at its end.
  summary.avgESS =
      std::accumulate(sizes.begin(), sizes.end(), 0.0) / static_cast<KesFlt>(sizes.size());
  // A run without a size, whose samples are all equal, is the worst of all.
  summary.minESS =
      std::isnan(summary.avgESS) ? summary.avgESS : *std::min_element(sizes.begin(), sizes.end());
  return summary;
}

SummaryStats GetIntSummary(const std::vector<std::span<const int>>& runs) {
  // Converted to KesFlt to share the functions above; the fields that compare runs or give sample
  // sizes stay 0.
  std::vector<KesFlt> pool;
  for (const std::span<const int> run : runs) pool.insert(pool.end(), run.begin(), run.end());
  SummaryStats summary;
  if (pool.empty()) return summary;
  MeanVariance(pool, summary.mean, summary.variance);
  LowerUpperMedian(pool, summary.lower, summary.upper, summary.median);
  return summary;
}

}  // namespace kestrel
