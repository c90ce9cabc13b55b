#pragma once

#include <array>
#include <span>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// All bases are equally frequent under the model.
bool HasEqualFrequencies(const Subst_Model& model);

// The model has a rate for each pair of bases, some of which may be the same.
bool HasFreeRates(const Subst_Model& model);

// Gives the model its starting values for an alignment: frequencies, rates, decomposition.
void Init_Model(Compressed_Align& data, Subst_Model& model);

// Brings everything that follows from the parameters up to date. `revision` changes when transition
// probabilities do.
void Set_Model_Parameters(Subst_Model& model);

// Gives the model the frequencies of the states in an alignment.
void CountFrequencies(const Compressed_Align& data, Subst_Model& model);

// Finds out which exchangeabilities share a rate from the equal characters of `custom_string`.
void Translate_Custom_Mod_String(Subst_Model& model);

// The rate matrices with a mean rate of 1. `rates` become the exchangeabilities relative to GT.
void Update_Qmat_GTR(std::array<double, 6>& rates, const std::array<double, 6>& params,
                     const std::array<int, 6>& map, std::span<const double> pi,
                     std::span<double> qmat);
void Update_Qmat_HKY(double kappa, std::span<const double> pi, std::span<double> qmat);

}  // namespace sorrel
