/*
 * Defines the parameters of the substitution process: rate ratio, rate matrix, state frequencies
 * and the choice of amino-acid model. Each definition at the end joins a function that sets up the
 * parameter with one that gives its start values. The first turns the user's settings into an id,
 * the numbers of values and the column headers. It has to run before the rows are allocated,
 * because those numbers fix the places that the start functions write to.
 */
#include <algorithm>
#include <numeric>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/empirical_frequencies.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

// The ratio of transition and transversion rates.

void DefineTratio(Param& param) {
  DefineValue(param);
  // Two rates need two column headers, though the parameter is still a single value.
  if (SettingsOf(param).tratioFormat != "Ratio") param.paramHeader = {"ti", "tv"};
}

// The rates of a reversible rate matrix.

void DefineRevMat(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  const bool isProtein = ModelOf(param).dataType == PROTEIN;
  const int numStates = isProtein ? 20 : 4;
  // One rate for each unordered pair of states: 4 * 3 / 2 = 6 for nucleotides and 20 * 19 / 2 =
  // 190 for amino acids. The loops below name them in the order in which they are stored: AC, AG,
  // AT, CG, CT, GT.
  param.nValues = numStates * (numStates - 1) / 2;
  for (int i = 0; i < numStates; ++i) {
    for (int j = i + 1; j < numStates; ++j) {
      const auto letter = isProtein ? StateCode_AA : StateCode_NUC4;
      param.paramHeader.push_back(common::Format("r(%c<->%c)", letter(i), letter(j)));
    }
  }
  // Where the grouping of rates is sampled too, the integers hold the group of each of the six
  // rates. The early return keeps this id from being replaced by that of a prior.
  if (!isProtein && settings.nst == "Mixed") {
    param.paramId = kRevmatMixed;
    param.printParam = YES;
    // Replaces the upper bound of 1.0 in the definition.
    param.max = 1000000.0;
    param.nIntValues = 6;
    param.paramHeader.insert(param.paramHeader.end(), {"gtrsubmodel", "k_revmat"});
    return;
  }
  SetPrior(param, PriorOf(settings, *PriorRowsOf(param)[0]));
}

Status StartRevMat(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  const ModelParams& settings = SettingsOf(param);
  std::ranges::fill(row.intValues, 0);  // all rates in one group
  std::ranges::fill(row.values, 1.0);
  // Other priors start from equal rates.
  if (param.paramId == kRevmatFixed) {
    std::ranges::copy(PriorOf(settings, *PriorRowsOf(param)[0]).numbers, row.values.begin());
  }
  // Rates are kept as proportions, so fixed ones can be given on any scale: 1, 4, 1, 1, 4, 1 add
  // up to 12 and become 1/12 and 1/3.
  const KesFlt sum = std::accumulate(row.values.begin(), row.values.end(), KesFlt{0.0});
  for (KesFlt& rate : row.values) rate /= sum;
  return NO_ERROR;
}

// State frequencies: the sub-values. The values are the parameters of their Dirichlet prior.

std::string NameOfState(const Param& param, int state) {
  static constexpr std::array<const char*, 20> kAminoAcids = {
      "Ala", "Arg", "Asn", "Asp", "Cys", "Gln", "Glu", "Gly", "His", "Ile",
      "Leu", "Lys", "Met", "Phe", "Pro", "Ser", "Thr", "Trp", "Tyr", "Val"};
  const ModelInfo& model = ModelOf(param);
  if (model.dataType == PROTEIN) return kAminoAcids[state];
  if (model.dataType == RESTRICTION) return std::to_string(state);
  if (model.nucModelId == NUCMODEL_DOUBLET) return State_DOUBLET(state);
  // Codons are named by the genetic code of the first division, also where several share the
  // parameter.
  if (model.nucModelId == NUCMODEL_CODON) return State_CODON(state, param.relParts[0]);
  return {StateCode_NUC4(state)};
}

// Amino-acid models other than these three have frequencies of their own.
int FreqsOfAaModel(const ModelParams& settings, int id) {
  // A sampled model brings its frequencies along, whatever prior the user has set for them.
  if (settings.aaModelPr != "Fixed") return kStateFreqOfModel;
  if (settings.aaModel == "Poisson") return kStateFreqEqual;
  // These two leave the choice to the user's settings, so the id passed in is kept.
  return settings.aaModel == "Equalin" || settings.aaModel == "Gtr" ? id : kStateFreqOfModel;
}

// The order matters: the id follows from the prior, a protein model may then override it, and only
// the final id tells whether the frequencies are sampled. Nucleotides with a Dirichlet prior get 4
// values and 4 sub-values; with fixed frequencies they get no values but still 4 sub-values.
void DefineStateFreqs(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  // Any other type means equal frequencies.
  const int fixedId = settings.stateFreqsFixType == "User"        ? kStateFreqUser
                      : settings.stateFreqsFixType == "Empirical" ? kStateFreqEmpirical
                                                                  : kStateFreqEqual;
  param.paramId = settings.stateFreqPr == "Dirichlet" ? kStateFreqDirichlet : fixedId;
  if (ModelOf(param).dataType == PROTEIN) param.paramId = FreqsOfAaModel(settings, param.paramId);
  param.printParam = param.paramId == kStateFreqDirichlet;
  param.nSubValues = settings.nStates;
  param.nValues = param.printParam ? settings.nStates : 0;
  for (int state = 0; state < settings.nStates; ++state) {
    param.paramHeader.push_back("pi(" + NameOfState(param, state) + ")");
  }
}

Status StartStateFreqs(const Param& param, const ParamRow& row, Seed& /*seed*/) {
  const ModelParams& settings = SettingsOf(param);
  const std::span<KesFlt> freqs = row.subValues;
  // Equal frequencies are the start under a Dirichlet prior too, and they remain wherever no
  // branch below replaces them, as for a model whose id is still negative.
  std::ranges::fill(freqs, 1.0 / param.nSubValues);
  if (param.paramId == kStateFreqDirichlet) {
    // A count of 0 passes as well. With 4 states, a count of 16 is refused before any parameters
    // are copied.
    if (settings.numDirParams != 0 && settings.numDirParams != settings.nStates) {
      return Refuse(
          "Mismatch between number of dirichlet parameters (%d) and the number of states (%d)\n",
          settings.numDirParams, settings.nStates);
    }
    std::copy_n(settings.stateFreqsDir.begin(), param.nValues, row.values.begin());
  } else if (param.paramId == kStateFreqUser) {
    std::copy_n(settings.stateFreqsFix.begin(), param.nSubValues, freqs.begin());
  } else if (param.paramId == kStateFreqEmpirical) {
    // Counted over all divisions that share the parameter.
    std::ranges::copy(GetEmpiricalFreqs(param.relParts), freqs.begin());
  } else if (param.paramId == kStateFreqOfModel && ModelOf(param).aaModelId >= 0) {
    std::ranges::copy(GetAaRates(ModelOf(param).aaModelId).pi, freqs.begin());
  }
  return NO_ERROR;
}

// Frequencies of standard characters: the value is the parameter of their symmetric Dirichlet
// prior.

// Of the characters that are in the analysis; two at least.
int MostStates(const std::vector<int>& divisions) {
  // With no columns at all the result is still 2. Characters with 2, 4 and 3 states give 4.
  int most = 2;
  for (const int division : divisions) {
    const ModelInfo& model = modelSettings[division];
    for (int column = model.firstCompCol; column < model.endCompCol; ++column) {
      const int character = compressedData.origChar[column];
      // A negative number can't index the characters, so such columns are passed over.
      if (character >= 0) most = std::max(most, characters.charInfo[character].numStates);
    }
  }
  return most;
}

void DefineSymDir(Param& param) {
  const int mostStates = MostStates(param.relParts);
  // All divisions that share the parameter get the same number of states, the largest found in any
  // of them.
  for (const int division : param.relParts) modelSettings[division].numModelStates = mostStates;
  DefineValue(param);
  // Relies on the id for more than two states coming directly after its two-state counterpart.
  // DefineValue must have set the id before this step.
  if (mostStates > 2) ++param.paramId;
  // Comes last, so that neither step above can change the id again. With equal frequencies there
  // is nothing to sample.
  if (HasEqualStandardFreqs(SettingsOf(param))) {
    param.paramId = kSymDirEqual;
    param.nValues = 0;
  }
}

// The amino-acid model, where it is sampled.

void DefineAaModel(Param& param) {
  param.paramId = kAaModelMixed;
  param.printParam = YES;
  param.nValues = 1;
  // The sub-values hold the prior probability of each model, while the value is the index of the
  // current one.
  param.nSubValues = kAaMatrices;
  param.paramHeader = {"aamodel"};
}

Status StartAaModel(const Param& param, const ParamRow& row, Seed& seed) {
  // The draw takes only the number of models; the prior probabilities play no part in it. It also
  // advances the seed, unlike the other start functions written out here.
  row.values[0] = RandomIndex(param.nSubValues, seed);
  std::ranges::copy(SettingsOf(param).aaModelPrProbs, row.subValues.begin());
  return NO_ERROR;
}

}  // namespace

const ParamDefinition tratioParam = {"Tratio",     "Transition and transversion rates",
                                     0.0,          kInfinity,
                                     DefineTratio, StartNear,
                                     &kTratioPr,   "kappa",
                                     1.0};
// Rates and frequencies are proportions, hence the bounds of 0 and 1 here and in the next
// definition.
const ParamDefinition revMatParam = {
    "Revmat", "Rates of reversible rate matrix", 0.0, 1.0, DefineRevMat, StartRevMat};
const ParamDefinition stateFreqParam = {
    "Pi", "Stationary state frequencies", 0.0, 1.0, DefineStateFreqs, StartStateFreqs};
// A Dirichlet parameter must be positive, so the lower bound lies just above zero.
const ParamDefinition symDirParam = {"Alpha_symdir",
                                     "Symmetric diricihlet/beta distribution alpha_i parameter",
                                     1e-30,
                                     kInfinity,
                                     DefineSymDir,
                                     StartNear,
                                     &kSymDirPr,
                                     "alpha_symdir",
                                     1.0};
// The upper bound is the last index, as models are counted from 0.
const ParamDefinition aaModelParam = {"Aamodel",       "Aminoacid model", 0.0,
                                      kAaMatrices - 1, DefineAaModel,     StartAaModel};

}  // namespace kestrel
