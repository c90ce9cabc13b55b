#pragma once

#include <span>

#include "sorrel/numerics/line_search.hpp"
#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// Searches for distances. The brackets start from two values and hold negative log-likelihoods.

// The best distance of sequences i and j.
Bracket Dist_Seq_Brak(double ax, double bx, const Compressed_Align& data, int i, int j,
                      Subst_Model& model);
double Dist_Seq_Brent(double ax, double bx, double cx, double tol, double& xmin,
                      const Compressed_Align& data, int i, int j, Subst_Model& model);

// The best distance of the first two sequences, searched from `distance` on.
double Optimize_Dist(Subst_Model& model, double distance, const Compressed_Align& data);

// The best distance for the shares (or counts) of state pairs in `F`.
Bracket Dist_F_Brak(double ax, double bx, std::span<const double> F, Subst_Model& model);

// The distance of taxa x and y that fits best to all others. The values are the misfit, and the
// result its negative.
Bracket Missing_Dist_Brak(double ax, double bx, int x, int y, const Dist_Matrix& matrix);
double Missing_Dist_Brent(double ax, double bx, double cx, double tol, int n_iter_max, int x, int y,
                          Dist_Matrix& matrix);
double Opt_Missing_Dist(int x, int y, Dist_Matrix& matrix);

}  // namespace sorrel
