/*
 * Checks the determinants in both storage forms against values worked out by hand, the end of the
 * run on a row of zeros, and the Cholesky factor by multiplying it with its transpose.
 */
#include "sorrel/toolbox/numerics/matrix_factors.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/toolbox/numerics/small_matrices.hpp"

namespace sorrel {
namespace {

struct DeterminantCase {
  std::vector<std::vector<double>> matrix;
  double determinant;
};
class DeterminantTest : public testing::TestWithParam<DeterminantCase> {};

TEST_P(DeterminantTest, IsTheSameForBothForms) {
  std::vector<std::vector<double>> rows = GetParam().matrix;
  std::vector<double> flat;
  // The flat copy has to be made before det destroys the rows.
  for (const std::vector<double>& row : rows) flat.insert(flat.end(), row.begin(), row.end());
  EXPECT_NEAR(det(rows), GetParam().determinant, 1e-12);
  EXPECT_NEAR(det_1D(flat, static_cast<int>(rows.size())), GetParam().determinant, 1e-12);
}
// Matrices that start with 0 need a row swap, and with it the right sign. In the last one the
// first column is all zeros: its pivot becomes 1e-20, so the determinant comes out at about that
// size and passes within the tolerance.
INSTANTIATE_TEST_SUITE_P(Matrices, DeterminantTest,
                         testing::Values(DeterminantCase{{{5}}, 5},
                                         DeterminantCase{{{0, 1}, {1, 0}}, -1},
                                         DeterminantCase{{{0, 2, 1}, {1, 1, 0}, {3, 0, 1}}, -5},
                                         DeterminantCase{{{0, 2, 1}, {0, 1, 0}, {0, 0, 1}}, 0}));

TEST(LudcmpTest, RefusesARowOfZeros) {
  std::vector<std::vector<double>> matrix{{1, 2}, {0, 0}};
  EXPECT_THROW(ludcmp(matrix), RunEnd);
}

TEST(CholeskyDecompTest, GivesATriangleWhoseSquareIsTheMatrix) {
  const std::vector<double> matrix{4, 2, 1, 2, 5, 3, 1, 3, 6};
  const std::vector<double> L = Cholesky_Decomp(matrix, 3);
  const std::vector<double> square = Matrix_Mult(L, Matrix_Transpose(L, 3), 3, 3, 3, 3);
  for (int i = 0; i < 9; ++i) EXPECT_NEAR(square[i], matrix[i], 1e-14);
  // Entry 1 lies above the diagonal, which the function leaves at 0.
  EXPECT_EQ(L[1], 0.0);
  // Both pivots of a zero matrix are raised to 1e-10, whose root is 1e-5.
  EXPECT_EQ(Cholesky_Decomp(std::vector<double>(4), 2), (std::vector<double>{1e-5, 0, 0, 1e-5}));
}

}  // namespace
}  // namespace sorrel
