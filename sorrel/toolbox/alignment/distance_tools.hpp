#pragma once

#include <memory>
#include <vector>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// The share of the sites that differ, among those where both characters are known; 1 where there is
// no such site.
std::unique_ptr<Dist_Matrix> Hamming_Dist(const Compressed_Align& data, const Subst_Model& model);

// Names the rows of a matrix and turns them all on, for BIONJ.
void Init_Mat(Dist_Matrix& matrix, const Compressed_Align& data);

// Copies the first n rows and columns.
void Copy_Dist(std::vector<std::vector<double>>& to, const std::vector<std::vector<double>>& from,
               int n);

void Print_Dist(const Dist_Matrix& matrix);

// The same with names in a field and missing distances as dashes.
void Print_Mat(const Dist_Matrix& matrix);

}  // namespace sorrel
