/*
 * Gives the protein kernels for CatRates, GammaRates and InvariantRates. Most functions only
 * choose the template arguments. Those for gamma rates first look at sites.proteinModel: if it is
 * set, they turn to the perSite kernels, which work with SiteModels. Otherwise the gamma update
 * goes to UpdateProteinGroups, while evaluation, sum tables and derivatives stay with the
 * templates. Callers reach all of this through proteinKernels.
 */
#include "tarpan/kernels/derivatives.hpp"
#include "tarpan/kernels/evaluate.hpp"
#include "tarpan/kernels/kernel_tables.hpp"
#include "tarpan/kernels/protein_groups.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

// With a protein model for each site.
SIMD_CLONES int newviewFlexGamma_perSite(const ModelArrays& model, const Sites& sites,
                                         const UpdateTask& task, Workspace& workspace) {
  // These four belong together: the vectors and tables that one makes with SiteModels are read by
  // the others. They have no rows of their own in the table and are called from the gamma kernels
  // below.
  return Update<Protein, SiteModels>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGammaFlex_perSite(const ModelArrays& model, const Sites& sites,
                                               const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Protein, SiteModels>(model, sites, task, workspace);
}
SIMD_CLONES void sumGammaFlex_perSite(const ModelArrays& model, const Sites& sites,
                                      const SumTableTask& task, Workspace& workspace) {
  SumTable<Protein, SiteModels>(model, sites, task, workspace);
}
SIMD_CLONES BranchDerivatives coreGammaFlex_perSite(const ModelArrays& model, const Sites& sites,
                                                    const double* table, double branch,
                                                    Workspace& workspace) {
  return Derivatives<Protein, SiteModels>(model, sites, table, branch, workspace);
}

SIMD_CLONES int newviewGTRCATPROT(const ModelArrays& model, const Sites& sites,
                                  const UpdateTask& task, Workspace& workspace) {
  return Update<Protein, CatRates>(model, sites, task, workspace);
}
// It has no SIMD_CLONES because it only passes the call on: the perSite kernel has its own, and
// the group code chooses its loops for the processor at run time.
int newviewGTRGAMMAPROT(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                        Workspace& workspace) {
  if (sites.proteinModel != nullptr) {
    return newviewFlexGamma_perSite(model, sites, task, workspace);
  }
  return UpdateProteinGroups(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRCATPROT(const ModelArrays& model, const Sites& sites,
                                        const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Protein, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMAPROT(const ModelArrays& model, const Sites& sites,
                                          const EvaluateTask& task, Workspace& workspace) {
  // The same test stands in the update, sum and core kernels for gamma rates. They must all decide
  // alike, or one would read data that another has made for a different rate type.
  if (sites.proteinModel != nullptr) {
    return evaluateGammaFlex_perSite(model, sites, task, workspace);
  }
  return Evaluate<Protein, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMAPROTINVAR(const ModelArrays& model, const Sites& sites,
                                               const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Protein, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGTRCATPROT(const ModelArrays& model, const Sites& sites,
                               const SumTableTask& task, Workspace& workspace) {
  return SumTable<Protein, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMAPROT(const ModelArrays& model, const Sites& sites,
                              const SumTableTask& task, Workspace& workspace) {
  // The table made here must be read with the same sites.proteinModel, as coreGTRGAMMAPROT chooses
  // by it again.
  if (sites.proteinModel != nullptr) {
    return sumGammaFlex_perSite(model, sites, task, workspace);
  }
  return SumTable<Protein, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMAPROTINVAR(const ModelArrays& model, const Sites& sites,
                                   const SumTableTask& task, Workspace& workspace) {
  return SumTable<Protein, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRCATPROT(const ModelArrays& model, const Sites& sites,
                                             const double* table, double branch,
                                             Workspace& workspace) {
  return Derivatives<Protein, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMAPROT(const ModelArrays& model, const Sites& sites,
                                               const double* table, double branch,
                                               Workspace& workspace) {
  // The test is made on each call and costs little beside the loop over the sites.
  if (sites.proteinModel != nullptr) {
    return coreGammaFlex_perSite(model, sites, table, branch, workspace);
  }
  return Derivatives<Protein, GammaRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMAPROTINVAR(const ModelArrays& model, const Sites& sites,
                                                    const double* table, double branch,
                                                    Workspace& workspace) {
  return Derivatives<Protein, InvariantRates>(model, sites, table, branch, workspace);
}
}  // namespace

// The rows are CatRates, GammaRates and InvariantRates, with update, evaluate, sum table and
// derivatives in each. Only the gamma row goes on with the kernels that weigh, graft and finish;
// in the other two these members keep their default values. The gamma update stands in the last
// row as well, so a change to it touches both.
const RateModelKernels proteinKernels = {
    {{newviewGTRCATPROT, evaluateGTRCATPROT, sumGTRCATPROT, coreGTRCATPROT},
     {newviewGTRGAMMAPROT, evaluateGTRGAMMAPROT, sumGAMMAPROT, coreGTRGAMMAPROT, WeighProteinGroups,
      GraftProteinGroups, FinishProteinGroups},
     {newviewGTRGAMMAPROT, evaluateGTRGAMMAPROTINVAR, sumGAMMAPROTINVAR, coreGTRGAMMAPROTINVAR}}};

}  // namespace tarpan
