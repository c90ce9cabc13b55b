/*
 * Declares an engine that owns a division's node values, patterns and site sums, and ends a try by
 * passing Accept or Undo on to the nodes.
 */
#pragma once

#include <string>
#include <vector>

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/division_kernels.hpp"
#include "kestrel/likelihood/division_likelihoods.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// Computes one division with the program's own kernels.
class KernelEngine : public DivisionEngine {
 public:
  KernelEngine(const ModelInfo& info, const DivisionKernels& kernels);

  KesFlt Evaluate(const ChainState& state, int weightRow) override;
  KesFlt WithWeights(const ChainState& state, int weightRow) override;
  void Accept() override { nodes_.Accept(); }
  void Undo() override { nodes_.Undo(); }
  std::vector<std::string> ReportNames(SiteReport report) override;
  void AddReportValues(SiteReport report, const ChainState& state,
                       std::vector<KesFlt>& values) override;

 private:
  // Kept by reference, so the ModelInfo has to outlive the engine.
  const ModelInfo& info_;
  DivisionKernels kernels_;
  DivisionLikelihoods nodes_;
  SitePatterns patterns_;
  // Handed to the likelihood kernel by every WithWeights, so calls on one engine share it.
  SiteLikelihoods sites_;
};

}  // namespace kestrel
