#include "sorrel/toolbox/numerics/row_sorting.hpp"

#include <utility>

namespace sorrel {

void Qksort_Matrix(std::vector<std::vector<double>>& rows, int column, int first, int last) {
  while (first < last) {
    const double pivot = rows[(first + last) / 2][column];
    int smaller = first;  // rows before it are below the pivot
    int next = first;
    int larger = last;  // rows behind it are above the pivot
    while (next <= larger) {
      if (rows[larger][column] > pivot) {
        --larger;
        continue;
      }
      std::swap(rows[next], rows[larger]);
      if (rows[next][column] < pivot) std::swap(rows[smaller++], rows[next]);
      ++next;
    }
    Qksort_Matrix(rows, column, first, smaller - 1);
    first = larger + 1;
  }
}

}  // namespace sorrel
