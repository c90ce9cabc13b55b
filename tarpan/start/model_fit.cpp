/*
 * Fits the model and branch lengths together, or takes the model from its file and fits the
 * lengths alone.
 */
#include "tarpan/start/model_fit.hpp"

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/other_starts.hpp"
#include "tarpan/optimise/smoothing.hpp"

namespace tarpan {

void FitModel(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
              double likelihoodEpsilon) {
  if (!adef.useBinaryModelFile) {
    modOpt(tr, adef, resetModel, testGaps, likelihoodEpsilon);
    return;
  }
  readBinaryModel(tr);
  // A small epsilon asks for a precise result; from kCoarseFit upwards, one evaluation and a short
  // smoothing are enough.
  if (likelihoodEpsilon < kCoarseFit) {
    FitLengthsOnly(tr);
    return;
  }
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 2.0);
}

}  // namespace tarpan
