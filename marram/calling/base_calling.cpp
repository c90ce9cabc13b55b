/*
 * Runs the stages of calling in a fixed order over one CallingState, which carries the calls and
 * measurements from stage to stage.
 */
#include "marram/calling/base_calling.hpp"

#include <utility>

#include "marram/calling/call_insertion.hpp"
#include "marram/calling/call_quality.hpp"
#include "marram/calling/call_removal.hpp"
#include "marram/calling/calling_state.hpp"
#include "marram/calling/peak_calls.hpp"

namespace marram {

std::vector<MrmCall> baseCall(Chromatogram& chromatogram, bool verbose) {
  CallingState state{chromatogram};
  CallPeaks(state, verbose);
  if (state.calls.empty()) return {};
  MeasureSpacing(state, verbose);
  RateCalls(state);
  calcRectTrace(state.heights, chromatogram);
  RemoveSpuriousCalls(state);
  // Removal gives calls new neighbours, so gaps are rated afterwards.
  RateGaps(state);
  InsertMissingCalls(state);
  return std::move(state.calls);
}

}  // namespace marram
