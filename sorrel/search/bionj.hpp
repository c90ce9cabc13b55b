#pragma once

#include "sorrel/records/alignment_records.hpp"

namespace sorrel {

// Builds the topology and the lengths of the matrix's tree from its distances, which are used up.
void Bionj(Dist_Matrix& matrix);

// Gives the edges of the matrix's tree, whose topology stays, lengths from its distances.
void Bionj_Br_Length(Dist_Matrix& matrix);

}  // namespace sorrel
