/*
 * Keeps the model, its alphabet and the flags for what is estimated in step with one another when
 * one of them changes.
 */
#include "sorrel/options/model_choice.hpp"

#include "sorrel/models/model_setup.hpp"

namespace sorrel {
namespace {

void SetAlphabet(Subst_Model& model, Alphabet_Code alphabet) {
  // The flag means one thing for nucleotides and another for amino acids.
  if (model.alphabet != alphabet) model.optim.opt_freqs = false;
  model.alphabet = alphabet;
  model.n_states = alphabet == kAminoAcids ? 20 : 4;
  model.step = 1;
}

}  // namespace

bool HasKappa(const Subst_Model& model) {
  const Model_Code code = model.model_code;
  return code == kK80 || code == kHKY85 || code == kF84 || code == kTN93;
}

bool EstimatesParameters(const Optim_Settings& optim) {
  return optim.opt_alpha || optim.opt_kappa || optim.opt_lambda || optim.opt_pinvar ||
         optim.opt_rates;
}

// The code is stored first because HasKappa and HasEqualFrequencies read it from the model. Kappa
// is switched off for models without it but not switched on again on return, and TN93 takes lambda
// along only if kappa is still estimated.
void ChooseModel(Subst_Model& model, Model_Code code, const std::string& name) {
  model.model_code = code;
  model.model_name = name;
  SetAlphabet(model, AlphabetOf(code));
  Optim_Settings& optim = model.optim;
  if (!HasKappa(model)) optim.opt_kappa = optim.opt_lambda = false;
  if (code == kTN93 && optim.opt_kappa) optim.opt_lambda = true;
  if (code == kGTR) optim.opt_rates = true;
  if (HasEqualFrequencies(model)) optim.opt_freqs = false;
}

// A model that fits stays: GTR is kept for nucleotides, but gives way to LG for amino acids.
void ChooseAlphabet(Subst_Model& model, Alphabet_Code alphabet) {
  if (alphabet != AlphabetOf(model.model_code)) {
    if (alphabet == kNucleotides) ChooseModel(model, kHKY85, "HKY85");
    if (alphabet == kAminoAcids) ChooseModel(model, kLG, "LG");
  }
  SetAlphabet(model, alphabet);
}

// Clears what ChooseModel can leave behind, such as opt_rates after a step from GTR to JC69.
void DropForeignParameters(Subst_Model& model) {
  Optim_Settings& optim = model.optim;
  optim.opt_kappa = optim.opt_kappa && HasKappa(model);
  optim.opt_lambda = optim.opt_lambda && model.model_code == kTN93;
  optim.opt_rates = optim.opt_rates && HasFreeRates(model);
}

}  // namespace sorrel
