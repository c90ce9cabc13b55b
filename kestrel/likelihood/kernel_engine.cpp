/*
 * Joins a division's node values to its site sums: an evaluation first brings the nodes up to
 * date, then lets the likelihood kernel sum the basal values over the weighted patterns. Reports
 * draw on the same nodes and patterns.
 */
#include "kestrel/likelihood/kernel_engine.hpp"

#include "kestrel/likelihood/site_reports.hpp"

namespace kestrel {

KernelEngine::KernelEngine(const ModelInfo& info, const DivisionKernels& kernels)
    : DivisionEngine({info.division}),
      info_(info),
      kernels_(kernels),
      nodes_(info, kernels),
      patterns_(GetSitePatterns(info)) {}

KesFlt KernelEngine::Evaluate(const ChainState& state, int weightRow) {
  // After a failed update the sums are skipped, as the node values don't belong to this state.
  return nodes_.Update(state) == NO_ERROR ? WithWeights(state, weightRow) : kNoLikelihood;
}

// Updates no node, so the basal values must already be those of this state.
KesFlt KernelEngine::WithWeights(const ChainState& state, int weightRow) {
  return kernels_.Likelihood(
      {info_, state, nodes_.BasalValues(state), &patterns_, patterns_.Weights(weightRow), &sites_});
}

std::vector<std::string> KernelEngine::ReportNames(SiteReport report) {
  return GetReportNames(report, info_);
}

void KernelEngine::AddReportValues(SiteReport report, const ChainState& state,
                                   std::vector<KesFlt>& values) {
  AddDivisionReport(report, info_, state, patterns_, nodes_, values);
}

}  // namespace kestrel
