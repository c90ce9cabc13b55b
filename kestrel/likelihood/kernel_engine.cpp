#include "kestrel/likelihood/kernel_engine.hpp"

#include "kestrel/likelihood/site_reports.hpp"
#include "kestrel/likelihood/site_weights.hpp"

namespace kestrel {

KernelEngine::KernelEngine(int division, const DivisionKernels& kernels)
    : DivisionEngine({division}),
      division_(division),
      kernels_(kernels),
      nodes_(division, kernels),
      patterns_(GetSitePatterns(division)) {}

KesFlt KernelEngine::Evaluate(int chain) {
  if (nodes_.Update(chain) != NO_ERROR) return kNoLikelihood;
  return WithWeights(chain, WeightRow(chain));
}

KesFlt KernelEngine::WithWeights(int chain, int weightRow) {
  return kernels_.Likelihood({division_, chain, nodes_.BasalValues(chain), &patterns_,
                              patterns_.Weights(weightRow), &sites_});
}

void KernelEngine::Accept(int /*chain*/) { nodes_.Accept(); }
void KernelEngine::Undo(int /*chain*/) { nodes_.Undo(); }

std::vector<std::string> KernelEngine::ReportNames(SiteReport report) {
  return GetReportNames(report, division_);
}

void KernelEngine::AddReportValues(SiteReport report, int chain, std::vector<KesFlt>& values) {
  AddDivisionReport(report, division_, chain, patterns_, nodes_, values);
}

}  // namespace kestrel
