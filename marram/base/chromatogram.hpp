#pragma once

#include <array>
#include <string>
#include <vector>

namespace marram {

// A call stored in the chromatogram. Its location may lie outside the trace.
struct ChromCall {
  int location = 0;  // trace point
  char base = 'N';
};

struct MrmCall {
  int location = 0;  // trace point of the peak
  char base = 'N';
  float stageQuality = 0;  // as it stood after the last stage of calling; phred's for its calls
  float quality = 0;
  float gapQuality = 0;  // that no base is missing before this call, on the same scale
  std::array<float, 4> probability{};  // of each trace's base; the sum is 1
  bool uncertain = false;              // inserted into a gap
  float localSpacing = 0;              // mean distance between the peaks around the call
  float spacingVariation = 0;          // standard deviation / mean of those distances
  bool placed = false;                 // moved or placed while gaps were filled
  int nextDistance = 0;                // trace points to the next peak
};

inline constexpr int kBaseCount = 4;
inline constexpr std::array<char, kBaseCount> kBases{'A', 'C', 'G', 'T'};

using Traces = std::array<std::vector<int>, kBaseCount>;

struct Chromatogram {
  Traces trace;                                   // all of the same length
  std::array<int, kBaseCount> order{0, 1, 2, 3};  // the trace of A, C, G and T
  std::string baseT = "ACGT";                     // the base of each trace
  int maxPeakGlobal = -1000;  // largest value of all traces, before peaks are capped

  std::vector<float> trace_of_sum;            // weighted by the shape of the peaks
  std::array<std::vector<int>, 5> rectTrace;  // where each trace dominates, and where none does

  std::vector<ChromCall> CALL;    // stored in the chromatogram
  std::vector<MrmCall> PHD_CALL;  // phred's: location, base and stage quality
  std::vector<MrmCall> MY_CALL;   // in order of location

  bool is377Sequencer = false;
  bool is164 = false;  // versions of the instrument's software
  bool is312 = false;

  int max_num() const { return static_cast<int>(trace[0].size()); }
  int seq_length() const { return static_cast<int>(CALL.size()); }
  int my_seq_length() const { return static_cast<int>(MY_CALL.size()); }
  int phd_seq_length() const { return static_cast<int>(PHD_CALL.size()); }
};

// The stored calls as text.
inline std::string calledSequence(const Chromatogram& chromatogram) {
  std::string sequence;
  for (const ChromCall& call : chromatogram.CALL) sequence += call.base;
  return sequence;
}

}  // namespace marram
