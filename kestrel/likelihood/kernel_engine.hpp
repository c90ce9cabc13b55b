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
  KernelEngine(int division, const DivisionKernels& kernels);

  KesFlt Evaluate(int chain) override;
  KesFlt WithWeights(int chain, int weightRow) override;
  void Accept(int chain) override;
  void Undo(int chain) override;
  std::vector<std::string> ReportNames(SiteReport report) override;
  void AddReportValues(SiteReport report, int chain, std::vector<KesFlt>& values) override;

 private:
  int division_;
  DivisionKernels kernels_;
  DivisionLikelihoods nodes_;
  SitePatterns patterns_;
  SiteLikelihoods sites_;
};

}  // namespace kestrel
