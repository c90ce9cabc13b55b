#pragma once

#include <memory>
#include <span>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// The log-likelihood of a distance for the shares (or counts) of state pairs in `F`, which has a
// matrix for each rate class.
double Lk_Dist(std::span<const double> F, double distance, Subst_Model& model);

// Moves `distance` to its maximum-likelihood value and returns the log-likelihood there.
double Opt_Dist_F(double& distance, std::span<const double> F, Subst_Model& model);

// The maximum-likelihood distances of all pairs, at most 2; -1 where two sequences have no site in
// common. One rate for all sites.
std::unique_ptr<Dist_Matrix> ML_Dist(const Compressed_Align& data, const Subst_Model& model);

}  // namespace sorrel
