#include "sorrel/toolbox/numerics/eigen.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "sorrel/toolbox/numerics/complex_matrices.hpp"

namespace sorrel {
namespace {

constexpr double kTolerance = 0x1p-39;  // what counts as 0 beside 1

struct Square {
  std::span<double> cells;
  int n;
  double& operator()(int i, int j) const { return cells[i * n + j]; }
};

// Rows and columns low to hi are still to be reduced; the eigenvalues of the others stand on the
// diagonal.
struct Range {
  int low, hi;
};

bool IsIsolated(const Square& a, Range range, int j, bool inRow) {
  for (int i = range.low; i <= range.hi; ++i) {
    if (i != j && (inRow ? a(j, i) : a(i, j)) != 0.0) return false;
  }
  return true;
}

void Exchange(const Square& a, Range range, int j, int k) {
  if (j == k) return;
  for (int i = 0; i <= range.hi; ++i) std::swap(a(i, j), a(i, k));
  for (int i = range.low; i < a.n; ++i) std::swap(a(j, i), a(k, i));
}

// The power of 2 that brings the row and the column sum of i together.
double BalancingFactor(const Square& a, Range range, int i) {
  double column = 0.0;
  double row = 0.0;
  for (int j = range.low; j <= range.hi; ++j) {
    if (j == i) continue;
    column += std::abs(a(j, i));
    row += std::abs(a(i, j));
  }
  if (column == 0.0 || row == 0.0) return 1.0;
  double factor = 1.0;
  double g = column;
  for (; g < row * 0.5; g *= 4.0) factor *= 2.0;
  for (; g >= row * 2.0; g *= 0.25) factor *= 0.5;
  return (column + row) * 0.95 > (g + row) / factor ? factor : 1.0;
}

// Finds eigenvalues that need no work and scales the rest. `scale` remembers what was exchanged and
// by what rows were divided.
Range balance(const Square& a, std::span<double> scale) {
  Range range{0, a.n - 1};
  for (int j = range.hi; j >= 0;) {
    if (!IsIsolated(a, range, j, true)) {
      --j;
      continue;
    }
    scale[range.hi] = j;
    Exchange(a, range, j, range.hi);
    j = --range.hi;
  }
  for (int j = range.low; j <= range.hi;) {
    if (!IsIsolated(a, range, j, false)) {
      ++j;
      continue;
    }
    scale[range.low] = j;
    Exchange(a, range, j, range.low);
    j = ++range.low;
  }

  std::fill(scale.begin() + range.low, scale.begin() + range.hi + 1, 1.0);
  for (bool changed = true; changed;) {
    changed = false;
    for (int i = range.low; i <= range.hi; ++i) {
      const double factor = BalancingFactor(a, range, i);
      if (factor == 1.0) continue;
      changed = true;
      scale[i] *= factor;
      for (int j = range.low; j < a.n; ++j) a(i, j) /= factor;
      for (int j = 0; j <= range.hi; ++j) a(j, i) *= factor;
    }
  }
  return range;
}

void unbalance(const Square& vectors, Range range, std::span<const double> scale) {
  const auto exchange = [&](int i) {
    const int k = static_cast<int>(scale[i]);
    for (int j = 0; j < vectors.n && k != i; ++j) std::swap(vectors(i, j), vectors(k, j));
  };
  for (int i = range.low; i <= range.hi; ++i) {
    for (int j = 0; j < vectors.n; ++j) vectors(i, j) *= scale[i];
  }
  for (int i = range.low - 1; i >= 0; --i) exchange(i);
  for (int i = range.hi + 1; i < vectors.n; ++i) exchange(i);
}

// Makes all entries further below the diagonal than one step 0 by elimination. `vectors` becomes
// the transformation that did it.
void elemhess(const Square& a, Range range, const Square& vectors) {
  std::vector<int> pivots(a.n);
  for (int m = range.low + 1; m < range.hi; ++m) {
    int pivot = m;
    for (int i = m; i <= range.hi; ++i) {
      if (std::abs(a(i, m - 1)) > std::abs(a(pivot, m - 1))) pivot = i;
    }
    pivots[m] = pivot;
    if (pivot != m) {
      for (int j = m - 1; j < a.n; ++j) std::swap(a(pivot, j), a(m, j));
      for (int j = 0; j <= range.hi; ++j) std::swap(a(j, pivot), a(j, m));
    }
    if (a(m, m - 1) == 0.0) continue;
    for (int i = m + 1; i <= range.hi; ++i) {
      const double y = a(i, m - 1) /= a(m, m - 1);
      if (y == 0.0) continue;
      for (int j = m; j < a.n; ++j) a(i, j) -= y * a(m, j);
      for (int j = 0; j <= range.hi; ++j) a(j, m) += y * a(j, i);
    }
  }

  std::fill(vectors.cells.begin(), vectors.cells.end(), 0.0);
  for (int i = 0; i < a.n; ++i) vectors(i, i) = 1.0;
  for (int m = range.hi - 1; m > range.low; --m) {
    for (int k = m + 1; k <= range.hi; ++k) vectors(k, m) = a(k, m - 1);
    if (pivots[m] == m) continue;
    for (int j = m; j <= range.hi; ++j) {
      vectors(m, j) = std::exchange(vectors(pivots[m], j), 0.0);
    }
    vectors(pivots[m], m) = 1.0;
  }
}

// The QR iteration with double shifts, which makes a matrix triangular but for 2 x 2 blocks, one
// for each pair of complex eigenvalues.
class QrIteration {
 public:
  QrIteration(const Square& a, Range range, std::span<double> re, std::span<double> im,
              const Square& vectors)
      : a_(a), range_(range), re_(re), im_(im), vectors_(vectors) {
    for (int i = 0; i < a.n; ++i) {
      for (int j = std::max(i - 1, 0); j < a.n; ++j) norm_ += std::abs(a(i, j));
      re_[i] = a(i, i);
      im_[i] = 0.0;
    }
  }

  // False when an eigenvalue takes too many steps.
  bool Run() {
    constexpr int kMaxIterations = 30;
    int iteration = 0;
    for (int last = range_.hi; last >= range_.low;) {
      const int first = FindBlock(last);
      if (last - first < 2) {
        if (first == last) {
          re_[last] = a_(last, last) += shift_;
        } else {
          SplitPair(last);
        }
        last = first - 1;
        iteration = 0;
        continue;
      }
      if (iteration == kMaxIterations) return false;
      Step(first, last, iteration != 0 && iteration % 10 == 0);
      ++iteration;
    }
    return true;
  }

  double Norm() const { return norm_; }

 private:
  // The first row of the block that ends with row `last`.
  int FindBlock(int last) const {
    int l = last;
    for (; l > range_.low; --l) {
      const double size = std::abs(a_(l - 1, l - 1)) + std::abs(a_(l, l));
      if (std::abs(a_(l, l - 1)) <= kTolerance * (size == 0.0 ? norm_ : size)) break;
    }
    return l;
  }

  // Takes both eigenvalues of the 2 x 2 block that ends with row `last`. A real pair gets two rows
  // of its own.
  void SplitPair(int last) {
    const int before = last - 1;
    const double w = a_(last, before) * a_(before, last);
    const double p = (a_(before, before) - a_(last, last)) / 2.0;
    const double q = p * p + w;
    double z = std::sqrt(std::abs(q));
    const double x = a_(last, last) += shift_;
    a_(before, before) += shift_;
    if (q < 0.0) {
      re_[before] = re_[last] = x + p;
      im_[before] = z;
      im_[last] = -z;
      return;
    }
    z = p >= 0.0 ? p + z : p - z;
    re_[before] = x + z;
    re_[last] = z == 0.0 ? x : x - w / z;
    const double length = std::hypot(a_(last, before), z);
    Rotate(last, z / length, a_(last, before) / length);
  }

  void Rotate(int last, double cosine, double sine) {
    const auto turn = [&](double& x, double& y) {
      const double old = x;
      x = cosine * old + sine * y;
      y = cosine * y - sine * old;
    };
    const int before = last - 1;
    for (int j = before; j < a_.n; ++j) turn(a_(before, j), a_(last, j));
    for (int i = 0; i <= last; ++i) turn(a_(i, before), a_(i, last));
    for (int i = range_.low; i <= range_.hi; ++i) turn(vectors_(i, before), vectors_(i, last));
  }

  // The direction of the first reflection, which starts at row m.
  struct Start {
    int m;
    double p, q, r;
  };

  Start FindStart(int first, int last, double x, double y, double w) const {
    for (int m = last - 2;; --m) {
      const double z = a_(m, m);
      const double r = x - z;
      const double s = y - z;
      Start start{m, (r * s - w) / a_(m + 1, m) + a_(m, m + 1), a_(m + 1, m + 1) - z - r - s,
                  a_(m + 2, m + 1)};
      const double size = std::abs(start.p) + std::abs(start.q) + std::abs(start.r);
      start.p /= size;
      start.q /= size;
      start.r /= size;
      if (m == first) return start;
      const double around = std::abs(a_(m - 1, m - 1)) + std::abs(z) + std::abs(a_(m + 1, m + 1));
      if (std::abs(a_(m, m - 1)) * (std::abs(start.q) + std::abs(start.r)) <=
          kTolerance * std::abs(start.p) * around) {
        return start;
      }
    }
  }

  void Step(int first, int last, bool exceptional) {
    double x = a_(last, last);
    double y = a_(last - 1, last - 1);
    double w = a_(last, last - 1) * a_(last - 1, last);
    if (exceptional) {
      shift_ += x;
      for (int i = range_.low; i <= last; ++i) a_(i, i) -= x;
      const double s = std::abs(a_(last, last - 1)) + std::abs(a_(last - 1, last - 2));
      x = y = 0.75 * s;
      w = -0.4375 * s * s;
    }

    const Start start = FindStart(first, last, x, y, w);
    for (int i = start.m + 2; i <= last; ++i) {
      a_(i, i - 2) = 0.0;
      if (i > start.m + 2) a_(i, i - 3) = 0.0;
    }
    double p = start.p;
    double q = start.q;
    double r = start.r;
    for (int k = start.m; k < last; ++k) {
      double size = 1.0;
      if (k != start.m) {
        p = a_(k, k - 1);
        q = a_(k + 1, k - 1);
        r = k + 1 < last ? a_(k + 2, k - 1) : 0.0;
        size = std::abs(p) + std::abs(q) + std::abs(r);
        if (size == 0.0) continue;
        p /= size;
        q /= size;
        r /= size;
      }
      const double s = std::copysign(std::sqrt(p * p + q * q + r * r), p);
      if (k != start.m) {
        a_(k, k - 1) = -s * size;
      } else if (first != start.m) {
        a_(k, k - 1) = -a_(k, k - 1);
      }
      Reflect(k, last, {p + s, q, r}, s);
    }
  }

  // Reflects rows and columns k to k + 2 (or k + 1, at the end of the block).
  void Reflect(int k, int last, const std::array<double, 3>& v, double s) {
    const int size = k + 1 < last ? 3 : 2;
    const auto reflect = [size](const std::array<double*, 3>& x, const std::array<double, 3>& along,
                                const std::array<double, 3>& by) {
      double sum = 0.0;
      for (int i = 0; i < size; ++i) sum += along[i] * *x[i];
      for (int i = 0; i < size; ++i) *x[i] -= sum * by[i];
    };
    const std::array<double, 3> unit{1.0, v[1] / v[0], v[2] / v[0]};
    const std::array<double, 3> scaled{v[0] / s, v[1] / s, v[2] / s};
    const int third = std::min(k + 2, a_.n - 1);  // not used when `size` is 2
    for (int j = k; j < a_.n; ++j) {
      reflect({&a_(k, j), &a_(k + 1, j), &a_(third, j)}, unit, scaled);
    }
    for (int i = 0; i <= std::min(last, k + 3); ++i) {
      reflect({&a_(i, k), &a_(i, k + 1), &a_(i, third)}, scaled, unit);
    }
    for (int i = range_.low; i <= range_.hi; ++i) {
      reflect({&vectors_(i, k), &vectors_(i, k + 1), &vectors_(i, third)}, scaled, unit);
    }
  }

  Square a_;
  Range range_;
  std::span<double> re_, im_;
  Square vectors_;
  double norm_ = 0.0;
  double shift_ = 0.0;  // taken off the diagonal so far
};

double Size(Complex_Value z) { return std::abs(z.re) + std::abs(z.im); }

// Right eigenvectors of the matrix that QrIteration leaves.
class BackSubstitution {
 public:
  BackSubstitution(const Square& a, std::span<const double> re, std::span<const double> im,
                   double norm)
      : a_(a), re_(re), im_(im), tiny_(norm > 0.0 ? kTolerance * norm : 1.0), x_(a.n) {}

  // The vector of eigenvalue k. Of a complex pair, k is the first one.
  const std::vector<Complex_Value>& Solve(int k) {
    value_ = {re_[k], im_[k]};
    std::fill(x_.begin(), x_.end(), Complex_Value{});
    x_[k] = {1.0, 0.0};
    if (im_[k] != 0.0) {
      x_[k + 1] = x_[k];
      x_[k] = cfactor(cfactor(Diagonal(k + 1), -1.0), 1.0 / a_(k + 1, k));
    }
    for (int i = k - 1; i >= 0; --i) {
      if (im_[i] == 0.0) {
        x_[i] = cdiv(cfactor(SumBehind(i, i), -1.0), NotZero(Diagonal(i)));
      } else {
        SolvePair(i - 1);
        --i;
      }
      KeepFinite(std::max(Size(x_[i]), Size(x_[i + 1])));
    }
    return x_;
  }

 private:
  Complex_Value Diagonal(int i) const { return cminus({a_(i, i), 0.0}, value_); }
  Complex_Value NotZero(Complex_Value z) const {
    return Size(z) == 0.0 ? Complex_Value{tiny_, 0.0} : z;
  }

  Complex_Value SumBehind(int row, int column) const {
    Complex_Value sum;
    for (int j = column + 1; j < a_.n; ++j) sum = cplus(sum, cfactor(x_[j], a_(row, j)));
    return sum;
  }

  // Solves rows i and i + 1, which a complex pair joins.
  void SolvePair(int i) {
    const Complex_Value upper = SumBehind(i, i + 1);
    const Complex_Value lower = SumBehind(i + 1, i + 1);
    const Complex_Value product = {a_(i, i + 1) * a_(i + 1, i), 0.0};
    const Complex_Value determinant = NotZero(cminus(cby(Diagonal(i), Diagonal(i + 1)), product));
    x_[i] = cdiv(cminus(cfactor(lower, a_(i, i + 1)), cby(Diagonal(i + 1), upper)), determinant);
    x_[i + 1] = cdiv(cminus(cfactor(upper, a_(i + 1, i)), cby(Diagonal(i), lower)), determinant);
  }

  void KeepFinite(double size) {
    if (size < 1e100) return;
    for (Complex_Value& x : x_) x = cfactor(x, 1.0 / size);
  }

  Square a_;
  std::span<const double> re_, im_;
  double tiny_;  // stands for a divisor of 0
  Complex_Value value_;
  std::vector<Complex_Value> x_;
};

// Turns the eigenvectors of the reduced matrix back into those of the one that was reduced.
void FillVectors(BackSubstitution& substitution, std::span<const double> im, const Square& re_part,
                 const Square& im_part) {
  const int n = re_part.n;
  const std::vector<double> transformation(re_part.cells.begin(), re_part.cells.end());
  for (int k = 0; k < n; ++k) {
    const std::vector<Complex_Value>& x = substitution.Solve(k);
    for (int i = 0; i < n; ++i) {
      Complex_Value sum;
      for (int j = 0; j < n; ++j) sum = cplus(sum, cfactor(x[j], transformation[i * n + j]));
      re_part(i, k) = sum.re;
      im_part(i, k) = sum.im;
      if (im[k] == 0.0) continue;
      re_part(i, k + 1) = sum.re;
      im_part(i, k + 1) = -sum.im;
    }
    if (im[k] != 0.0) ++k;
  }
}

}  // namespace

Eigen_Result Eigen(std::span<double> a, int n, std::span<double> eigval_re,
                   std::span<double> eigval_im, std::span<double> rvec_re,
                   std::span<double> rvec_im) {
  if (!std::ranges::all_of(a, [](double entry) { return std::isfinite(entry); })) {
    return kEigenNoConvergence;
  }
  const Square matrix{a, n};
  const Square vectors{rvec_re, n};
  const Square imaginary{rvec_im, n};
  std::vector<double> scale(n);
  const Range range = balance(matrix, scale);
  elemhess(matrix, range, vectors);
  QrIteration iteration(matrix, range, eigval_re, eigval_im, vectors);
  if (!iteration.Run()) return kEigenNoConvergence;
  BackSubstitution substitution(matrix, eigval_re, eigval_im, iteration.Norm());
  FillVectors(substitution, eigval_im, vectors, imaginary);
  unbalance(vectors, range, scale);
  unbalance(imaginary, range, scale);

  bool isComplex = false;
  for (int i = 0; i < n; ++i) {
    const auto largest = std::max_element(eigval_re.begin() + i, eigval_re.begin() + n);
    const int k = static_cast<int>(largest - eigval_re.begin());
    std::swap(eigval_re[i], eigval_re[k]);
    std::swap(eigval_im[i], eigval_im[k]);
    for (int j = 0; j < n; ++j) {
      std::swap(vectors(j, i), vectors(j, k));
      std::swap(imaginary(j, i), imaginary(j, k));
    }
    if (std::abs(eigval_im[i]) > std::sqrt(kTolerance)) isComplex = true;
  }
  return isComplex ? kEigenComplex : kEigenReal;
}

}  // namespace sorrel
