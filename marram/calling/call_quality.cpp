/*
 * Turns the evenness and clearness of the called peaks into qualities for the calls and for the
 * gaps between them. MeasureSpacing comes first, as RateCalls falls back on its trace-wide spacing
 * where a call has too few good neighbours. RateCalls scales down the quality that each call
 * arrives with and resets its gap quality to 100. RateGaps then lowers that gap quality, so it has
 * to run after RateCalls. They share the calls in CallingState, which must be in order of
 * location.
 */
#include "marram/calling/call_quality.hpp"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace marram {
namespace {

constexpr float kLeastDeviation = 1e-5F;

std::vector<float> MeasureDistances(const std::vector<MrmCall>& calls) {
  std::vector<float> distances;
  for (std::size_t i = 1; i < calls.size(); ++i) {
    distances.push_back(static_cast<float>(calls[i].location - calls[i - 1].location));
  }
  return distances;
}

// What the peaks around one call say about its place.
struct Surroundings {
  MeanDeviation spacing;
  float height = 0;
};

// The mean height of a call and its neighbours.
float MeasureReferenceHeight(const CallingState& state, int index) {
  const int first = std::max(0, index - 1);
  const int last = std::min(static_cast<int>(state.calls.size()) - 1, index + 1);
  float sum = 0;
  for (int i = first; i <= last; ++i) sum += state.Height(state.calls[i]);
  return sum / static_cast<float>(last - first + 1);
}

// Walks outwards from the call, past peaks that are too low to count. False when there are too few.
bool MeasureSurroundings(const CallingState& state, int index, Surroundings& around) {
  constexpr int kRounds = 11;
  constexpr std::size_t kEnough = 11;  // distances
  const auto& calls = state.calls;
  const float threshold = 0.33F * MeasureReferenceHeight(state, index);
  std::vector<float> distances;
  float heights = 0;
  const auto collect = [&](int first) {
    if (first < 0 || first + 1 >= static_cast<int>(calls.size())) return;
    const float height = state.Height(calls[first]);
    // Both peaks of a pair must be high enough, or the distance would run to a piece of noise.
    if (height <= threshold || state.Height(calls[first + 1]) <= threshold) return;
    distances.push_back(static_cast<float>(calls[first + 1].location - calls[first].location));
    heights += height;
  };
  // Round 0 takes the distances on either side of the call, round 1 the next ones out, and so on.
  // Eleven distances need twelve calls, so shorter reads never have enough.
  for (int round = 0; round < kRounds && distances.size() < kEnough; ++round) {
    collect(index - 1 - round);
    collect(index + round);
  }
  // Leaves `around` untouched, so the height found for an earlier call stays in use.
  if (distances.size() < kEnough) return false;
  around.spacing = calc_mean_stddev(distances);
  around.spacing.deviation = std::max(kLeastDeviation, around.spacing.deviation);
  around.height = heights / static_cast<float>(distances.size());
  return true;
}

// How much the peak's two flanks resemble each other: 0 to 1.
float MeasureSymmetry(std::span<const float> sum, int location, float spacing) {
  constexpr int kMostPoints = 99;
  // For a spacing of 12 this compares 7 points on each side, the peak itself included. Beyond the
  // ends of the trace the outermost value is repeated.
  const int count = std::min(kMostPoints, static_cast<int>(std::ceil(spacing / 2)) + 1);
  const int last = static_cast<int>(sum.size()) - 1;
  std::vector<float> left, right;
  for (int k = 0; k < count; ++k) {
    left.push_back(sum[std::max(0, location - k)]);
    right.push_back(sum[std::min(last, location + k)]);
  }
  return (correlation_coefficient(left, right) + 1) / 2;
}

float RateCall(const CallingState& state, const MrmCall& call, const Surroundings& around) {
  const float height = state.Height(call);
  const int largest = FindLargestValue(state.chromatogram.trace, call.location);
  // The lower bound of 1 avoids a division by zero where all traces are flat.
  const float purity = height / static_cast<float>(std::max(1, largest));
  const float third = around.height / 3;
  const auto& [spacing, deviation] = around.spacing;

  float quality = call.quality;
  // Only peaks below a third of the height around them lose here: at 100 among peaks of 1200, the
  // factor is the root of 100 / 400, or 0.5.
  if (third > height) quality *= std::min(1.0F, std::sqrt(height / third));
  quality *= std::min(1.0F, purity * purity);
  quality *= MeasureSymmetry(state.chromatogram.trace_of_sum, call.location, spacing);
  // Uneven spacing costs quality exponentially: a deviation of 1.2 at a spacing of 12 divides it
  // by exp(0.2), about 1.22.
  return spacing > 0 ? quality / std::exp(2 * deviation / spacing) : quality / 100;
}

}  // namespace

void MeasureSpacing(CallingState& state, bool verbose) {
  constexpr int kLags = 100;
  const auto& calls = state.calls;
  state.spacing = calc_mean_stddev(MeasureDistances(calls));
  const float period = findFirstMax(auto_correlation(state.chromatogram.trace_of_sum, kLags));
  // Calls on noise between the peaks shorten the mean distance. The period comes from the summed
  // trace instead, so the larger of the two is taken.
  state.spacing.mean = std::max(state.spacing.mean, period);
  if (verbose) {
    std::printf("\n\n initial spacing %f stddev %f\n\n", state.spacing.mean,
                state.spacing.deviation);
  }
  std::vector<float> heights;
  for (const MrmCall& call : calls) heights.push_back(state.Height(call));
  const std::span<const float> all(heights);
  // The last part takes the remainder: ten calls are split into 3, 3 and 4.
  const std::size_t third = all.size() / 3, twoThirds = 2 * all.size() / 3;
  state.heights = {calc_mean_stddev(all).mean, calc_mean_stddev(all.first(third)).mean,
                   calc_mean_stddev(all.subspan(third, twoThirds - third)).mean,
                   calc_mean_stddev(all.subspan(twoThirds)).mean};
}

void RateCalls(CallingState& state) {
  auto& calls = state.calls;
  Surroundings around;
  if (!calls.empty()) around.height = state.Height(calls[0]);
  for (std::size_t i = 0; i < calls.size(); ++i) {
    MrmCall& call = calls[i];
    if (MeasureSurroundings(state, static_cast<int>(i), around)) {
      call.spacingVariation = around.spacing.deviation / around.spacing.mean;
      if (i + 1 < calls.size()) call.nextDistance = calls[i + 1].location - call.location;
    } else {
      // Only the spacing is replaced. The variation is not set, and one left at 0 keeps the call
      // from being used as a steady one when missing calls are inserted.
      around.spacing = state.spacing;
    }
    call.localSpacing = around.spacing.mean;
    call.quality = RateCall(state, call, around);
    call.gapQuality = 100;
    state.largestQuality = std::max(state.largestQuality, call.quality);
  }
  for (MrmCall& call : calls) call.stageQuality = call.quality;
}

void RateGaps(CallingState& state) {
  auto& calls = state.calls;
  for (std::size_t i = 0; i < calls.size(); ++i) {
    MrmCall& call = calls[i];
    float clean = 0.5F;
    if (i + 1 < calls.size()) {
      // Measured again because calls may have been removed since RateCalls.
      call.nextDistance = calls[i + 1].location - call.location;
      clean = std::max(
          0.0F, 1 - calcDirtRatio(calls, static_cast<int>(i), state.shares, state.chromatogram));
    }
    call.gapQuality *= clean;
    if (call.localSpacing < static_cast<float>(call.nextDistance)) {
      // A wide gap counts more when it is dirty. With peaks expected every 12 points and the next
      // one 24 away, a clean gap falls from 100 to 50; at a cleanness of 0.5 it falls to 50 and
      // then, with exponent 2, to 6.25. The fixed 10 avoids dividing by values near zero.
      const float exponent = clean > 0.1F ? 1 / clean : 10;
      const float closeness = call.localSpacing / static_cast<float>(call.nextDistance);
      call.gapQuality *= clean * std::pow(closeness, exponent);
    }
  }
}

}  // namespace marram
