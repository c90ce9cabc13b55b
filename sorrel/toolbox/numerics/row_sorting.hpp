#pragma once

#include <vector>

namespace sorrel {

// Sorts rows[first..last] by their entry `column`, smallest first. Rows with equal entries may
// change places.
void Qksort_Matrix(std::vector<std::vector<double>>& rows, int column, int first, int last);

}  // namespace sorrel
