#include "kestrel/likelihood/division_engine.hpp"

#include <algorithm>
#include <cstdarg>
#include <set>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/site_weights.hpp"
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

KesFlt DivisionEngine::LogLike(int chain) {
  LastValue& last = last_[chain];
  const int weightRow = WeightRow(chain);
  const bool isTouched = last.weightRow < 0 || std::ranges::any_of(divisions_, [](int division) {
                           return modelSettings[division].touched;
                         });
  if (!isTouched && last.weightRow == weightRow) return last.lnL;
  if (!isTried_) beforeTry_ = last;
  isTried_ = YES;
  last = {isTouched ? Evaluate(chain) : WithWeights(chain, weightRow), weightRow};
  return last.lnL;
}

void DivisionEngine::EndTry(int chain, bool isAccepted) {
  if (!isTried_) return;
  isTried_ = NO;
  if (isAccepted) {
    Accept(chain);
  } else {
    Undo(chain);
    last_[chain] = beforeTry_;
  }
}

std::vector<std::string> DivisionEngine::ReportNames(SiteReport /*report*/) { return {}; }

void DivisionEngine::AddReportValues(SiteReport /*report*/, int /*chain*/,
                                     std::vector<KesFlt>& /*values*/) {}

}  // namespace kestrel
