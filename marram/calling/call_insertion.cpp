#include "marram/calling/call_insertion.hpp"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>
#include <span>

namespace marram {
namespace {

// A variation above this means that the peaks around a call are too uneven to measure by.
float FindVariationLimit(const std::vector<MrmCall>& calls) {
  constexpr float kUsualLimit = 0.2F, kLeastLimit = 0.1F;
  std::vector<float> variations;
  for (const MrmCall& call : calls) {
    if (call.spacingVariation > 1e-4F) variations.push_back(call.spacingVariation);
  }
  const auto even = std::ranges::count_if(variations, [](float v) { return v < kUsualLimit; });
  if (variations.empty() || 10 * even >= std::ssize(calls)) return kUsualLimit;
  std::ranges::sort(variations);
  return std::max(kLeastLimit, variations[variations.size() / 3]);
}

// A stretch of the trace where one base dominates, or none, and the calls in it.
struct Stretch {
  int start = 0, end = 0;  // trace points; the end is the first one after it
  bool isDominated = true;
  int firstCall = 0;  // index of the first call from the start on
  int callCount = 0;
  float spacing = 0;          // expected distance of peaks here
  int before = 0, after = 0;  // the places of the calls around it

  int Step() const { return static_cast<int>(spacing); }
};

class MissingCallSearch {
 public:
  explicit MissingCallSearch(CallingState& state)
      : state_(state), calls_(state.calls), variationLimit_(FindVariationLimit(state.calls)) {
    FindSteadyCalls();
  }

  void Examine(int start, int end, bool isDominated);

 private:
  Stretch Describe(int start, int end, bool isDominated) const;
  void FindSteadyCalls();
  float MeasureSpacing(int index) const;
  bool HasRoomForOneMore(const Stretch& stretch) const;
  float CountExpectedPeaks(const Stretch& stretch) const;
  void Adjust(const Stretch& stretch, float expected);
  void Fill(const Stretch& stretch, int extra);
  char FindBase(int point) const;
  // The stretch's first call, or the one that is nearest to an empty stretch.
  int FindReference(const Stretch& stretch) const {
    return std::min(stretch.firstCall, static_cast<int>(calls_.size()) - 1);
  }

  CallingState& state_;
  std::vector<MrmCall>& calls_;
  float variationLimit_;
  float lastVariation_ = 0;
  std::vector<int> steadyCalls_;  // whose distance to the next call can be relied on
};

Stretch MissingCallSearch::Describe(int start, int end, bool isDominated) const {
  const auto first = std::ranges::lower_bound(calls_, start, {}, &MrmCall::location);
  const auto last = std::ranges::lower_bound(calls_, end, {}, &MrmCall::location);
  Stretch stretch{start, end, isDominated};
  stretch.firstCall = static_cast<int>(first - calls_.begin());
  stretch.callCount = static_cast<int>(last - first);
  stretch.spacing = MeasureSpacing(FindReference(stretch));
  // A stretch begins half-way between two peaks.
  stretch.before =
      first == calls_.begin() ? start - stretch.Step() / 2 : std::prev(first)->location;
  stretch.after = last == calls_.end() ? calls_.back().location + 1 : last->location;
  return stretch;
}

void MissingCallSearch::FindSteadyCalls() {
  const float threshold = state_.largestQuality / 2;
  steadyCalls_.clear();
  for (int i = 0; i + 1 < static_cast<int>(calls_.size()); ++i) {
    const MrmCall &call = calls_[i], &next = calls_[i + 1];
    const bool isEven = call.spacingVariation > 1e-5F && call.spacingVariation < variationLimit_;
    if (isEven && !call.placed && !next.placed && call.stageQuality > threshold &&
        next.stageQuality > threshold) {
      steadyCalls_.push_back(i);
    }
  }
}

// The distance of peaks around a call, from the steady calls that are nearest to it. Where too few
// are steady, the distance over the whole trace has to do: others would count the noise.
float MissingCallSearch::MeasureSpacing(int index) const {
  constexpr std::size_t kEnough = 9;
  constexpr std::size_t kShortest = 2;  // distances that are left out
  std::vector<float> distances;
  const auto collect = [&](int i) {
    distances.push_back(static_cast<float>(calls_[i].nextDistance));
  };
  auto right = std::ranges::lower_bound(steadyCalls_, index), left = right;
  while (distances.size() < kEnough &&
         (left != steadyCalls_.begin() || right != steadyCalls_.end())) {
    constexpr int kNone = std::numeric_limits<int>::max();
    const int toRight = right == steadyCalls_.end() ? kNone : *right - index;
    const int toLeft = left == steadyCalls_.begin() ? kNone : index - 1 - *std::prev(left);
    if (toRight <= toLeft) collect(*right++);
    if (toLeft <= toRight) collect(*--left);
  }
  if (distances.size() >= kEnough) {
    std::ranges::sort(distances);
    const auto used = std::span(distances).subspan(kShortest, distances.size() / 2);
    return std::accumulate(used.begin(), used.end(), 0.0F) / static_cast<float>(used.size());
  }
  return state_.spacing.mean;
}

bool MissingCallSearch::HasRoomForOneMore(const Stretch& stretch) const {
  const auto atLeast = [&](int distance, float spacings) {
    return distance >= static_cast<int>(spacings * stretch.spacing);
  };
  int largestGap = stretch.end - stretch.start;
  if (stretch.callCount == 0) {
    return atLeast(largestGap, 1.2F) && atLeast(stretch.after - stretch.before, 2);
  }
  const int firstPlace = calls_[stretch.firstCall].location;
  const int lastPlace = calls_[stretch.firstCall + stretch.callCount - 1].location;
  if (stretch.callCount <= 3) {
    largestGap = std::max(firstPlace - stretch.start, stretch.end - lastPlace);
    for (int i = 1; i < stretch.callCount; ++i) {
      largestGap = std::max(largestGap, calls_[stretch.firstCall + i].location -
                                            calls_[stretch.firstCall + i - 1].location);
    }
  }
  return atLeast(largestGap, 0.8F) &&
         atLeast(std::max(firstPlace - stretch.before, stretch.after - lastPlace), 1.5F);
}

float MissingCallSearch::CountExpectedPeaks(const Stretch& stretch) const {
  const float room = static_cast<float>(stretch.end - stretch.start) / stretch.spacing;
  if (!stretch.isDominated) return room;
  const float expected = stretch.callCount == 0 ? 0 : room + 0.45F;
  if (static_cast<int>(expected) == stretch.callCount && HasRoomForOneMore(stretch)) {
    return static_cast<float>(stretch.callCount) + 1.5F;
  }
  return expected;
}

char MissingCallSearch::FindBase(int point) const {
  const int largest = FindLargestTrace(state_.chromatogram.trace, point);
  return state_.chromatogram.trace[largest][point] > 0 ? state_.chromatogram.baseT[largest] : 'N';
}

void MissingCallSearch::Adjust(const Stretch& stretch, float expected) {
  MrmCall& first = calls_[stretch.firstCall];
  constexpr float kLeastVariation = 0.01F;
  if (first.spacingVariation >= kLeastVariation) {
    lastVariation_ = first.spacingVariation;
  } else if (first.spacingVariation != lastVariation_) {
    first.spacingVariation = lastVariation_;
    FindSteadyCalls();
  }
  const float excess = expected - static_cast<float>(stretch.callCount);
  if (excess > 0 && excess < 1) first.gapQuality /= excess + 1;
  first.base = stretch.isDominated ? FindBase(first.location) : 'N';
}

// Spreads the stretch's calls evenly from the call before it on, with `extra` new ones behind them.
void MissingCallSearch::Fill(const Stretch& stretch, int extra) {
  const Traces& traces = state_.chromatogram.trace;
  const int lastPoint = state_.chromatogram.max_num() - 1;
  const MrmCall reference = calls_[FindReference(stretch)];
  const int largest = FindLargestValue(traces, reference.location);
  // From a call that is further away, the places would miss the peaks of this stretch.
  const bool isClose = stretch.start - stretch.before <= 2 * stretch.Step();
  int place = isClose ? stretch.before : stretch.start - stretch.Step() / 2;
  bool allInside = true;
  for (int i = 0; i < stretch.callCount; ++i) {
    MrmCall& call = calls_[stretch.firstCall + i];
    place += stretch.Step();
    call.location = std::clamp(place, 0, lastPoint);
    call.placed = true;
    call.base = FindBase(call.location);
    allInside = allInside && call.location >= stretch.start && call.location <= stretch.end;
  }
  const int lastMoved = stretch.firstCall + stretch.callCount - 1;
  const int limit = stretch.after - static_cast<int>(0.75F * stretch.spacing);
  std::vector<MrmCall> added;
  for (int i = 0; i < extra; ++i) {
    place += stretch.Step();
    MrmCall call;
    call.location = std::clamp(place, 0, lastPoint);
    const bool isSignal = FindLargestValue(traces, call.location) > largest / 4.0;
    if (place >= limit || (stretch.isDominated && !isSignal)) {
      if (stretch.callCount > 0 && !allInside) calls_[lastMoved].gapQuality /= 3;
      continue;
    }
    call.base = FindBase(call.location);
    call.quality = call.stageQuality = reference.quality / static_cast<float>(i + 3);
    call.gapQuality = 10;
    call.uncertain = call.placed = true;
    added.push_back(call);
  }
  // The last moved calls may have passed the ones behind the stretch.
  if (!std::ranges::is_sorted(calls_, {}, &MrmCall::location)) {
    std::ranges::stable_sort(calls_, {}, &MrmCall::location);
  }
  for (const MrmCall& call : added) {
    calls_.insert(std::ranges::upper_bound(calls_, call.location, {}, &MrmCall::location), call);
  }
  FindSteadyCalls();
}

void MissingCallSearch::Examine(int start, int end, bool isDominated) {
  constexpr int kMostExtra = 18;
  const Stretch stretch = Describe(start, end, isDominated);
  const float expected = CountExpectedPeaks(stretch);
  if (stretch.callCount > 0) Adjust(stretch, expected);
  const int extra = static_cast<int>(expected) - stretch.callCount;
  // Nothing says how many bases there are in front of the first call or behind the last one, or
  // whether there are any.
  const bool isAtAnEnd = stretch.firstCall == 0 ||
                         stretch.firstCall + stretch.callCount == static_cast<int>(calls_.size());
  if (extra > 0 && extra <= kMostExtra && stretch.spacing > 1 && (isDominated || !isAtAnEnd)) {
    Fill(stretch, extra);
  }
}

// What each trace has of the signal at a point; equal shares where there is none.
std::array<float, kBaseCount> MeasureShares(const Traces& traces, int point) {
  std::array<float, kBaseCount> shares{};
  for (int k = 0; k < kBaseCount; ++k) {
    shares[k] = static_cast<float>(std::max(0, traces[k][point]));
  }
  const float total = std::accumulate(shares.begin(), shares.end(), 0.0F);
  for (float& share : shares) share = total > 0 ? share / total : 1.0F / kBaseCount;
  return shares;
}

// Calls that were placed or renamed have no probabilities yet, or those of another base.
void RenewProbabilities(CallingState& state) {
  for (MrmCall& call : state.calls) {
    const auto best = std::ranges::max_element(call.probability);
    const char bestBase = state.chromatogram.baseT[best - call.probability.begin()];
    if (call.placed || *best == 0 || (call.base != 'N' && call.base != bestBase)) {
      call.probability = MeasureShares(state.chromatogram.trace, call.location);
    }
  }
}

}  // namespace

void InsertMissingCalls(CallingState& state) {
  if (state.calls.empty()) return;
  MissingCallSearch search(state);
  const auto& rectTrace = state.chromatogram.rectTrace;
  for (const auto& trace : rectTrace) {
    const bool isDominated = &trace != &rectTrace.back();
    const auto isSet = [](int value) { return value > 0; };
    auto start = std::ranges::find_if(trace, isSet);
    while (start != trace.end()) {
      const auto end = std::find_if_not(start, trace.end(), isSet);
      search.Examine(static_cast<int>(start - trace.begin()), static_cast<int>(end - trace.begin()),
                     isDominated);
      start = std::find_if(end, trace.end(), isSet);
    }
  }
  RenewProbabilities(state);
}

}  // namespace marram
