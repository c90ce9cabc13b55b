/*
 * Builds rate matrices from small rate functions and checks that their decompositions satisfy the
 * defining equations, instead of comparing them with stored eigenvalues. The named matrices go
 * through two checks: GetEigens must give the matrix back as vectors times eigenvalues times
 * inverse, and ComputeEigenSystem alone must give vectors that the matrix merely stretches. Single
 * tests add transition probabilities, complex eigenvalues and inputs that must fail. Decomposing
 * destroys the input, so a test that needs the matrix afterwards works on a copy.
 */
#include "kestrel/numerics/eigensystem.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {
namespace {

using Rate = std::function<KesFlt(int, int)>;

// Rows sum to 0, because each rate is also taken off the diagonal element, which starts at 0. For
// n = 1 the rate is not called, so the case One can pass an empty function.
DoubleMatrix RateMatrix(int n, const Rate& rate) {
  DoubleMatrix q(n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      if (i == j) continue;
      q[i][j] = rate(i, j);
      q[i][i] -= q[i][j];
    }
  }
  return q;
}

// Exchangeabilities and frequencies at random.
DoubleMatrix Reversible(int n, KesFlt shape) {
  // The fixed seed gives the same matrix in each run.
  Seed seed = 17;
  std::vector<KesFlt> pi(n);
  DirichletRandomVariable(std::vector<KesFlt>(n, 1.0), pi, seed);
  DoubleMatrix exchangeabilities(n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < i; ++j) {
      // One draw serves both directions, so pi[i] * q[i][j] equals pi[j] * q[j][i]; this symmetry
      // is what makes the eigenvalues real.
      exchangeabilities[i][j] = exchangeabilities[j][i] = RndGamma(seed, shape);
    }
  }
  return RateMatrix(n, [&](int i, int j) { return exchangeabilities[i][j] * pi[j]; });
}

// Twenty equal states that can be switched off: both eigenvalues of this process come 19 times.
KesFlt SwitchedRate(int i, int j) {
  // Differences among the twenty states decay at rate 20 * 0.05 = 1. Switching turns this into the
  // 2 x 2 matrix with rows (-1.3, 0.3) and (1.7, -1.7), whose eigenvalues are about -0.758 and
  // -2.242. With 0 and -2 from the sums over the states that makes 19 + 19 + 2 = 40.
  if (i < 20 && j < 20) return 0.05;
  if (j == i + 20) return 0.3;
  return i == j + 20 ? 1.7 : 0.0;
}

DoubleMatrix Product(const EigenSystem& system, const std::vector<KesFlt>& factors) {
  const int n = system.vectors.Size();
  DoubleMatrix product(n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      for (int k = 0; k < n; ++k) {
        product[i][j] += system.vectors[i][k] * factors[k] * system.inverse[k][j];
      }
    }
  }
  return product;
}

// A failed ASSERT_NEAR leaves this function, so one difference is reported per call, but the
// calling test goes on.
void ExpectEqual(const DoubleMatrix& a, const DoubleMatrix& b) {
  for (int i = 0; i < a.Size(); ++i) {
    for (int j = 0; j < a.Size(); ++j) ASSERT_NEAR(a[i][j], b[i][j], 1e-11) << i << ", " << j;
  }
}

struct MatrixCase {
  std::string name;
  DoubleMatrix q;
};
class RealEigenvaluesTest : public testing::TestWithParam<MatrixCase> {};

TEST_P(RealEigenvaluesTest, DecompositionGivesTheMatrixBack) {
  const DoubleMatrix& q = GetParam().q;
  const int n = q.Size();
  DoubleMatrix destroyed = q;
  EigenSystem system(n);
  ASSERT_EQ(GetEigens(destroyed, system), kRealEigenvalues);
  DoubleMatrix identity(n);
  SetToIdentity(identity);
  // With factors of 1 the product is vectors times inverse; with the eigenvalues as factors it is
  // q itself.
  ExpectEqual(Product(system, std::vector<KesFlt>(n, 1.0)), identity);
  ExpectEqual(Product(system, system.real), q);
}

// Tests q * v = eigenvalue * v for each column v. A column of zeros would satisfy this too, hence
// the check that its largest element is above 0. Dividing by that element makes the tolerance
// independent of the vector's scale.
TEST_P(RealEigenvaluesTest, GeneralMethodFindsEigenvectors) {
  const DoubleMatrix& q = GetParam().q;
  const int n = q.Size();
  DoubleMatrix destroyed = q;
  EigenSystem system(n);
  ASSERT_EQ(ComputeEigenSystem(destroyed, system.real, system.imaginary, system.vectors), 0);
  DoubleMatrix moved(n);
  MultiplyMatrices(q, system.vectors, moved);
  for (int k = 0; k < n; ++k) {
    KesFlt largest = 0.0;
    for (int i = 0; i < n; ++i) largest = std::max(largest, std::abs(system.vectors[i][k]));
    ASSERT_GT(largest, 0.0);
    for (int i = 0; i < n; ++i) {
      ASSERT_NEAR(moved[i][k] / largest, system.real[k] * system.vectors[i][k] / largest, 1e-11);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Matrices, RealEigenvaluesTest,
    testing::Values(
        MatrixCase{"One", RateMatrix(1, {})}, MatrixCase{"Two", Reversible(2, 1.0)},
        MatrixCase{"EqualRates", RateMatrix(4, [](int, int) { return 1.0 / 3.0; })},
        MatrixCase{"Four", Reversible(4, 1.0)}, MatrixCase{"Twenty", Reversible(20, 1.0)},
        MatrixCase{"SixtyOneOfVeryUnequalRates", Reversible(61, 0.1)},
        MatrixCase{"Switched", RateMatrix(40, SwitchedRate)},
        MatrixCase{
            "Neighbours",
            RateMatrix(6, [](int i, int j) { return std::abs(i - j) == 1 ? 0.2 * j + 0.1 : 0; })},
        MatrixCase{"Separate", RateMatrix(4, [](int i, int j) { return i / 2 == j / 2 ? 1 : 0; })},
        MatrixCase{
            "StateThatIsOnlyLeft",
            RateMatrix(4, [](int i, int j) { return (j == 2 ? 0 : 0.3 + 0.1 * j) + 0.0 * i; })},
        // Nothing but diagonal elements is left when rows and columns have been isolated.
        MatrixCase{"Irreversible", RateMatrix(5, [](int i, int j) { return j > i ? 1.0 : 0; })},
        MatrixCase{"IrreversibleDownwards",
                   RateMatrix(5, [](int i, int j) { return j < i ? i * i : 0; })},
        MatrixCase{"BlockBetweenIrreversibleStates",
                   RateMatrix(6,
                              [](int i, int j) {
                                // States 2 and 3 share rank 2 and exchange at rate 2. The other
                                // rates lead from a lower rank to a higher one, so state 1 is
                                // never entered and state 5 never left.
                                const std::array<int, 6> order = {3, 0, 2, 2, 1, 4};
                                if (order[i] == order[j]) return 2.0;
                                return order[j] > order[i] ? 1.0 + order[i] : 0.0;
                              })}),
    [](const auto& test) { return test.param.name; });

TEST(EigensystemTest, ProductsGiveTransitionProbabilities) {
  DoubleMatrix q = RateMatrix(4, [](int, int) { return 1.0 / 3.0; });
  EigenSystem system(4);
  ASSERT_EQ(GetEigens(q, system), kRealEigenvalues);
  std::vector<KesFlt> cijk(64);
  CalcCijk(cijk, system.vectors, system.inverse);
  const auto probability = [&](int i, int j) {
    KesFlt sum = 0.0;
    for (int k = 0; k < 4; ++k) sum += cijk[(i * 4 + j) * 4 + k] * std::exp(0.7 * system.real[k]);
    return sum;
  };
  // Off-diagonal rates of 1/3 give the eigenvalues 0 and, three times, -4/3. At time 0.7 the
  // probabilities therefore have this closed form.
  EXPECT_NEAR(probability(2, 2), 0.25 + 0.75 * std::exp(-0.7 * 4.0 / 3.0), 1e-14);
  EXPECT_NEAR(probability(0, 3), 0.25 - 0.25 * std::exp(-0.7 * 4.0 / 3.0), 1e-14);
}

// States that follow each other in a circle, with two more circles behind them.
TEST(EigensystemTest, ComplexEigenvaluesComeWithTheirVectors) {
  constexpr int kSize = 9;
  const DoubleMatrix q = RateMatrix(kSize, [](int i, int j) {
    // Going round is faster than going back, 1.0 against 0.1 between states 0 and 1, and this
    // imbalance brings the complex pairs. Rates between circles lead to later circles only, so
    // they leave the eigenvalues of the circles independent of each other.
    if (i / 3 == j / 3) return (i + 1) % 3 == j % 3 ? 1.0 + i : 0.1;
    return i / 3 < j / 3 ? 0.2 * j : 0.0;
  });
  DoubleMatrix destroyed = q;
  EigenSystem system(kSize);
  ASSERT_EQ(GetEigens(destroyed, system), kComplexEigenvalues);
  for (int i = 0; i < kSize; ++i) {
    for (int j = 0; j < kSize; ++j) {
      ComplexNumber sum;
      for (int k = 0; k < kSize; ++k) {
        const ComplexNumber eigenvalue = Complex(system.real[k], system.imaginary[k]);
        const ComplexNumber product =
            ComplexMultiplication(system.complexVectors[i][k], system.complexInverse[k][j]);
        sum = ComplexAddition(sum, ComplexMultiplication(product, eigenvalue));
      }
      ASSERT_NEAR(sum.re, q[i][j], 1e-11);
      // The terms of a conjugate pair have opposite imaginary parts, which must cancel because q
      // is real.
      ASSERT_NEAR(sum.im, 0.0, 1e-11);
    }
  }
}

// The matrix with rows (0, 1) and (0, 0) has the eigenvalue 0 twice but a single direction of
// eigenvectors, so no inverse of the vectors exists.
TEST(EigensystemTest, MatrixWithTooFewEigenvectorsFails) {
  DoubleMatrix q(2);
  q[0][1] = 1.0;
  EigenSystem system(2);
  EXPECT_EQ(GetEigens(q, system), kEigenFailure);
}

TEST(EigensystemTest, IterationThatDoesNotEndFails) {
  for (const KesFlt value :
       {std::numeric_limits<KesFlt>::quiet_NaN(), std::numeric_limits<KesFlt>::infinity()}) {
    // No comparison with NaN holds, so a subdiagonal element never counts as negligible and the
    // limit of 30 * 4 = 120 sweeps has to end the iteration. Infinite rates lead to NaN through
    // differences of infinities.
    DoubleMatrix q = RateMatrix(4, [value](int, int) { return value; });
    EigenSystem system(4);
    testing::internal::CaptureStdout();
    // EXPECT_EQ goes on after a failure, so the capture is closed before the next round opens
    // another.
    EXPECT_EQ(GetEigens(q, system), kEigenFailure);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Error in ComputeEigenSystem.\n");
  }
}

}  // namespace
}  // namespace kestrel
