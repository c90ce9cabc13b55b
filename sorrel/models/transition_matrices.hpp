#pragma once

#include <span>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Writes the transition probabilities over the length `l`: row = state at the start, column = at
// the end. Lengths below 1e-10 count as none.
void PMat(double l, const Subst_Model& model, std::span<double> matrix);

// The same for one kind of model.
void PMat_K80(double l, double kappa, std::span<double> matrix);
void PMat_TN93(double l, const Subst_Model& model, std::span<double> matrix);
void PMat_Empirical(double l, const Subst_Model& model, std::span<double> matrix);

// `length` at the rate of a class, within the bounds that a length may have.
double LengthAtRate(double length, double rate);

}  // namespace sorrel
