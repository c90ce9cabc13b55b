#pragma once

#include <span>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Transition probabilities over the length `l`, averaged over a continuous gamma distribution of
// rates with mean 1. A model with one rate class has practically one rate.
void PMat_Gamma(double l, const Subst_Model& model, std::span<double> matrix);

// The identity.
void PMat_Zero_Br_Len(const Subst_Model& model, std::span<double> matrix);

}  // namespace sorrel
