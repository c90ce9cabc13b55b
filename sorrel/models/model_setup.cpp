/*
 * Prepares a substitution model for use and keeps its derived values up to date. Init_Model comes
 * first: it takes frequencies from the data, resets the parameters that are to be optimised and
 * sets up the nucleotide or amino acid matrix. Set_Model_Parameters then follows each change of a
 * parameter and recomputes only what depends on it, by comparing the present values with those of
 * the last computation. A new `revision` stamp tells users of the matrices and rate classes that
 * these have changed. Amino acid matrices are built in Init_Model alone.
 */
#include "sorrel/models/model_setup.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/models/decomposition.hpp"
#include "sorrel/models/protein_rate_file.hpp"
#include "sorrel/models/protein_tables.hpp"
#include "sorrel/numerics/gamma_rates.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {
namespace {

// A state that never occurs keeps this frequency, since a matrix can't be decomposed without it.
constexpr double kMinFrequency = 1e-8;

void SetFrequencies(std::span<const double> freqs, Subst_Model& model) {
  double sum = 0.0;
  for (int i = 0; i < model.n_states; ++i) {
    sum += model.freqs[i] = std::max(freqs[i], kMinFrequency);
  }
  for (double& frequency : model.freqs) frequency /= sum;
}

// Makes a rate matrix of the products in `qmat`: rows that sum to 0, a mean rate of 1. The mean
// rate before is returned.
double FinishQmat(std::span<const double> pi, std::span<double> qmat) {
  const std::size_t n = pi.size();
  double mean = 0.0;
  for (std::size_t i = 0; i < n; ++i) {
    double sum = 0.0;
    for (std::size_t j = 0; j < n; ++j) {
      if (j != i) sum += qmat[i * n + j];
    }
    // For four equal frequencies and equal exchangeabilities each row has three products of 0.25.
    // The diagonal becomes -0.75 and the mean 0.75, and scaling turns them into rates of 1/3 and
    // -1.
    qmat[i * n + i] = -sum;
    mean += pi[i] * sum;
  }
  for (double& rate : qmat) rate /= mean;
  return mean;
}

// With one ratio for each kind of transition.
void UpdateQmatTN93(double purines, double pyrimidines, std::span<const double> pi,
                    std::span<double> qmat) {
  for (int i = 0; i < 4; ++i) {
    // A and G have even numbers, C and T odd ones.
    const double transition = i % 2 == 0 ? purines : pyrimidines;
    // The diagonal gets a value too, but FinishQmat leaves it out of the sums and overwrites it.
    for (int j = 0; j < 4; ++j) qmat[i * 4 + j] = i % 2 == j % 2 ? transition * pi[j] : pi[j];
  }
  FinishQmat(pi, qmat);
}

// The frequencies that the weights stand for, none of them near 0.
void EstimateFrequencies(Subst_Model& model) {
  // An optimiser may move the weights freely: the sign is dropped and only their ratios count.
  std::transform(model.freqs_unscaled.begin(), model.freqs_unscaled.end(), model.freqs.begin(),
                 [](double weight) { return std::abs(weight); });
  double sum = std::accumulate(model.freqs.begin(), model.freqs.end(), 0.0);
  for (double& frequency : model.freqs) frequency /= sum;
  // Raising a small value changes the sum, and dividing by it shifts all values again, so this
  // repeats until the sum is within 1% of 1. Weights of 100, 0.5, 40 and 7 give a second frequency
  // of 0.0034, which is raised to 0.01. The sum is then 1.0066, so one round is enough, and the
  // frequency ends at 0.0099.
  do {
    for (double& frequency : model.freqs) frequency = std::clamp(frequency, 0.01, 0.99);
    sum = std::accumulate(model.freqs.begin(), model.freqs.end(), 0.0);
    for (double& frequency : model.freqs) frequency /= sum;
  } while (sum < 0.99 || sum > 1.01);
}

// F84 has one ratio for both kinds of transition. Some ratios are impossible with some frequencies:
// then it is raised.
void SettleRatioOfF84(Subst_Model& model) {
  const double purines = model.freqs[0] + model.freqs[2];
  const double pyrimidines = model.freqs[1] + model.freqs[3];
  const double given = model.kappa;
  bool raised = false;
  for (;;) {
    // With 0.9 purines and a kappa of 0.4, a is 1 and lambda is 1.1 / -0.1, which is negative. Two
    // steps of 10% raise kappa to 0.484, where a is 0.826 and lambda about 12.6.
    const double a = (purines - pyrimidines) / (2.0 * model.kappa);
    model.lambda = (pyrimidines + a) / (purines - a);
    if (model.lambda >= 0.0) break;
    model.kappa += model.kappa / 10.0;
    raised = true;
  }
  // An estimated kappa may be moved silently. A fixed one was chosen by the user, so the change is
  // remembered and reported.
  if (!raised || model.optim.opt_kappa) return;
  // Only the first value is kept: on later calls `kappa` may already be a raised one.
  if (!model.impossible_kappa) model.impossible_kappa = given;
  if (!model.optim.print) return;
  Sorrel_Printf("\n. WARNING: This transition/transversion ratio\n");
  Sorrel_Printf("  is impossible with these base frequencies!\n");
  Sorrel_Printf("  The ratio is now set to %.3f\n", model.kappa);
}

void DecomposeNucleotides(Subst_Model& model) {
  if (model.kappa < 0.0) model.kappa = 1e-5;
  if (model.model_code == kF84) SettleRatioOfF84(model);
  if (HasFreeRates(model)) {
    Update_Qmat_GTR(model.gtr_rates, model.gtr_rates_unscaled, model.rate_map, model.freqs,
                    model.qmat);
    DecomposeQmat(model);
  } else {
    const double pyrimidines = 2.0 * model.kappa / (model.lambda + 1.0);
    UpdateQmatTN93(model.lambda * pyrimidines, pyrimidines, model.freqs, model.qmat);
    DecomposeTN93(model);
  }
}

// Everything that the matrix of a nucleotide model depends on.
std::vector<double> MatrixParameters(const Subst_Model& model) {
  std::vector<double> parameters{static_cast<double>(model.model_code), model.kappa, model.lambda};
  parameters.insert(parameters.end(), model.freqs.begin(), model.freqs.end());
  if (HasFreeRates(model)) {
    for (const int parameter : model.rate_map) {
      parameters.push_back(model.gtr_rates_unscaled[parameter]);
    }
  }
  return parameters;
}

void ResetOptimisedParameters(Subst_Model& model) {
  const Optim_Settings& optim = model.optim;
  if (model.alphabet == kNucleotides) {
    if (optim.opt_kappa) model.kappa = 4.0;
    if (optim.opt_rates) model.gtr_rates_unscaled.fill(1.0);
  }
  // Brings back the ratio that the user gave before SettleRatioOfF84 raised it, as other data may
  // have frequencies that allow it. The exchange also clears the memory, so a new raise is
  // reported again.
  if (model.impossible_kappa) model.kappa = *std::exchange(model.impossible_kappa, std::nullopt);
  if (optim.opt_alpha) model.alpha = 1.0;
  if (optim.opt_pinvar) model.pinvar = 0.2;
}

void InitNucleotides(Subst_Model& model) {
  model.lambda = 1.0;
  if (HasEqualFrequencies(model)) model.freqs.assign(4, 0.25);
  // These models have no separate ratio, so any value of kappa given for them is replaced.
  if (model.model_code == kJC69 || model.model_code == kF81 || HasFreeRates(model)) {
    model.kappa = 1.0;
  }
  if (model.model_code == kGTR) model.custom_string = "012345";
  if (HasFreeRates(model)) Translate_Custom_Mod_String(model);
  if (model.model_code == kCustom && model.optim.user_freqs_given) {
    SetFrequencies(model.user_freqs, model);
  }
}

void ReadRateFile(Subst_Model& model) {
  Sorrel_Printf("\n");
  Sorrel_Printf("\n. Enter the rate matrix file name > ");
  std::string name = Getstring_Stdin();
  const FileStream file = Openfile(name, kOpenToRead);
  Sorrel_Printf("\n");
  // 20 rows of 20 exchangeabilities, followed by the 20 frequencies.
  model.rateFile.assign(420, 0.0);
  const std::span<double> numbers(model.rateFile);
  Read_Qmat(numbers.first(400), numbers.last(20), file.get());
}

// Some models never exchange certain states directly. Where the states between are missing from the
// data, the other frequencies would make columns of the alignment impossible.
void LinkAllStates(std::span<double> exchangeabilities) {
  constexpr double kSmallest = 1e-12;  // of the mean; a hundredth would drown in rounding errors
  const double sum = std::accumulate(exchangeabilities.begin(), exchangeabilities.end(), 0.0);
  const double smallest = kSmallest * sum / static_cast<double>(exchangeabilities.size());
  for (int i = 0; i < 400; ++i) {
    // The diagonal elements are 0, 21, 42 and so on. They stay as they are, since FinishQmat sets
    // them.
    if (i % 21 != 0) exchangeabilities[i] = std::max(exchangeabilities[i], smallest);
  }
}

void InitAminoAcids(const Compressed_Align& data, Subst_Model& model) {
  std::vector<double> pi(20);
  model.qmat.assign(400, 0.0);
  if (model.model_code == kRateFile) {
    // The numbers stay in the model, so the user is asked for the file only once.
    if (model.rateFile.empty()) ReadRateFile(model);
    std::copy_n(model.rateFile.begin(), 400, model.qmat.begin());
    std::copy_n(model.rateFile.begin() + 400, 20, pi.begin());
  } else {
    Init_Qmat(model.model_code, model.qmat, pi);
  }
  if (model.optim.opt_freqs) {
    pi.assign(data.base_freqs.begin(), data.base_freqs.end());
    // Needed before the products with the frequencies are formed, because the lower bound is meant
    // for the exchangeabilities alone.
    LinkAllStates(model.qmat);
  }
  SetFrequencies(pi, model);
  // Column j is multiplied by the frequency of state j. The division by 100 cancels out in the
  // scaled matrix but not in `mean_rate`.
  for (int i = 0; i < 400; ++i) model.qmat[i] *= model.freqs[i % 20] / 100.0;
  model.mean_rate = FinishQmat(model.freqs, model.qmat);
  DecomposeQmat(model);
  // Set_Model_Parameters doesn't look at amino acid matrices, so the new one has to be announced
  // here.
  model.revision = NextStamp();
}

}  // namespace

bool HasEqualFrequencies(const Subst_Model& model) {
  return model.model_code == kJC69 || model.model_code == kK80;
}

bool HasFreeRates(const Subst_Model& model) {
  return model.model_code == kGTR || model.model_code == kCustom;
}

void CountFrequencies(const Compressed_Align& data, Subst_Model& model) {
  SetFrequencies(data.base_freqs, model);
}

void Translate_Custom_Mod_String(Subst_Model& model) {
  model.rate_map_count.fill(0);
  model.n_diff_rates = 0;
  const std::string_view characters(model.custom_string);
  for (int k = 0; k < 6; ++k) {
    const std::size_t first = characters.find(characters[k]);
    // A character seen before gets the number of its first occurrence, a new one the next free
    // number. "abcdbe" becomes 0, 1, 2, 3, 1, 4, with 5 different rates and a count of 2 for
    // number 1. The string needs at least six characters.
    model.rate_map[k] = static_cast<int>(first) < k ? model.rate_map[first] : model.n_diff_rates++;
    ++model.rate_map_count[model.rate_map[k]];
  }
}

void Update_Qmat_GTR(std::array<double, 6>& rates, const std::array<double, 6>& params,
                     const std::array<int, 6>& map, std::span<const double> pi,
                     std::span<double> qmat) {
  constexpr double kMinRate = 0.001;
  // The lower bound also keeps the last rate, by which all are divided next, away from 0.
  for (int k = 0; k < 6; ++k) rates[k] = std::max(params[map[k]], kMinRate);
  const double last = rates[5];
  for (double& rate : rates) rate /= last;
  int k = 0;
  for (int i = 0; i < 4; ++i) {
    // The pairs come in the order AC, AG, AT, CG, CT, GT, which gives the positions in `rates`,
    // the map and the custom string their meaning.
    for (int j = i + 1; j < 4; ++j, ++k) {
      qmat[i * 4 + j] = rates[k] * pi[j];
      qmat[j * 4 + i] = rates[k] * pi[i];
    }
  }
  FinishQmat(pi, qmat);
}

void Update_Qmat_HKY(double kappa, std::span<const double> pi, std::span<double> qmat) {
  UpdateQmatTN93(kappa, kappa, pi, qmat);
}

void Set_Model_Parameters(Subst_Model& model) {
  bool changed = false;
  const std::vector<double> classes{model.alpha, static_cast<double>(model.n_rate_classes),
                                    static_cast<double>(model.use_median)};
  if (classes != model.classified) {
    DiscreteGamma(model.gamma_probs, model.gamma_rates, model.alpha, model.alpha, model.use_median);
    model.classified = classes;
    changed = true;
  }
  // These classes are computed on each call and don't lead to a new stamp.
  if (model.n_br_rate_classes > 0) {
    DiscreteGamma(model.br_rate_probs, model.br_rate_values, model.br_rate_shape,
                  model.br_rate_shape, model.use_median);
  }
  if (model.alphabet == kNucleotides) {
    // Has to come before the comparison, which looks at the frequencies and not at the weights.
    if (model.optim.opt_freqs && !HasEqualFrequencies(model)) EstimateFrequencies(model);
    if (MatrixParameters(model) != model.decomposed) {
      DecomposeNucleotides(model);
      // Taken again after the decomposition, since that may have changed kappa and lambda. With
      // the values from before, an F84 model could seem changed on the next call and be decomposed
      // once more.
      model.decomposed = MatrixParameters(model);
      changed = true;
    }
  }
  // The proportion of invariable sites is in neither comparison, so a change of `pinvar` alone
  // leaves the stamp as it is.
  if (changed) model.revision = NextStamp();
}

void Init_Model(Compressed_Align& data, Subst_Model& model) {
  model.n_sites = data.init_len;
  // Without invariable sites in the model no pattern may count as one, so the marks in the data
  // are overwritten.
  if (!model.invar) data.invar.assign(data.n_patterns, 0);
  CountFrequencies(data, model);
  std::transform(model.freqs.begin(), model.freqs.end(), model.freqs_unscaled.begin(),
                 [](double frequency) { return 100.0 * frequency; });
  // Comes before the set-up by alphabet, which replaces kappa for the models that have none.
  ResetOptimisedParameters(model);
  if (model.alphabet == kNucleotides) {
    InitNucleotides(model);
  } else {
    InitAminoAcids(data, model);
  }
  Set_Model_Parameters(model);
  // Saved only now, because for F84 the call above may have raised kappa and has set lambda.
  model.saved_alpha = model.alpha;
  model.saved_pinvar = model.pinvar;
  model.saved_kappa = model.kappa;
  model.saved_lambda = model.lambda;
}

}  // namespace sorrel
