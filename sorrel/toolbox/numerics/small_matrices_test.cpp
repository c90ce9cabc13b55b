/*
 * Checks the matrix functions on small examples whose results can be worked out by hand, and the
 * variance on large, close values.
 */
#include "sorrel/toolbox/numerics/small_matrices.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

TEST(SmallMatricesTest, ChangeTheRightCells) {
  std::vector<double> matrix{1, 2, 6, 4};
  Make_Symmetric(matrix, 2);
  EXPECT_EQ(matrix, (std::vector<double>{1, 4, 4, 4}));
  Multiply_Mat_By_Vect(matrix, std::vector<double>{2, 10}, 2);
  EXPECT_EQ(matrix, (std::vector<double>{2, 40, 8, 40}));
  Divide_Mat_By_Vect(matrix, std::vector<double>{2, 4}, 2);
  EXPECT_EQ(matrix, (std::vector<double>{1, 10, 4, 10}));
  EXPECT_EQ(Matrix_Transpose(matrix, 2), (std::vector<double>{1, 4, 10, 10}));
}

TEST(SmallMatricesTest, TakeTheirSizeFromTheStates) {
  Subst_Model model;
  model.n_states = 2;
  Phylo_Tree tree;
  tree.model = &model;
  // The 100 lies beyond the 2 x 2 cells, so it shows whether a function goes past the model's
  // size.
  std::vector<double> matrix{1, 2, 3, 4, 100};
  EXPECT_EQ(Get_Sum_Of_Cells(matrix, tree), 10.0);
  Divide_Cells(matrix, 2.0, tree);
  EXPECT_EQ(matrix, (std::vector<double>{0.5, 1, 1.5, 2, 100}));
  matrix = {0.4, 0.6, 1.2, 1.8, 0.1};
  Round_Down_Freq_Patt(matrix, tree);
  EXPECT_EQ(matrix, (std::vector<double>{0, 1, 1, 2, 0.1}));
}

TEST(MatrixMultTest, MultipliesRectangles) {
  const std::vector<double> a{1, 2, 3, 4, 5, 6};
  // The same six numbers serve as 2 x 3 and as 3 x 2. The first cell is 1 * 1 + 2 * 3 + 3 * 5 =
  // 22.
  EXPECT_EQ(Matrix_Mult(a, a, 2, 3, 3, 2), (std::vector<double>{22, 28, 49, 64}));
  testing::internal::CaptureStdout();
  EXPECT_THROW(Matrix_Mult(a, a, 2, 3, 2, 3), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout().find("\n. Matrices dimensions don't match."),
            0U);
}

TEST(VarTest, DividesByTheNumberOfValues) {
  // Squares near 1e18 are too coarse in a double to show a variance of 2/3, so a mean of squares
  // less the squared mean would fail here.
  const std::vector<double> x{1e9 + 1, 1e9 + 2, 1e9 + 3};
  EXPECT_NEAR(Var(x), 2.0 / 3.0, 1e-12);
}

}  // namespace
}  // namespace sorrel
