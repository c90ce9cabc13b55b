#pragma once

#include <string>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// The ratio of transitions to transversions is a parameter of the model.
bool HasKappa(const Subst_Model& model);

bool EstimatesParameters(const Optim_Settings& optim);

// Takes the model, the alphabet that goes with it, and what is usually estimated under it.
void ChooseModel(Subst_Model& model, Model_Code code, const std::string& name);

// Takes the alphabet, and its usual model unless the present one fits.
void ChooseAlphabet(Subst_Model& model, Alphabet_Code alphabet);

// Estimates no parameter that the model doesn't have.
void DropForeignParameters(Subst_Model& model);

}  // namespace sorrel
