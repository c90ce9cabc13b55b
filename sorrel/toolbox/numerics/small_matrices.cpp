/*
 * Does arithmetic on matrices held as flat arrays, along with the mean and variance of a list.
 * Some functions take their size from the number of states in the tree's model, the others from
 * explicit dimensions. Product and transpose return new vectors, while the scaling, rounding and
 * symmetry functions change the caller's cells in place.
 */
#include "sorrel/toolbox/numerics/small_matrices.hpp"

#include <cmath>
#include <numeric>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

int CountCells(const Phylo_Tree& tree) { return tree.model->n_states * tree.model->n_states; }

}  // namespace

void Make_Symmetric(std::span<double> matrix, int n) {
  for (int i = 0; i < n; ++i) {
    for (int j = i + 1; j < n; ++j) {
      // Both cells are read before either is written, so 2 and 6 both become 4. As j starts at i +
      // 1, the diagonal stays as it is.
      matrix[i * n + j] = matrix[j * n + i] = (matrix[i * n + j] + matrix[j * n + i]) / 2.0;
    }
  }
}

double Get_Sum_Of_Cells(std::span<const double> matrix, const Phylo_Tree& tree) {
  // The array must hold at least this many cells; further ones are ignored.
  const std::span<const double> cells = matrix.first(CountCells(tree));
  return std::accumulate(cells.begin(), cells.end(), 0.0);
}

void Divide_Cells(std::span<double> matrix, double x, const Phylo_Tree& tree) {
  for (double& cell : matrix.first(CountCells(tree))) cell /= x;
}

void Round_Down_Freq_Patt(std::span<double> matrix, const Phylo_Tree& tree) {
  // In the default rounding mode this goes to the nearest whole number, with ties to even: 0.6
  // gives 1 and 2.5 gives 2.
  for (double& cell : matrix.first(CountCells(tree))) cell = std::nearbyint(cell);
}

void Divide_Mat_By_Vect(std::span<double> matrix, std::span<const double> v, int n) {
  // i % n is the column of cell i: with n = 2, cell 3 is divided by v[1].
  for (int i = 0; i < n * n; ++i) matrix[i] /= v[i % n];
}

void Multiply_Mat_By_Vect(std::span<double> matrix, std::span<const double> v, int n) {
  for (int i = 0; i < n * n; ++i) matrix[i] *= v[i % n];
}

double Mean(std::span<const double> x) {
  return std::accumulate(x.begin(), x.end(), 0.0) / static_cast<double>(x.size());
}

double Var(std::span<const double> x) {
  // Taking the mean off before squaring keeps the digits of large values that lie close together.
  const double mean = Mean(x);
  double sum = 0.0;
  for (const double value : x) sum += (value - mean) * (value - mean);
  return sum / static_cast<double>(x.size());
}

std::vector<double> Matrix_Mult(std::span<const double> A, std::span<const double> B, int rowsOfA,
                                int columnsOfA, int rowsOfB, int columnsOfB) {
  if (columnsOfA != rowsOfB) {
    Sorrel_Printf("\n. Matrices dimensions don't match.");
    Sorrel_Printf("\n. Err in file %s at line %d\n", "utilities", __LINE__);
    Exit("\n");
  }
  std::vector<double> product(rowsOfA * columnsOfB);
  for (int i = 0; i < rowsOfA; ++i) {
    for (int j = 0; j < columnsOfB; ++j) {
      for (int k = 0; k < columnsOfA; ++k) {
        product[i * columnsOfB + j] += A[i * columnsOfA + k] * B[k * columnsOfB + j];
      }
    }
  }
  return product;
}

std::vector<double> Matrix_Transpose(std::span<const double> A, int n) {
  std::vector<double> transposed(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) transposed[j * n + i] = A[i * n + j];
  }
  return transposed;
}

}  // namespace sorrel
