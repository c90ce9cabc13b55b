/*
 * Turns the bases' traces into a list of calls. The shape shares and the summed trace are made
 * first, since all later steps read them. The turning points of the sum then give the peaks, and a
 * peak gets the base whose signal, weighted by its shape share, is largest. When the peaks stand
 * closely, the whole pass is repeated with a narrower window, and its calls, shares and sum
 * replace the first ones.
 */
#include "marram/calling/peak_calls.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <functional>
#include <numeric>

namespace marram {
namespace {

constexpr float kLeastSignal = 1e-5F;

using Shares = std::array<float, kBaseCount>;

// The bases' traces, the one with the largest share first.
std::array<int, kBaseCount> RankShares(const Shares& shares) {
  std::array<int, kBaseCount> ranking{};
  std::iota(ranking.begin(), ranking.end(), 0);
  std::ranges::stable_sort(ranking, std::greater(), [&shares](int base) { return shares[base]; });
  return ranking;
}

// What each trace has of the signal around a point.
Shares MeasureShares(const Traces& traces, int point, int halfWidth) {
  const int first = std::max(0, point - halfWidth);
  const int last = std::min(static_cast<int>(traces[0].size()) - 1, point + halfWidth);
  Shares sums{};
  for (int k = 0; k < kBaseCount; ++k) {
    sums[k] = static_cast<float>(
        std::accumulate(traces[k].begin() + first, traces[k].begin() + last + 1, 0));
  }
  // The floor keeps a window without signal from dividing by 0; its shares are then all 0.
  const float total = std::max(kLeastSignal, std::accumulate(sums.begin(), sums.end(), 0.0F));
  for (float& sum : sums) sum /= total;
  return sums;
}

MrmCall CallPeak(const CallingState& state, int point, int halfWidth) {
  const Shares plain = MeasureShares(state.chromatogram.trace, point, halfWidth);
  Shares weighted = plain;
  for (int k = 0; k < kBaseCount; ++k) weighted[k] *= state.shares[k][point];
  float total = std::accumulate(weighted.begin(), weighted.end(), 0.0F);
  if (total < kLeastSignal) {
    weighted.fill(0);
    total = kLeastSignal;
  }
  const auto ranking = RankShares(weighted);
  const auto plainRanking = RankShares(plain);

  MrmCall call;
  call.location = point;
  for (int k = 0; k < kBaseCount; ++k) call.probability[k] = weighted[k] / total;
  // Signal shares of 0.6 and 0.4 with shape shares of 0.9 and 0.5 become 0.54 and 0.2, so the
  // quality is 100 * 0.34 / 0.74, about 46.
  call.quality = 100 * (weighted[ranking[0]] - weighted[ranking[1]]) / total;
  call.stageQuality = call.quality;
  // A peak whose shape speaks for a base that has little of the signal stays undecided.
  const bool isClear = ranking[0] == plainRanking[0] || ranking[0] == plainRanking[1];
  call.base = isClear ? state.chromatogram.baseT[ranking[0]] : 'N';
  return call;
}

std::vector<MrmCall> CallAllPeaks(const CallingState& state, int halfWidth) {
  const auto changes = FindSlopeChanges(state.chromatogram.trace_of_sum);
  std::vector<MrmCall> calls;
  // The first and the last entry lack a neighbour on one side, so they never make a call.
  for (std::size_t i = 1; i + 1 < changes.size(); ++i) {
    if (changes[i].isMaximum && !changes[i - 1].isMaximum && !changes[i + 1].isMaximum) {
      calls.push_back(CallPeak(state, changes[i].position, halfWidth));
    }
  }
  return calls;
}

}  // namespace

std::vector<SlopeChange> FindSlopeChanges(std::span<const float> values) {
  std::vector<SlopeChange> changes;
  const auto enter = [&](SlopeChange change) {
    // Two turns entered at one position contradict each other, so neither counts as a maximum.
    if (!changes.empty() && changes.back().position == change.position) {
      changes.back().isMaximum = change.isMaximum = false;
    }
    changes.push_back(change);
  };
  const auto hundredths = [](float value) { return static_cast<long>(100 * value); };
  int direction = 0;
  std::int64_t levelCount = 0, levelPositions = 0;
  const int count = static_cast<int>(values.size());
  for (int j = 0; j + 1 < count; ++j) {
    // Values are cut to hundredths, so smaller ripples count as level.
    if (hundredths(values[j + 1]) == hundredths(values[j])) {
      ++levelCount;
      levelPositions += j;
      continue;
    }
    const int next = values[j + 1] >= values[j] ? 1 : -1;
    if (next != direction || levelCount > 0) {
      const bool isMaximum = next != direction && next == -1;
      // In 0, 5, 5, 5, 5, 0 the steps at 1, 2 and 3 are level, so the maximum is entered at 6 / 3
      // = 2. The test for 0 also covers a turn without level steps, which would divide by 0.
      const int middle = levelPositions != 0 ? static_cast<int>(levelPositions / levelCount) : j;
      enter({isMaximum, middle});
    }
    direction = next;
    // A step within one unit doesn't end a level stretch.
    if (static_cast<long>(values[j + 1]) != static_cast<long>(values[j])) {
      levelCount = levelPositions = 0;
    }
  }
  enter({false, count - 1});
  return changes;
}

void CallPeaks(CallingState& state, bool verbose) {
  struct Window {
    int halfWidth;
    double sigma;
  };
  constexpr std::array<Window, 2> kWindows{{{3, 3.5}, {2, 2.5}}};
  constexpr float kCloseSpacing = 7;  // trace points
  for (const auto& [halfWidth, sigma] : kWindows) {
    calcSumTrace(state.chromatogram.trace, halfWidth, sigma, state.shares,
                 state.chromatogram.trace_of_sum);
    state.calls = CallAllPeaks(state, halfWidth);
    // Without peaks there is no spacing to work out, and the narrower window isn't tried.
    if (state.calls.empty()) return;
    const float spacing =
        static_cast<float>(state.chromatogram.max_num()) / static_cast<float>(state.calls.size());
    if (verbose) std::printf("trace points per peak %f\n", spacing);
    // 10000 points with 1600 peaks give 6.25, which is below 7 and leads on to the narrower
    // window.
    if (spacing >= kCloseSpacing) return;
  }
}

}  // namespace marram
