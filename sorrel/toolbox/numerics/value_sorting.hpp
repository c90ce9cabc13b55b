#pragma once

#include <span>

namespace sorrel {

// Sorts values[first..last], smallest first. `companion` is empty or has an entry for each value
// that moves along with it. Equal values may change places.
void Qksort(std::span<double> values, std::span<double> companion, int first, int last);

// Orders for std::qsort over doubles. Neither ever calls two values equal.
int Sort_Phydbl_Increase(const void* a, const void* b);
int Sort_Phydbl_Decrease(const void* a, const void* b);

}  // namespace sorrel
