#pragma once

#include <span>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Distances from the shares of the pairs of states that two sequences show, without a model of the
// rates; -1 when there is none. `F` is changed.

// For the model's frequencies.
double General_Dist(std::span<double> F, Subst_Model& model);

// For the frequencies of the n states in the two sequences, with gamma rates of the shape `alpha`,
// or one rate when it is negative.
double GTR_Dist(std::span<double> F, double alpha, int n);

}  // namespace sorrel
