#include "kestrel/likelihood/division_engine.hpp"

#include <algorithm>

#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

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
