/*
 * Sorts by packing each value and its companion into a two-column row, sorting the rows by the
 * first column and copying both columns back.
 */
#include "sorrel/toolbox/numerics/value_sorting.hpp"

#include <vector>

#include "sorrel/toolbox/numerics/row_sorting.hpp"

namespace sorrel {

void Qksort(std::span<double> values, std::span<double> companion, int first, int last) {
  std::vector<std::vector<double>> rows;
  for (int i = first; i <= last; ++i) {
    rows.push_back({values[i], companion.empty() ? 0.0 : companion[i]});
  }
  // The rows count from 0, so the range 1 to 3 of the values becomes 0 to 2 here.
  Qksort_Matrix(rows, 0, 0, last - first);
  for (int i = first; i <= last; ++i) {
    values[i] = rows[i - first][0];
    if (!companion.empty()) companion[i] = rows[i - first][1];
  }
}

int Sort_Phydbl_Increase(const void* a, const void* b) {
  return *static_cast<const double*>(a) <= *static_cast<const double*>(b) ? -1 : 1;
}

int Sort_Phydbl_Decrease(const void* a, const void* b) {
  return *static_cast<const double*>(a) >= *static_cast<const double*>(b) ? -1 : 1;
}

}  // namespace sorrel
