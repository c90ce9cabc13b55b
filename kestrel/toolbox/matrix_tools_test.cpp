/*
 * Tests matrix powers, the linear solver and the printed layouts on small matrices with known
 * answers. The expected values come from Fibonacci numbers, from a solution chosen beforehand, and
 * from literal text caught on standard output.
 */
#include "kestrel/toolbox/matrix_tools.hpp"

#include <algorithm>
#include <initializer_list>
#include <string>
#include <vector>

#include <gmock/gmock.h>

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

// Fills the matrix row by row; the list must hold no more than n * n elements.
DoubleMatrix MatrixOf(int n, std::initializer_list<KesFlt> elements) {
  DoubleMatrix matrix(n);
  std::ranges::copy(elements, matrix.Elements().begin());
  return matrix;
}

TEST(MatrixToolsTest, PowerIsTheRepeatedProduct) {
  const DoubleMatrix a = MatrixOf(2, {1, 1, 1, 0});  // its powers hold the Fibonacci numbers
  DoubleMatrix result(2);
  // Entry i is the i-th Fibonacci number counted from 0. Power 3 gives the rows 3 2 and 2 1, and
  // power 10 needs entry 11, the last one.
  const std::vector<int> fibonacci = {0, 1, 1, 2, 3, 5, 8, 13, 21, 34, 55, 89};
  for (int power = 1; power <= 10; ++power) {
    ASSERT_EQ(MultiplyMatrixNTimes(a, power, result), NO_ERROR);
    EXPECT_THAT(result.Elements(), ElementsAre(fibonacci[power + 1], fibonacci[power],
                                               fibonacci[power], fibonacci[power - 1]));
  }
  ASSERT_EQ(MultiplyMatrixNTimes(a, 0, result), NO_ERROR);
  EXPECT_THAT(result.Elements(), ElementsAre(1, 0, 0, 1));
  EXPECT_EQ(MultiplyMatrixNTimes(a, -1, result), ERROR);
}

TEST(MatrixToolsTest, GaussianEliminationSolvesForEachColumn) {
  DoubleMatrix a = MatrixOf(3, {4, 1, 0, 1, 3, -1, 2, 0, 5});
  const DoubleMatrix x = MatrixOf(3, {1, 0, 2, -1, 3, 1, 0, 1, 4});
  DoubleMatrix b(3);
  // Starts from the solution and derives the right side, which must happen before the elimination
  // since that overwrites a. The pivots are 4, 2.75 and about 4.82, so no row exchange is needed.
  MultiplyMatrices(a, x, b);
  DoubleMatrix solution(3);
  GaussianElimination(a, b, solution);
  EXPECT_THAT(solution.Elements(), Pointwise(DoubleNear(1e-14), x.Elements()));
}

std::string PrintedComplex(int n) {
  ComplexMatrix matrix(n);
  // Just the diagonal is set; the expected texts count on the other elements being zero.
  for (int i = 0; i < n; ++i) matrix[i][i] = Complex(1, -0.5);
  // The capture has to begin before the printing, and fetching the text ends it.
  testing::internal::CaptureStdout();
  PrintSquareComplexMatrix(matrix);
  return testing::internal::GetCapturedStdout();
}

TEST(MatrixToolsTest, Printing) {
  // The sizes cover the layouts: 1 has no separator, 2 has a comma but no break within a row, and
  // 3 breaks after the second number.
  EXPECT_EQ(PrintedComplex(1), "{{1.000000 + -0.500000i}}\n");
  EXPECT_EQ(PrintedComplex(2),
            "{{1.000000 + -0.500000i, 0.000000 + 0.000000i},\n"
            "{0.000000 + 0.000000i, 1.000000 + -0.500000i}}\n");
  EXPECT_THAT(PrintedComplex(3),
              testing::StartsWith("{{1.000000 + -0.500000i, 0.000000 + 0.000000i, \n"
                                  "    0.000000 + 0.000000i},\n"));
  testing::internal::CaptureStdout();
  // Each element is followed by a blank, so the rows end in one.
  PrintSquareDoubleMatrix(MatrixOf(2, {1, 0.5, 0, -2}));
  PrintComplexVector(std::vector<ComplexNumber>{{1, 0}, {0, 2}});
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      "1.000000 0.500000 \n0.000000 -2.000000 \n{1.000000 + 0.000000i, 0.000000 + 2.000000i}\n");
}

}  // namespace
}  // namespace kestrel
