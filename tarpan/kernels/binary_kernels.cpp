/*
 * Makes the shared kernel templates available for the `Binary` data type, one function for each
 * task and rate model, and gathers them in a table. The functions only choose the template
 * arguments and pass everything on. For a branch, a sum function must fill the table before the
 * core function of the same rate model reads it.
 */
#include "tarpan/kernels/derivatives.hpp"
#include "tarpan/kernels/evaluate.hpp"
#include "tarpan/kernels/kernel_tables.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

SIMD_CLONES int newviewGTRCAT_BINARY(const ModelArrays& model, const Sites& sites,
                                     const UpdateTask& task, Workspace& workspace) {
  return Update<Binary, CatRates>(model, sites, task, workspace);
}
// Stands in two rows of the table at the end: invariable sites need no update of their own, as
// their term is added only where the two ends of a branch are combined.
SIMD_CLONES int newviewGTRGAMMA_BINARY(const ModelArrays& model, const Sites& sites,
                                       const UpdateTask& task, Workspace& workspace) {
  return Update<Binary, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRCAT_BINARY(const ModelArrays& model, const Sites& sites,
                                           const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Binary, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMA_BINARY(const ModelArrays& model, const Sites& sites,
                                             const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Binary, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMAINVAR_BINARY(const ModelArrays& model, const Sites& sites,
                                                  const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Binary, InvariantRates>(model, sites, task, workspace);
}
// The length of a site in `task.table` follows from the data type and the rate model, so the
// result is meant for coreGTRCAT_BINARY alone.
SIMD_CLONES void sumCAT_BINARY(const ModelArrays& model, const Sites& sites,
                               const SumTableTask& task, Workspace& workspace) {
  return SumTable<Binary, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMA_BINARY(const ModelArrays& model, const Sites& sites,
                                 const SumTableTask& task, Workspace& workspace) {
  return SumTable<Binary, GammaRates>(model, sites, task, workspace);
}
// Besides the products, this one takes back the scaling of sites that have an invariable term,
// because coreGTRGAMMAINVAR_BINARY adds that term to them.
SIMD_CLONES void sumGAMMAINVAR_BINARY(const ModelArrays& model, const Sites& sites,
                                      const SumTableTask& task, Workspace& workspace) {
  return SumTable<Binary, InvariantRates>(model, sites, task, workspace);
}
// The table doesn't depend on `branch`, so one call of sumCAT_BINARY serves all the lengths that
// are tried for a branch.
SIMD_CLONES BranchDerivatives coreGTRCAT_BINARY(const ModelArrays& model, const Sites& sites,
                                                const double* table, double branch,
                                                Workspace& workspace) {
  return Derivatives<Binary, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMA_BINARY(const ModelArrays& model, const Sites& sites,
                                                  const double* table, double branch,
                                                  Workspace& workspace) {
  return Derivatives<Binary, GammaRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMAINVAR_BINARY(const ModelArrays& model, const Sites& sites,
                                                       const double* table, double branch,
                                                       Workspace& workspace) {
  return Derivatives<Binary, InvariantRates>(model, sites, table, branch, workspace);
}

}  // namespace

// One row for each rate model, in the order CAT, GAMMA, GAMMA with invariable sites; within a row
// come update, evaluation, sum table and derivatives. Functions of one column have the same
// signature, so swapped rows would still compile and give wrong likelihoods.
const RateModelKernels binaryKernels = {
    {{newviewGTRCAT_BINARY, evaluateGTRCAT_BINARY, sumCAT_BINARY, coreGTRCAT_BINARY},
     {newviewGTRGAMMA_BINARY, evaluateGTRGAMMA_BINARY, sumGAMMA_BINARY, coreGTRGAMMA_BINARY},
     {newviewGTRGAMMA_BINARY, evaluateGTRGAMMAINVAR_BINARY, sumGAMMAINVAR_BINARY,
      coreGTRGAMMAINVAR_BINARY}}};

}  // namespace tarpan
