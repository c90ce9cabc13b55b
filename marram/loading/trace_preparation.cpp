#include "marram/loading/trace_preparation.hpp"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

namespace marram {
namespace {

// A signal a little below its baseline is stored as a negative number, which has been read as one
// above 32,767. Real peaks get there in steps.
void RaiseToBaseline(std::vector<int>& trace) {
  constexpr int kLeastWrapped = 1 << 15, kLowSignal = 1 << 12;
  const auto isWrapped = [](int value) { return value >= kLeastWrapped; };
  auto start = std::ranges::find_if(trace, isWrapped);
  while (start != trace.end()) {
    const auto end = std::find_if_not(start, trace.end(), isWrapped);
    const bool followsLow = start != trace.begin() && *std::prev(start) < kLowSignal;
    if (followsLow || (end != trace.end() && *end < kLowSignal)) std::fill(start, end, 0);
    start = std::find_if(end, trace.end(), isWrapped);
  }
  for (int& value : trace) value = std::max(value, 0);
}

// A parabola over the points first to last, which all have the same value.
void RoundTop(std::vector<int>& trace, int first, int last) {
  const int value = trace[first];
  const int width = last - first;
  const int highest = value / 3;
  const double wanted = value * (static_cast<double>(width) * width) / 40;
  const int height = wanted < highest ? static_cast<int>(wanted) : highest;
  const double half = std::trunc((width + 1) / 2.0);
  const int fall = static_cast<int>(height / (half * half));
  const int center = (first + last) / 2;
  for (int i = first; i <= last; ++i) {
    const double distance = i - center;
    trace[i] = static_cast<int>(value + height - fall * (distance * distance));
  }
}

// Ambiguity codes stand for sets of bases, whose complements are sets too. S, W and N are their
// own.
char Complement(char base) {
  constexpr std::string_view kCodes = "ACGTRYKMBVDH", kComplements = "TGCAYRMKVBHD";
  const std::size_t code = kCodes.find(base);
  return code == std::string_view::npos ? base : kComplements[code];
}

template <class Call>
void TurnCalls(std::vector<Call>& calls, int pointCount) {
  std::ranges::reverse(calls);
  for (Call& call : calls) {
    call.base = Complement(call.base);
    call.location = pointCount - 1 - call.location;
  }
}

}  // namespace

void pre_process_trace(Chromatogram& chromatogram) {
  for (auto& trace : chromatogram.trace) {
    RaiseToBaseline(trace);
    for (const int value : trace) {
      chromatogram.maxPeakGlobal = std::max(chromatogram.maxPeakGlobal, value);
    }
  }
  if (chromatogram.maxPeakGlobal <= 0) return;
  constexpr int kLeastWidth = 3;
  for (auto& trace : chromatogram.trace) {
    int first = 0;
    for (int i = 1; i < chromatogram.max_num() - 1; ++i) {
      if (trace[i] != chromatogram.maxPeakGlobal) continue;
      if (trace[i - 1] < trace[i]) first = i;
      if (trace[i + 1] < trace[i] && i - first >= kLeastWidth) RoundTop(trace, first, i);
    }
  }
}

void reverse_and_complement(Chromatogram& chromatogram) {
  auto& trace = chromatogram.trace;
  const auto& order = chromatogram.order;
  std::swap(trace[order[0]], trace[order[3]]);
  std::swap(trace[order[1]], trace[order[2]]);
  for (auto& values : trace) std::ranges::reverse(values);
  TurnCalls(chromatogram.CALL, chromatogram.max_num());
  TurnCalls(chromatogram.PHD_CALL, chromatogram.max_num());
}

}  // namespace marram
