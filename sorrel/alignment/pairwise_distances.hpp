#pragma once

#include <memory>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// Jukes-Cantor distances for any number of states, at most 2.
std::unique_ptr<Dist_Matrix> JC69_Dist(const Compressed_Align& data, const Subst_Model& model);

// Kimura's two-parameter distances with gamma rates of the given shape, at most 2; -1 where there
// is none.
std::unique_ptr<Dist_Matrix> K80_dist(const Compressed_Align& data, double shape);

// Estimates the missing distance of taxa x and y from all others.
void Fill_Missing_Dist_XY(int x, int y, Dist_Matrix& matrix);

// How badly the distance `value` of x and y fits into a tree with all others.
double Least_Square_Missing_Dist_XY(int x, int y, double value, const Dist_Matrix& matrix);

// Fills every negative distance, row by row.
void Fill_Missing_Dist(Dist_Matrix& matrix);

}  // namespace sorrel
