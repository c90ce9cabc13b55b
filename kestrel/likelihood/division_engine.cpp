/*
 * Keeps the last ln likelihood of each slot and decides when an engine has to compute a new one.
 * LogLike calls Evaluate for touched divisions, WithWeights if only the weight row differs, and
 * neither if nothing changed. EndTry then keeps the new value or puts the old one back.
 */
#include "kestrel/likelihood/division_engine.hpp"

#include <algorithm>
#include <cstdarg>
#include <set>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

std::set<int> warnedOf;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace

KesFlt HasNoLikelihood(int division, const char* format, ...) {
  if (!warnedOf.insert(division).second) return kNoLikelihood;
  std::va_list arguments;
  va_start(arguments, format);
  PrintMessage("%s", common::FormatList(format, arguments).c_str());
  va_end(arguments);
  return kNoLikelihood;
}

void ForgetWarnings() { warnedOf.clear(); }

DivisionEngine::DivisionEngine(std::vector<int> divisions)
    : divisions_(std::move(divisions)), last_(chainStates.numLocalChains) {}

KesFlt DivisionEngine::LogLike(const ChainState& state, int weightRow) {
  LastValue& last = last_[state.Slot()];
  const bool isTouched = last.weightRow < 0 || std::ranges::any_of(divisions_, [](int division) {
                           return modelSettings[division].touched;
                         });
  if (!isTouched && last.weightRow == weightRow) return last.lnL;
  // Saved only by the first computation of a try, so a second one can't replace the value to go
  // back to. All computations of a try must be for the same slot.
  if (tried_ < 0) beforeTry_ = last;
  tried_ = state.Slot();
  last = {isTouched ? Evaluate(state, weightRow) : WithWeights(state, weightRow), weightRow};
  return last.lnL;
}

void DivisionEngine::EndTry(bool isAccepted) {
  // Without a computation since the last try there is nothing to keep or take back.
  if (tried_ < 0) return;
  if (isAccepted) {
    Accept();
  } else {
    Undo();
    last_[tried_] = beforeTry_;
  }
  tried_ = -1;
}

std::vector<std::string> DivisionEngine::ReportNames(SiteReport /*report*/) { return {}; }

void DivisionEngine::AddReportValues(SiteReport /*report*/, const ChainState& /*state*/,
                                     std::vector<KesFlt>& /*values*/) {}

}  // namespace kestrel
