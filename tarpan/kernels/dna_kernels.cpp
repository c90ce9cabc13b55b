/*
 * Instantiates the kernel templates for DNA under three rate models and offers them through one
 * table of function pointers. Updates fill the vectors of inner nodes; an evaluation then reads
 * two of them at a branch, or a sum table is made from them, which the derivatives read at each
 * length tried. Grafts read a table that the weighing kernel of the same rate model has prepared.
 * Scratch memory comes from the caller's workspace, and what stays here between calls is only what
 * was learned about the processor.
 */
#include "tarpan/kernels/derivatives.hpp"
#include "tarpan/kernels/evaluate.hpp"
#include "tarpan/kernels/graft.hpp"
#include "tarpan/kernels/kernel_tables.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

// DnaCat serves the CAT kernels that multiply by branch matrices: update, weighing and graft.
// Evaluation, sums and derivatives take plain Dna, so both types must agree on the layout of a
// vector.
SIMD_CLONES int newviewGTRCAT(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                              Workspace& workspace) {
  return Update<DnaCat, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES int UpdateGamma(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                            Workspace& workspace) {
  return Update<Dna, GammaRates>(model, sites, task, workspace);
}
// May run only where HasWideRegisters() holds; newviewGTRGAMMA sees to that.
SIMD_WIDE int UpdateGammaInPairs(const ModelArrays& model, const Sites& sites,
                                 const UpdateTask& task, Workspace& workspace) {
  return Update<WideDna, GammaRates>(model, sites, task, workspace);
}
int newviewGTRGAMMA(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                    Workspace& workspace) {
  // The processor is asked at the first call only. C++ guarantees that threads arriving together
  // initialise this just once.
  static const bool isWide = common::simd::HasWideRegisters();
  // Whichever runs, evaluateGTRGAMMA reads the vector as plain Dna, so the layout must not depend
  // on the choice.
  return (isWide ? UpdateGammaInPairs : UpdateGamma)(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRCAT(const ModelArrays& model, const Sites& sites,
                                    const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Dna, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMA(const ModelArrays& model, const Sites& sites,
                                      const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Dna, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMAINVAR(const ModelArrays& model, const Sites& sites,
                                           const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<Dna, InvariantRates>(model, sites, task, workspace);
}
// The table depends on no branch length, so one call serves many of coreGTRCAT. It takes 4 numbers
// a site, thus 4000 for 1000 sites.
SIMD_CLONES void sumCAT(const ModelArrays& model, const Sites& sites, const SumTableTask& task,
                        Workspace& workspace) {
  return SumTable<Dna, CatRates>(model, sites, task, workspace);
}
// With four rates a site takes 16 numbers, so this table can't be exchanged with that of sumCAT.
SIMD_CLONES void sumGAMMA(const ModelArrays& model, const Sites& sites, const SumTableTask& task,
                          Workspace& workspace) {
  return SumTable<Dna, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMAINVAR(const ModelArrays& model, const Sites& sites,
                               const SumTableTask& task, Workspace& workspace) {
  return SumTable<Dna, InvariantRates>(model, sites, task, workspace);
}
// The table must come from sumCAT for the same model and sites; only the branch may change between
// calls.
SIMD_CLONES BranchDerivatives coreGTRCAT(const ModelArrays& model, const Sites& sites,
                                         const double* table, double branch, Workspace& workspace) {
  return Derivatives<Dna, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMA(const ModelArrays& model, const Sites& sites,
                                           const double* table, double branch,
                                           Workspace& workspace) {
  return Derivatives<Dna, GammaRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMAINVAR(const ModelArrays& model, const Sites& sites,
                                                const double* table, double branch,
                                                Workspace& workspace) {
  return Derivatives<Dna, InvariantRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES void weighCAT(const ModelArrays& model, const Sites& sites, const Side& subtree,
                          double branch, double* table, Workspace& workspace) {
  WeighSubtree<DnaCat, CatRates>(model, sites, subtree, branch, table, workspace);
}
// Uses plain Dna on every processor, since WeighSubtree never pairs the rates of its matrices.
SIMD_CLONES void weighGAMMA(const ModelArrays& model, const Sites& sites, const Side& subtree,
                            double branch, double* table, Workspace& workspace) {
  WeighSubtree<Dna, GammaRates>(model, sites, subtree, branch, table, workspace);
}
SIMD_CLONES ExactSum graftGTRCAT(const ModelArrays& model, const Sites& sites,
                                 const GraftTask& task, Workspace& workspace) {
  return ScoreGraft<DnaCat, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum GraftGamma(const ModelArrays& model, const Sites& sites, const GraftTask& task,
                                Workspace& workspace) {
  return ScoreGraft<Dna, GammaRates>(model, sites, task, workspace);
}
SIMD_WIDE ExactSum GraftGammaInPairs(const ModelArrays& model, const Sites& sites,
                                     const GraftTask& task, Workspace& workspace) {
  return ScoreGraft<WideDna, GammaRates>(model, sites, task, workspace);
}
ExactSum graftGTRGAMMA(const ModelArrays& model, const Sites& sites, const GraftTask& task,
                       Workspace& workspace) {
  static const bool isWide = common::simd::HasWideRegisters();
  // Both variants read the table of weighGAMMA, 4 numbers for each rate in turn, and add the rates
  // as (0 + 2) + (1 + 3), so the choice doesn't change the digits.
  return (isWide ? GraftGammaInPairs : GraftGamma)(model, sites, task, workspace);
}

}  // namespace

// The rows are CAT, GAMMA and GAMMA_I, and their entries follow the order of members in KernelSet.
// GAMMA_I shares the update of GAMMA, because the invariant sites matter only once a likelihood is
// computed. Its row ends early, which leaves the weighing and graft pointers null.
const RateModelKernels dnaKernels = {
    {{newviewGTRCAT, evaluateGTRCAT, sumCAT, coreGTRCAT, weighCAT, graftGTRCAT},
     {newviewGTRGAMMA, evaluateGTRGAMMA, sumGAMMA, coreGTRGAMMA, weighGAMMA, graftGTRGAMMA},
     {newviewGTRGAMMA, evaluateGTRGAMMAINVAR, sumGAMMAINVAR, coreGTRGAMMAINVAR}}};

}  // namespace tarpan
