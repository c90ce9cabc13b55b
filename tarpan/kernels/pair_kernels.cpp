/*
 * Gives the kernels for three sets of pair states, SixteenPairs, SixPairs and SevenPairs, each
 * under CatRates, GammaRates and InvariantRates. The functions only fix the template arguments and
 * hand their own arguments on; the calculation is in Update, Evaluate, SumTable and Derivatives.
 * They are local to this file and leave it through the three tables at the end, where a row stands
 * for a rate model. They keep no state of their own: data go from one kernel to the next through
 * the arrays and the workspace that the caller passes in.
 */
#include "tarpan/kernels/derivatives.hpp"
#include "tarpan/kernels/evaluate.hpp"
#include "tarpan/kernels/kernel_tables.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

// SIMD_CLONES has to stand on a function, so each combination is written out as one instead of
// naming the template instance in the table. Names without a number at the end belong to
// SixteenPairs, those with _6 to SixPairs and those with _7 to SevenPairs.
SIMD_CLONES int newviewGTRCATSECONDARY(const ModelArrays& model, const Sites& sites,
                                       const UpdateTask& task, Workspace& workspace) {
  return Update<SixteenPairs, CatRates>(model, sites, task, workspace);
}
// This one fills the update place in two rows of sixteenPairKernels, the one for GammaRates and
// the one for InvariantRates, so a change made for one rate model reaches the other as well.
SIMD_CLONES int newviewGTRGAMMASECONDARY(const ModelArrays& model, const Sites& sites,
                                         const UpdateTask& task, Workspace& workspace) {
  return Update<SixteenPairs, GammaRates>(model, sites, task, workspace);
}
// The rate type must go with that of the update kernel in the same row, because the vectors made
// there are read here.
SIMD_CLONES ExactSum evaluateGTRCATSECONDARY(const ModelArrays& model, const Sites& sites,
                                             const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SixteenPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARY(const ModelArrays& model, const Sites& sites,
                                               const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SixteenPairs, GammaRates>(model, sites, task, workspace);
}
// It works on vectors that the GammaRates update has made, since its row has no update of its own.
// The two rate types must therefore agree on how a vector is laid out.
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARYINVAR(const ModelArrays& model, const Sites& sites,
                                                    const EvaluateTask& task,
                                                    Workspace& workspace) {
  return Evaluate<SixteenPairs, InvariantRates>(model, sites, task, workspace);
}
// Returning the call is allowed because SumTable itself returns void. The result can reach the
// caller only through the memory that the arguments lead to.
SIMD_CLONES void sumGTRCATSECONDARY(const ModelArrays& model, const Sites& sites,
                                    const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixteenPairs, CatRates>(model, sites, task, workspace);
}
// The sum kernels for gamma rates have no GTR in their names, unlike the update, evaluate and core
// kernels beside them, so a search for that prefix misses them.
SIMD_CLONES void sumGAMMASECONDARY(const ModelArrays& model, const Sites& sites,
                                   const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixteenPairs, GammaRates>(model, sites, task, workspace);
}
// Unlike the update, the sum table is made separately for InvariantRates, so that the same rate
// type serves both this table and the derivatives taken from it.
SIMD_CLONES void sumGAMMASECONDARYINVAR(const ModelArrays& model, const Sites& sites,
                                        const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixteenPairs, InvariantRates>(model, sites, task, workspace);
}
// The table is const and the branch length is an argument of its own, so one table can serve
// several calls that try different lengths for the same branch.
SIMD_CLONES BranchDerivatives coreGTRCATSECONDARY(const ModelArrays& model, const Sites& sites,
                                                  const double* table, double branch,
                                                  Workspace& workspace) {
  return Derivatives<SixteenPairs, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARY(const ModelArrays& model, const Sites& sites,
                                                    const double* table, double branch,
                                                    Workspace& workspace) {
  return Derivatives<SixteenPairs, GammaRates>(model, sites, table, branch, workspace);
}
// The table has to come from sumGAMMASECONDARYINVAR, the sum kernel of the same row. Both are
// plain doubles to the compiler, which cannot notice a table made for another rate type or another
// set of states.
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARYINVAR(const ModelArrays& model,
                                                         const Sites& sites, const double* table,
                                                         double branch, Workspace& workspace) {
  return Derivatives<SixteenPairs, InvariantRates>(model, sites, table, branch, workspace);
}
// From here on the same eleven functions follow for SixPairs: two updates, and three each of
// evaluate, sum and core. Vectors made by these must not be passed to kernels of the other sets,
// because the number of states decides where a site begins.
SIMD_CLONES int newviewGTRCATSECONDARY_6(const ModelArrays& model, const Sites& sites,
                                         const UpdateTask& task, Workspace& workspace) {
  return Update<SixPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES int newviewGTRGAMMASECONDARY_6(const ModelArrays& model, const Sites& sites,
                                           const UpdateTask& task, Workspace& workspace) {
  return Update<SixPairs, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRCATSECONDARY_6(const ModelArrays& model, const Sites& sites,
                                               const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SixPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARY_6(const ModelArrays& model, const Sites& sites,
                                                 const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SixPairs, GammaRates>(model, sites, task, workspace);
}
// As with sixteen pairs, the vectors come from the GammaRates update, here
// newviewGTRGAMMASECONDARY_6.
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARYINVAR_6(const ModelArrays& model, const Sites& sites,
                                                      const EvaluateTask& task,
                                                      Workspace& workspace) {
  return Evaluate<SixPairs, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGTRCATSECONDARY_6(const ModelArrays& model, const Sites& sites,
                                      const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMASECONDARY_6(const ModelArrays& model, const Sites& sites,
                                     const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixPairs, GammaRates>(model, sites, task, workspace);
}
// Its table is meant for coreGTRGAMMASECONDARYINVAR_6, which has the same two template arguments.
SIMD_CLONES void sumGAMMASECONDARYINVAR_6(const ModelArrays& model, const Sites& sites,
                                          const SumTableTask& task, Workspace& workspace) {
  return SumTable<SixPairs, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRCATSECONDARY_6(const ModelArrays& model, const Sites& sites,
                                                    const double* table, double branch,
                                                    Workspace& workspace) {
  return Derivatives<SixPairs, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARY_6(const ModelArrays& model, const Sites& sites,
                                                      const double* table, double branch,
                                                      Workspace& workspace) {
  return Derivatives<SixPairs, GammaRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARYINVAR_6(const ModelArrays& model,
                                                           const Sites& sites, const double* table,
                                                           double branch, Workspace& workspace) {
  return Derivatives<SixPairs, InvariantRates>(model, sites, table, branch, workspace);
}
// The third round is for SevenPairs. A change to the parameters of a kernel has to be made in all
// three rounds, as the tables hold the functions side by side in places of the same type.
SIMD_CLONES int newviewGTRCATSECONDARY_7(const ModelArrays& model, const Sites& sites,
                                         const UpdateTask& task, Workspace& workspace) {
  return Update<SevenPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES int newviewGTRGAMMASECONDARY_7(const ModelArrays& model, const Sites& sites,
                                           const UpdateTask& task, Workspace& workspace) {
  return Update<SevenPairs, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRCATSECONDARY_7(const ModelArrays& model, const Sites& sites,
                                               const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SevenPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARY_7(const ModelArrays& model, const Sites& sites,
                                                 const EvaluateTask& task, Workspace& workspace) {
  return Evaluate<SevenPairs, GammaRates>(model, sites, task, workspace);
}
// The vectors are those of newviewGTRGAMMASECONDARY_7, which also serves the row for plain gamma
// rates.
SIMD_CLONES ExactSum evaluateGTRGAMMASECONDARYINVAR_7(const ModelArrays& model, const Sites& sites,
                                                      const EvaluateTask& task,
                                                      Workspace& workspace) {
  return Evaluate<SevenPairs, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGTRCATSECONDARY_7(const ModelArrays& model, const Sites& sites,
                                      const SumTableTask& task, Workspace& workspace) {
  return SumTable<SevenPairs, CatRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMASECONDARY_7(const ModelArrays& model, const Sites& sites,
                                     const SumTableTask& task, Workspace& workspace) {
  return SumTable<SevenPairs, GammaRates>(model, sites, task, workspace);
}
SIMD_CLONES void sumGAMMASECONDARYINVAR_7(const ModelArrays& model, const Sites& sites,
                                          const SumTableTask& task, Workspace& workspace) {
  return SumTable<SevenPairs, InvariantRates>(model, sites, task, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRCATSECONDARY_7(const ModelArrays& model, const Sites& sites,
                                                    const double* table, double branch,
                                                    Workspace& workspace) {
  return Derivatives<SevenPairs, CatRates>(model, sites, table, branch, workspace);
}
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARY_7(const ModelArrays& model, const Sites& sites,
                                                      const double* table, double branch,
                                                      Workspace& workspace) {
  return Derivatives<SevenPairs, GammaRates>(model, sites, table, branch, workspace);
}
// This takes the table of sumGAMMASECONDARYINVAR_7.
SIMD_CLONES BranchDerivatives coreGTRGAMMASECONDARYINVAR_7(const ModelArrays& model,
                                                           const Sites& sites, const double* table,
                                                           double branch, Workspace& workspace) {
  return Derivatives<SevenPairs, InvariantRates>(model, sites, table, branch, workspace);
}

}  // namespace

// Places are filled by position: update, evaluate, sum table, derivatives in a row, and CatRates,
// GammaRates, InvariantRates from row to row. The four kernels of a row differ in type, so
// swapping two of them does not compile. Swapping whole rows does compile and would run the wrong
// rate model.
const RateModelKernels sixteenPairKernels = {
    {{newviewGTRCATSECONDARY, evaluateGTRCATSECONDARY, sumGTRCATSECONDARY, coreGTRCATSECONDARY},
     {newviewGTRGAMMASECONDARY, evaluateGTRGAMMASECONDARY, sumGAMMASECONDARY,
      coreGTRGAMMASECONDARY},
     {newviewGTRGAMMASECONDARY, evaluateGTRGAMMASECONDARYINVAR, sumGAMMASECONDARYINVAR,
      coreGTRGAMMASECONDARYINVAR}}};
// Check the endings when editing: a kernel with _7 has the same type as one with _6 and would be
// accepted here without a warning.
const RateModelKernels sixPairKernels = {
    {{newviewGTRCATSECONDARY_6, evaluateGTRCATSECONDARY_6, sumGTRCATSECONDARY_6,
      coreGTRCATSECONDARY_6},
     {newviewGTRGAMMASECONDARY_6, evaluateGTRGAMMASECONDARY_6, sumGAMMASECONDARY_6,
      coreGTRGAMMASECONDARY_6},
     {newviewGTRGAMMASECONDARY_6, evaluateGTRGAMMASECONDARYINVAR_6, sumGAMMASECONDARYINVAR_6,
      coreGTRGAMMASECONDARYINVAR_6}}};
// The update for gamma rates stands in the second and the third row here too, so replacing it
// means changing both places.
const RateModelKernels sevenPairKernels = {
    {{newviewGTRCATSECONDARY_7, evaluateGTRCATSECONDARY_7, sumGTRCATSECONDARY_7,
      coreGTRCATSECONDARY_7},
     {newviewGTRGAMMASECONDARY_7, evaluateGTRGAMMASECONDARY_7, sumGAMMASECONDARY_7,
      coreGTRGAMMASECONDARY_7},
     {newviewGTRGAMMASECONDARY_7, evaluateGTRGAMMASECONDARYINVAR_7, sumGAMMASECONDARYINVAR_7,
      coreGTRGAMMASECONDARYINVAR_7}}};

}  // namespace tarpan
