/*
 * Supplies the measurements on traces and calls that the calling steps build on: shape shares and
 * the summed trace, correlations, mean and deviation, the dirt between two calls, and the
 * rectangle trace. The dirt ratio and the rectangles read the summed trace, so it has to be filled
 * before them. The correlations rest on one set of sums and give 0 where a series is flat.
 */
#include "marram/calling/trace_measures.hpp"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <numeric>

namespace marram {
namespace {

// Gives 2 * halfWidth + 1 values. A correlation ignores scale, so the constant divisor does not
// alter the shares.
std::vector<float> MakeBell(int halfWidth, double sigma) {
  std::vector<float> bell;
  for (int k = -halfWidth; k <= halfWidth; ++k) {
    const double height = std::exp(-k * k / (2 * sigma * sigma));
    bell.push_back(static_cast<float>(height / (sigma * std::sqrt(2 * std::numbers::pi))));
  }
  return bell;
}

// The sums that both correlations are made of, in the numbers' own precision.
template <class Number>
struct Moments {
  float count = 0;
  Number x = 0, y = 0, xx = 0, yy = 0, xy = 0;

  Moments(std::span<const Number> first, std::span<const Number> second)
      : count(static_cast<float>(first.size())) {
    // The second series must be at least as long as the first, whose size sets the count.
    for (std::size_t i = 0; i < first.size(); ++i) {
      x += first[i];
      y += second[i];
      xx += first[i] * first[i];
      yy += second[i] * second[i];
      xy += first[i] * second[i];
    }
  }
};

std::vector<int> RankValues(std::span<const float> values) {
  std::vector<int> places(values.size());
  std::iota(places.begin(), places.end(), 0);
  // Equal values get different ranks, in order of position: 5, 3, 5 is ranked 1, 0, 2.
  std::ranges::stable_sort(places, {}, [values](int place) { return values[place]; });
  std::vector<int> ranks(values.size());
  for (std::size_t i = 0; i < places.size(); ++i) ranks[places[i]] = static_cast<int>(i);
  return ranks;
}

}  // namespace

void calcSumTrace(const Traces& traces, int halfWidth, double sigma, PeakShares& shares,
                  std::vector<float>& sum) {
  const std::vector<float> bell = MakeBell(halfWidth, sigma);
  const auto pointCount = static_cast<int>(traces[0].size());
  std::vector<double> powers(traces[0].size());
  for (int k = 0; k < kBaseCount; ++k) {
    const std::vector<float> values(traces[k].begin(), traces[k].end());
    shares[k].assign(values.size(), 0);
    // The window must fit inside the trace, so halfWidth points at each end keep a share and a sum
    // of 0.
    for (int i = halfWidth; i < pointCount - halfWidth; ++i) {
      const std::span<const float> window(&values[i - halfWidth], bell.size());
      // Maps the correlation from -1..1 to 0..1. A flat window has a correlation of 0 and so a
      // share of 0.5.
      shares[k][i] = (correlation_coefficient(window, bell) + 1) / 2;
      const double weighted = double{shares[k][i]} * values[i];
      // The fourth root of the summed fourth powers stays close to the largest trace: 10 and 5
      // give about 10.15, where adding would give 15.
      powers[i] += weighted * weighted * weighted * weighted;
    }
  }
  sum.resize(powers.size());
  std::ranges::transform(powers, sum.begin(), [](double power) {
    return static_cast<float>(std::sqrt(std::sqrt(power)));
  });
}

float correlation_coefficient(std::span<const float> x, std::span<const float> y) {
  constexpr float kLeastVariance = 1e-6F;
  const Moments<float> sums(x, y);
  const float varianceX = sums.xx - sums.x * sums.x / sums.count;
  const float varianceY = sums.yy - sums.y * sums.y / sums.count;
  // The negated test also catches NaN, which an empty series produces, and returns 0 for it.
  if (!(varianceX > kLeastVariance && varianceY > kLeastVariance)) return 0;
  return (sums.xy - sums.x * sums.y / sums.count) / std::sqrt(varianceX * varianceY);
}

float correlation_coefficient_int(std::span<const int> x, std::span<const int> y) {
  // In double the squares and products of large ranks can't overflow as they would in int.
  const Moments<double> sums(std::vector<double>(x.begin(), x.end()),
                             std::vector<double>(y.begin(), y.end()));
  const double varianceX = sums.xx - sums.x * sums.x / sums.count;
  const double varianceY = sums.yy - sums.y * sums.y / sums.count;
  if (!(varianceX > 0 && varianceY > 0)) return 0;
  return static_cast<float>((sums.xy - sums.x * sums.y / sums.count) /
                            std::sqrt(varianceX * varianceY));
}

float spearman(std::span<const float> x, std::span<const float> y) {
  return correlation_coefficient_int(RankValues(x), RankValues(y));
}

std::vector<float> auto_correlation(std::span<const float> values, int lags) {
  std::vector<float> coefficients(static_cast<std::size_t>(lags));
  // Lags that reach past the values keep 0. At lag 0 the values are compared with themselves,
  // which gives about 1 unless they are flat.
  for (std::size_t lag = 0; lag < coefficients.size() && lag < values.size(); ++lag) {
    coefficients[lag] =
        correlation_coefficient(values.first(values.size() - lag), values.subspan(lag));
  }
  return coefficients;
}

MeanDeviation calc_mean_stddev(std::span<const float> values) {
  if (values.size() < 3) std::printf("calc mean %i\n", static_cast<int>(values.size()));
  if (values.empty()) return {};
  const auto count = static_cast<double>(values.size());
  const double mean = std::accumulate(values.begin(), values.end(), 0.0) / count;
  double squares = 0;
  for (const float value : values) squares += (value - mean) * (value - mean);
  // Divides by count - 1: 2, 4 and 6 have a mean of 4 and a deviation of 2. Fewer than three
  // values get a deviation of 0.
  const double deviation = values.size() < 3 ? 0 : std::sqrt(squares / (count - 1));
  return {static_cast<float>(mean), static_cast<float>(deviation)};
}

float findFirstMax(std::span<const float> values) {
  // Goes down from the second value and then up to the next top: 1, 0.5, 0.2, 0.6, 0.4 ends at i =
  // 3 and gives 2.5. If the second value isn't below 1, the result is 0.5.
  std::size_t i = 1;
  if (values.size() >= 2 && values[1] < 1) {
    while (i + 1 < values.size() && values[i + 1] < values[i]) ++i;
    while (i + 1 < values.size() && values[i + 1] > values[i]) ++i;
  }
  return static_cast<float>(i) - 0.5F;
}

float calcDirtRatio(const std::vector<MrmCall>& calls, int index, const PeakShares& shares,
                    const Chromatogram& chromatogram) {
  const MrmCall& left = calls[index];
  // The index must not be that of the last call, since the pair needs a right side.
  const MrmCall& right = calls[index + 1];
  const auto height = [&](const MrmCall& call) { return chromatogram.trace_of_sum[call.location]; };

  constexpr int kNeighbours = 5;
  const int first = std::max(0, index - kNeighbours);
  const int last = std::min(static_cast<int>(calls.size()) - 1, index + kNeighbours);
  float mean = 0;
  for (int i = first; i <= last; ++i) mean += height(calls[i]);
  mean /= static_cast<float>(last - first + 1);
  const float relative = mean > 0 ? std::max(height(left), height(right)) / mean : 1;
  // A pair half as high as the peaks around it has a weight of a quarter; a high pair gets no more
  // than 1.
  const float weight = std::min(1.0F, relative * relative);

  const int distance = right.location - left.location;
  // A distance of 12 and a local spacing of 10 give a margin of 4. It is a third of the larger of
  // the two, but at most half the distance.
  const int margin =
      std::min(distance / 2, std::max(static_cast<int>(left.localSpacing), distance) / 3);
  float ownLeft = 0, ownRight = 0, foreignLeft = 0, foreignRight = 0;
  for (int p = left.location; p <= right.location; ++p) {
    const bool isInLeftMargin = p <= left.location + margin;
    const bool isInRightMargin = p >= right.location - margin;
    const bool isInLeftHalf = 2 * p <= left.location + right.location;
    float& own = isInLeftHalf ? ownLeft : ownRight;
    float& foreign = isInLeftHalf ? foreignLeft : foreignRight;
    for (int k = 0; k < kBaseCount; ++k) {
      const float signal = shares[k][p] * static_cast<float>(chromatogram.trace[k][p]);
      const char base = chromatogram.baseT[k];
      if (base == (isInLeftHalf ? left : right).base) own += signal;
      // Between the margins all signal counts as foreign, even that of the two called bases.
      if (!isInLeftMargin && !isInRightMargin) foreign += signal;
      if (isInLeftMargin && base != left.base) foreign += signal;
      if (isInRightMargin && base != right.base) foreign += signal;
    }
  }
  constexpr float kLeastSignal = 1e-5F;
  // Without signal of its own on one side a call gives nothing to divide by, so a fixed middle
  // value is returned.
  if (ownLeft < kLeastSignal || ownRight < kLeastSignal) return 0.5F;
  return std::max(foreignLeft / ownLeft, foreignRight / ownRight) * weight;
}

void calcRectTrace(const HeightMeans& heights, Chromatogram& chromatogram) {
  const int pointCount = chromatogram.max_num();
  auto& rectTrace = chromatogram.rectTrace;
  for (auto& trace : rectTrace) trace.assign(static_cast<std::size_t>(pointCount), 0);
  auto& noneDominates = rectTrace[kBaseCount];
  const int overall = static_cast<int>(heights[0]);
  for (int p = 1; p < pointCount - 1; ++p) {
    noneDominates[p] = overall;
    // With 900 points the second third begins at 300 and the last at 600. 3LL makes the product a
    // long long, so long traces can't overflow int.
    const int third = std::min(3, 1 + static_cast<int>(3LL * p / pointCount));
    const int level = static_cast<int>(heights[third] + heights[third] / 2);
    const int strongest = FindLargestTrace(chromatogram.trace, p);
    const int value = chromatogram.trace[strongest][p];
    const bool dominates = std::ranges::all_of(chromatogram.trace, [&](const auto& trace) {
      return &trace == &chromatogram.trace[strongest] || trace[p] <= 0.8 * value;
    });
    // With a height mean of 100 the level is 150: the strongest trace must exceed 25 and the sum
    // 15, while no other trace may pass 80% of the strongest.
    if (dominates && value > level / 6.0 && chromatogram.trace_of_sum[p] > level / 10.0) {
      rectTrace[strongest][p] = level;
      noneDominates[p] = 0;
    }
  }
  for (int k = 0; k < kBaseCount; ++k) {
    const auto& trace = rectTrace[k];
    for (int p = 2; p < pointCount - 2; ++p) {
      // A rectangle of a single point stays, but the point is also entered as one where no base
      // dominates.
      if (trace[p] != 0 && trace[p - 1] == 0 && trace[p + 1] == 0) noneDominates[p] = overall;
    }
  }
}

int FindLargestTrace(const Traces& traces, int point) {
  // The first trace wins a tie.
  const auto largest = std::ranges::max_element(
      traces, {}, [point](const std::vector<int>& trace) { return trace[point]; });
  return static_cast<int>(largest - traces.begin());
}

int FindLargestValue(const Traces& traces, int point) {
  return traces[FindLargestTrace(traces, point)][point];
}

}  // namespace marram
