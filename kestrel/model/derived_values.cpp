/*
 * Recomputes the quantities that depend on a parameter's values, after those values have changed.
 * RefreshDerived picks the work by parameter type, reads the new values from the given state and
 * writes the results back into the same state through Change. Small helpers fill spans that view
 * the parameter's own rows, so nothing has to be copied back; the lengths and rates of relaxed
 * clocks are left to their own module.
 */
#include "kestrel/model/derived_values.hpp"

#include <algorithm>

#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/relaxed_clocks.hpp"
#include "kestrel/numerics/discrete_gamma.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/m10_sub_values.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// The classes of M10: those of a beta distribution, then those of a gamma distribution above 1.
void RefreshOmegaClasses(const ParamRow& row, int numBetaCats) {
  const M10SubValues m10(row.subValues);
  // The values hold the beta classes first and the gamma classes after them; both spans view the
  // row, so the calls below write into it directly.
  const std::span<KesFlt> beta = row.values.first(numBetaCats);
  const std::span<KesFlt> gamma = row.values.subspan(numBetaCats);
  BetaBreaks(m10.betaShapes[0], m10.betaShapes[1], beta);
  DiscreteGamma(gamma, m10.gammaShapes[0], m10.gammaShapes[1], false);
  // The shift puts the gamma classes above 1, while those of the beta distribution stay between 0
  // and 1.
  for (KesFlt& omega : gamma) omega += 1.0;
  // Classes of one group weigh the same: a group frequency of 0.6 over 4 classes gives 0.15 to
  // each.
  const auto share = [](KesFlt freq, std::span<KesFlt> classes) {
    return freq / static_cast<KesFlt>(classes.size());
  };
  std::ranges::fill(m10.classFreqs.first(beta.size()), share(m10.freqs[0], beta));
  std::ranges::fill(m10.classFreqs.last(gamma.size()), share(m10.freqs[1], gamma));
}

// Binary standard characters share the frequencies of beta categories: a pair for each.
void RefreshBinaryFreqs(KesFlt alpha, std::span<KesFlt> pairs) {
  std::vector<KesFlt> first(pairs.size() / 2);
  BetaBreaks(alpha, alpha, first);
  for (std::size_t i = 0; i < first.size(); ++i) {
    // The two frequencies of a pair add up to 1: a category value of 0.3 is stored as 0.3, 0.7.
    pairs[2 * i] = first[i];
    pairs[2 * i + 1] = 1.0 - first[i];
  }
}

// The matrices for the different category counts lie one after another in subValues, count * count
// values each. Counts of 4 and 5 would take the first 16 values and the next 25, so the order of
// CategoryCounts decides where a matrix is found.
void RefreshCategoryChanges(const Param& correlation, const ParamRow& row) {
  std::span<KesFlt> matrices = row.subValues;
  for (const int count : CategoryCounts(correlation)) {
    AutodGamma(matrices.first(count * count), row.values[0], count);
    matrices = matrices.subspan(count * count);
  }
}

void RefreshStateFreqs(const Param& aaModel, EditableState& state) {
  // The value is the model's index stored as a floating-point number. Its frequencies go to the
  // state frequency parameter of each division that shares the model, so this changes other
  // parameters than the one passed in.
  const int model = static_cast<int>(state.Values(aaModel)[0]);
  for (const int division : aaModel.relParts) {
    const Param* stateFreq = modelSettings[division].stateFreq;
    std::ranges::copy(GetAaRates(model).pi, state.Change(*stateFreq).subValues.begin());
  }
}

}  // namespace

void RefreshDerived(const Param& param, EditableState& state) {
  switch (param.paramType) {
    case PARAM_OMEGA:
      // Only omega parameters with ids from kOmegaM10 on have classes to derive. The number of
      // beta classes comes from the first division that shares the parameter.
      if (param.paramId >= kOmegaM10) {
        RefreshOmegaClasses(state.Change(param), modelParams[param.relParts[0]].numM10BetaCats);
      }
      break;
    case PARAM_STATEFREQ:
      if (param.hasBinaryStd && param.paramId != kSymDirEqual) {
        // The first division sharing the parameter gives the number of categories; each takes two
        // frequencies, hence 2 * numBetaCats.
        const int numBetaCats = modelSettings[param.relParts[0]].numBetaCats;
        RefreshBinaryFreqs(state.Values(param)[0],
                           state.Change(param).stdStateFreqs.first(2 * numBetaCats));
      }
      break;
    case PARAM_SHAPE: {
      const KesFlt shape = state.Values(param)[0];
      // One shape serves as both parameters of the gamma distribution, so the category rates
      // follow from a single value.
      DiscreteGamma(state.Change(param).subValues, shape, shape, false);
      break;
    }
    case PARAM_CORRELATION:
      RefreshCategoryChanges(param, state.Change(param));
      break;
    case PARAM_AAMODEL:
      RefreshStateFreqs(param, state);
      break;
    case PARAM_CPPEVENTS:
      UpdateCppEvolLengths(param, state.Tree(param).root->left, state);
      break;
    case PARAM_TK02BRANCHRATES:
      UpdateTK02EvolLengths(param, state);
      break;
    case PARAM_IGRBRANCHLENS:
      UpdateIgrBranchRates(param, state);
      break;
    default:
      break;
  }
}

}  // namespace kestrel
