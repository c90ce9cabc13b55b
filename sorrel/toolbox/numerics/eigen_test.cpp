/*
 * Runs Eigen on 2 x 2 matrices that lead to each of its three results.
 */
#include "sorrel/toolbox/numerics/eigen.hpp"

#include <limits>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(EigenTest, TellsRealFromComplexEigenvaluesAndFailure) {
  std::vector<double> re(2), im(2), vectorsRe(4), vectorsIm(4);
  const auto decompose = [&](std::vector<double> matrix) {
    return Eigen(matrix, 2, re, im, vectorsRe, vectorsIm);
  };
  EXPECT_EQ(decompose({0.0, 1.0, 1.0, 0.0}), kEigenReal);
  EXPECT_NEAR(re[0], 1.0, 1e-15);
  // The vector of eigenvalue 1 is (1, 1) up to a factor. Entries 0 and 2 are the two rows of
  // column 0, so they are equal whatever the factor.
  EXPECT_NEAR(vectorsRe[0], vectorsRe[2], 1e-15);

  EXPECT_EQ(decompose({0.0, -1.0, 1.0, 0.0}), kEigenComplex);
  EXPECT_NEAR(im[0], 1.0, 1e-15);
  EXPECT_NEAR(im[1], -1.0, 1e-15);
  // The vector of i is (i, 1), up to a factor.
  EXPECT_NEAR(vectorsRe[0], -vectorsIm[2], 1e-15);
  EXPECT_NEAR(vectorsIm[0], vectorsRe[2], 1e-15);

  EXPECT_EQ(decompose({1.0, std::numeric_limits<double>::infinity(), 1.0, 2.0}),
            kEigenNoConvergence);
}

}  // namespace
}  // namespace sorrel
