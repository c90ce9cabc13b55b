/*
 * Computes the eigenvalues and right eigenvectors of a real matrix in place, in four stages:
 * balancing, reduction to Hessenberg form, QR iteration and back substitution. Each stage relies
 * on the shape that the one before has left in the matrix, so their order is fixed. A second
 * matrix gathers the transformations, and a vector of the final triangular matrix multiplied by it
 * is one of the input. Balancing also picks the range of rows that the next two stages work on;
 * its exchanges and factors go into the second matrix only after the iteration.
 */
#include "common/numerics/general_eigen.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>
#include <vector>

namespace common {
namespace {

using Complex = std::complex<double>;

constexpr double kTolerance = std::numeric_limits<double>::epsilon();  // counts as 0 beside 1

// A row-major view that owns nothing: copies share the cells, and even a const one lets them be
// changed.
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

// Tells whether row j, or column j, holds only zeros beside the diagonal within the range. If so,
// a(j, j) is an eigenvalue as it stands.
bool IsIsolated(const Square& a, Range range, int j, bool inRow) {
  for (int i = range.low; i <= range.hi; ++i) {
    if (i != j && (inRow ? a(j, i) : a(i, j)) != 0.0) return false;
  }
  return true;
}

// Swaps rows as well as columns, which keeps the eigenvalues. The entries left out are 0 on both
// sides: rows after hi have nothing in columns up to hi, and rows from low on have nothing in
// columns before low.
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
  // If just one sum were 0, one of the loops below would not end: g would stay 0, or sink to 0 and
  // still be >= 0.
  if (column == 0.0 || row == 0.0) return 1.0;
  double factor = 1.0;
  // g is the column sum times the square of the factor. With column 1 and row 100 it goes 1, 4,
  // 16, 64, and the factor becomes 8: the sums are then 8 and 12.5.
  double g = column;
  for (; g < row * 0.5; g *= 4.0) factor *= 2.0;
  for (; g >= row * 2.0; g *= 0.25) factor *= 0.5;
  // Compares the sums before and after, here 101 and 20.5. A gain of 5 % or less is not taken,
  // which lets the passes in Balance come to rest.
  return (column + row) * 0.95 > (g + row) / factor ? factor : 1.0;
}

// Finds eigenvalues that need no work and scales the rest. `scale` remembers what was exchanged and
// by what rows were divided.
Range Balance(const Square& a, std::span<double> scale) {
  Range range{0, a.n - 1};
  // Moves isolated rows to the end. After each move the search starts again at the new end, since
  // a row may be isolated in the smaller range only. An upper triangular matrix ends with hi at
  // -1, and the later loops over the range do nothing.
  for (int j = range.hi; j >= 0;) {
    if (!IsIsolated(a, range, j, true)) {
      --j;
      continue;
    }
    // Outside the final range `scale` holds the index of the exchange partner, inside it the
    // factor.
    scale[range.hi] = j;
    Exchange(a, range, j, range.hi);
    j = --range.hi;
  }
  // Does the same with isolated columns, which go to the front.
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
  // Scaling one row changes the sums of the others, so passes go on until one changes nothing.
  for (bool changed = true; changed;) {
    changed = false;
    for (int i = range.low; i <= range.hi; ++i) {
      const double factor = BalancingFactor(a, range, i);
      if (factor == 1.0) continue;
      changed = true;
      scale[i] *= factor;
      // Dividing the row and multiplying the column by one factor keeps the eigenvalues, and a
      // power of 2 adds no rounding in the normal range of exponents.
      for (int j = range.low; j < a.n; ++j) a(i, j) /= factor;
      for (int j = 0; j <= range.hi; ++j) a(j, i) *= factor;
    }
  }
  return range;
}

// Undoes Balance on the rows of the transformation, in reverse: first the factors, then the
// exchanges from the last made to the first. Columns were moved after rows, so those before low
// come first, and both loops run from the inside out.
void Unbalance(const Square& vectors, Range range, std::span<const double> scale) {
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
void ReduceToHessenberg(const Square& a, Range range, const Square& vectors) {
  std::vector<int> pivots(a.n);
  for (int m = range.low + 1; m < range.hi; ++m) {
    // The largest entry becomes the pivot, so no multiplier is above 1 in size.
    int pivot = m;
    for (int i = m; i <= range.hi; ++i) {
      if (std::abs(a(i, m - 1)) > std::abs(a(pivot, m - 1))) pivot = i;
    }
    pivots[m] = pivot;
    if (pivot != m) {
      // Entries left of column m - 1 are multipliers of earlier steps and stay where they are; the
      // loop that builds `vectors` makes up for it with `pivots`.
      for (int j = m - 1; j < a.n; ++j) std::swap(a(pivot, j), a(m, j));
      for (int j = 0; j <= range.hi; ++j) std::swap(a(j, pivot), a(j, m));
    }
    // The pivot is the largest, so the rest of the column is 0 too and there is nothing to divide.
    if (a(m, m - 1) == 0.0) continue;
    for (int i = m + 1; i <= range.hi; ++i) {
      // The multiplier takes the place of the entry it removes. It is copied to `vectors` below,
      // and QrIteration sets it to 0 before its reflections could mix it in.
      const double y = a(i, m - 1) /= a(m, m - 1);
      if (y == 0.0) continue;
      for (int j = m; j < a.n; ++j) a(i, j) -= y * a(m, j);
      // Taking y times row m from row i has to be matched by adding y times column i to column m,
      // or the eigenvalues would change.
      for (int j = 0; j <= range.hi; ++j) a(j, m) += y * a(j, i);
    }
  }

  std::fill(vectors.cells.begin(), vectors.cells.end(), 0.0);
  for (int i = 0; i < a.n; ++i) vectors(i, i) = 1.0;
  // Goes from the last step to the first, so that only rows and columns after m are filled when
  // step m is put in front.
  for (int m = range.hi - 1; m > range.low; --m) {
    for (int k = m + 1; k <= range.hi; ++k) vectors(k, m) = a(k, m - 1);
    if (pivots[m] == m) continue;
    for (int j = m; j <= range.hi; ++j) {
      // Row m holds nothing but its 1 in column m here, so exchanging the rows means moving the
      // pivot row up and leaving the 1 in its place.
      vectors(m, j) = std::exchange(vectors(pivots[m], j), 0.0);
    }
    vectors(pivots[m], m) = 1.0;
  }
}

// The QR iteration with double shifts, which makes a matrix triangular but for 2 x 2 blocks, one
// for each pair of complex eigenvalues.
class QrIteration {
 public:
  // The diagonal is final already for rows outside the range. The norm leaves out what lies below
  // the subdiagonal, since multipliers still stand there.
  QrIteration(const Square& a, Range range, std::span<Complex> values, const Square& vectors)
      : a_(a), range_(range), values_(values), vectors_(vectors) {
    for (int i = 0; i < a.n; ++i) {
      for (int j = std::max(i - 1, 0); j < a.n; ++j) norm_ += std::abs(a(i, j));
      values_[i] = a(i, i);
    }
  }

  // False when the eigenvalues take too many steps.
  bool Run() {
    int stepsLeft = 30 * std::max(a_.n, 10);  // two or three for each mostly do
    int iteration = 0;
    for (int last = range_.hi; last >= range_.low;) {
      const int first = FindBlock(last);
      // A block of one or two rows yields its eigenvalues directly, and the search goes on above
      // it; a longer one needs another step.
      if (last - first < 2) {
        if (first == last) {
          // Puts back what exceptional steps have taken off, so the diagonal agrees with the
          // eigenvalue when back substitution reads it.
          values_[last] = a_(last, last) += shift_;
        } else {
          SplitPair(last);
        }
        last = first - 1;
        iteration = 0;
        continue;
      }
      if (stepsLeft-- == 0) return false;
      // Steps 10, 20 and so on without a result use other shifts, to get out of a cycle.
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
      // The entry counts as 0 when it is no more than rounding beside its diagonal neighbours, or
      // beside the norm if both of these are 0.
      if (std::abs(a_(l, l - 1)) <= kTolerance * (size == 0.0 ? norm_ : size)) break;
    }
    return l;
  }

  // Takes both eigenvalues of the 2 x 2 block that ends with row `last`. A real pair gets two rows
  // of its own.
  void SplitPair(int last) {
    // Rounding leaves imaginary parts of up to 1e-7 or so where an eigenvalue comes twice.
    constexpr double kRealLimit = 1e-14;
    const int before = last - 1;
    const double w = a_(last, before) * a_(before, last);
    const double p = (a_(before, before) - a_(last, last)) / 2.0;
    // The eigenvalues are x + p plus and minus the root of q. Rows (0, -1) and (1, 0) give w = -1,
    // p = 0 and q = -1, hence i and -i.
    const double q = p * p + w;
    const double x = a_(last, last) += shift_;
    a_(before, before) += shift_;
    const double rowSum = norm_ / a_.n;
    if (q < -kRealLimit * rowSum * rowSum) {
      const double z = std::sqrt(-q);
      values_[before] = {x + p, z};
      values_[last] = {x + p, -z};
      return;
    }
    // The root takes the sign of p so that nothing cancels. The other eigenvalue follows from the
    // product of both distances to x, which is -w. Without a positive q both are x + p, and z,
    // which may be 0, divides nothing.
    const double z = p + std::copysign(std::sqrt(std::max(q, 0.0)), p);
    values_[before] = x + z;
    values_[last] = q > 0.0 ? x - w / z : x + p;
    // (z, a(last, before)) is an eigenvector of the block, and turning the first axis onto it
    // clears the entry below the diagonal. The length isn't 0, as FindBlock would have cut the
    // block at an entry of 0.
    const double length = std::hypot(a_(last, before), z);
    Rotate(last, z / length, a_(last, before) / length);
  }

  // Turns rows and columns over the whole upper triangle, not just the block, because back
  // substitution reads all of it. In `vectors_` the rows of the range are enough: the others have
  // only zeros in these columns until Unbalance.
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

  // Gives the first column of the matrix with both shifts applied, divided by a(m + 1, m), which
  // isn't 0 inside a block. x, y and w are the diagonal and the product of the other two entries
  // of the 2 x 2 matrix whose eigenvalues are the shifts.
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
      // The step may start below `first` if what the reflection would put to the left of row m is
      // no more than rounding.
      if (std::abs(a_(m, m - 1)) * (std::abs(start.q) + std::abs(start.r)) <=
          kTolerance * std::abs(start.p) * around) {
        return start;
      }
    }
  }

  // Applies two shifts at once, so that a complex pair needs no complex numbers. The first
  // reflection makes a bulge below the subdiagonal, and the others push it down and out of the
  // block.
  void Step(int first, int last, bool exceptional) {
    double x = a_(last, last);
    double y = a_(last - 1, last - 1);
    double w = a_(last, last - 1) * a_(last - 1, last);
    if (exceptional) {
      shift_ += x;
      for (int i = range_.low; i <= last; ++i) a_(i, i) -= x;
      const double s = std::abs(a_(last, last - 1)) + std::abs(a_(last - 1, last - 2));
      // For s = 1 this stands for the shifts 0.75 plus and minus 0.66 i, in place of the block's
      // own eigenvalues.
      x = y = 0.75 * s;
      w = -0.4375 * s * s;
    }

    const Start start = FindStart(first, last, x, y, w);
    // Clears the multipliers of ReduceToHessenberg or the remains of an earlier bulge, which the
    // reflections would otherwise mix in.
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
      // With the sign of p, p + s can't cancel, and Reflect can divide by it.
      const double s = std::copysign(std::sqrt(p * p + q * q + r * r), p);
      if (k != start.m) {
        // Reflect starts at column k, so the one entry that stays in column k - 1 is set here.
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
    // The product of both vectors is v v' / (v[0] s), the usual 2 v v' / v'v. For (3, 4), s is 5
    // and v is (8, 4), so `unit` is (1, 0.5) and `scaled` (1.6, 0.8); the sum is 5, and (-5, 0)
    // remains.
    const std::array<double, 3> unit{1.0, v[1] / v[0], v[2] / v[0]};
    const std::array<double, 3> scaled{v[0] / s, v[1] / s, v[2] / s};
    const int third = std::min(k + 2, a_.n - 1);  // not used when `size` is 2
    for (int j = k; j < a_.n; ++j) {
      reflect({&a_(k, j), &a_(k + 1, j), &a_(third, j)}, unit, scaled);
    }
    // Row k + 3 is the lowest with an entry in columns k to k + 2.
    for (int i = 0; i <= std::min(last, k + 3); ++i) {
      reflect({&a_(i, k), &a_(i, k + 1), &a_(i, third)}, scaled, unit);
    }
    for (int i = range_.low; i <= range_.hi; ++i) {
      reflect({&vectors_(i, k), &vectors_(i, k + 1), &vectors_(i, third)}, scaled, unit);
    }
  }

  Square a_;
  Range range_;
  std::span<Complex> values_;
  Square vectors_;
  double norm_ = 0.0;
  double shift_ = 0.0;  // taken off the diagonal so far
};

double Size(Complex z) { return std::abs(z.real()) + std::abs(z.imag()); }

// Right eigenvectors of the matrix that QrIteration leaves.
class BackSubstitution {
 public:
  // A norm of 0 would make `tiny_` 0 as well and let it divide, so 1 takes its place.
  BackSubstitution(const Square& a, std::span<const Complex> values, double norm)
      : a_(a), values_(values), tiny_(norm > 0.0 ? kTolerance * norm : 1.0), x_(a.n) {}

  // The vector of eigenvalue k. Of a complex pair, k is the first one.
  const std::vector<Complex>& Solve(int k) {
    // The result stays in `x_`, so the reference is good only until the next call.
    value_ = values_[k];
    std::ranges::fill(x_, 0.0);
    x_[k] = 1.0;
    if (value_.imag() != 0.0) {
      x_[k + 1] = 1.0;
      // Entry k + 1 is free to choose, and row k + 1 then gives entry k. Its divisor isn't 0, or
      // the pair would be real.
      x_[k] = -Diagonal(k + 1) / a_(k + 1, k);
    }
    for (int i = k - 1; i >= 0; --i) {
      if (values_[i].imag() == 0.0) {
        x_[i] = -SumBehind(i, i) / NotZero(Diagonal(i));
      } else {
        // Going up, i meets the second row of a pair first, and both rows have to be solved
        // together.
        SolvePair(i - 1);
        --i;
      }
      KeepFinite(std::max(Size(x_[i]), Size(x_[i + 1])));
    }
    return x_;
  }

 private:
  Complex Diagonal(int i) const { return a_(i, i) - value_; }
  // Equal eigenvalues make the divisor 0. The tiny one gives a huge entry instead, and the vector
  // comes close to that of the equal eigenvalue further up.
  Complex NotZero(Complex z) const { return Size(z) < tiny_ ? tiny_ : z; }

  Complex SumBehind(int row, int column) const {
    Complex sum;
    for (int j = column + 1; j < a_.n; ++j) sum += x_[j] * a_(row, j);
    return sum;
  }

  // Solves rows i and i + 1, which a complex pair joins.
  void SolvePair(int i) {
    // Both sums start behind the pair, and Cramer's rule gives the two unknowns.
    const Complex upper = SumBehind(i, i + 1);
    const Complex lower = SumBehind(i + 1, i + 1);
    Complex determinant = Diagonal(i) * Diagonal(i + 1) - a_(i, i + 1) * a_(i + 1, i);
    if (Size(determinant) < tiny_ * tiny_) determinant = tiny_ * tiny_;
    x_[i] = (lower * a_(i, i + 1) - Diagonal(i + 1) * upper) / determinant;
    x_[i + 1] = (upper * a_(i + 1, i) - Diagonal(i) * lower) / determinant;
  }

  // A multiple of an eigenvector is one too, so all entries may shrink together before later
  // products overflow.
  void KeepFinite(double size) {
    if (size < 1e100) return;
    for (Complex& x : x_) x /= size;
  }

  Square a_;
  std::span<const Complex> values_;
  double tiny_;  // stands for smaller divisors
  Complex value_;
  std::vector<Complex> x_;
};

}  // namespace

bool GeneralEigen(std::span<double> a, int n, std::span<Complex> eigenvalues,
                  std::span<Complex> eigenvectors) {
  // Comes before anything is written. An infinite sum would also keep BalancingFactor busy for
  // ever, as a quarter of infinity is still infinity.
  if (!std::ranges::all_of(a, [](double entry) { return std::isfinite(entry); })) return false;
  const Square matrix{a, n};
  std::vector<double> transformation(n * n);
  const Square back{transformation, n};
  std::vector<double> scale(n);
  std::vector<Complex> values(n);
  const Range range = Balance(matrix, scale);
  ReduceToHessenberg(matrix, range, back);
  QrIteration iteration(matrix, range, values, back);
  if (!iteration.Run()) return false;
  Unbalance(back, range, scale);

  std::vector<int> order(n);
  std::iota(order.begin(), order.end(), 0);
  // Sorts indices only, because Solve needs pairs side by side in `values`. Both of a pair have
  // the same real part, so a stable sort keeps the positive imaginary part first.
  std::ranges::stable_sort(order,
                           [&](int i, int j) { return values[i].real() > values[j].real(); });
  BackSubstitution substitution(matrix, values, iteration.Norm());
  for (int column = 0; column < n; ++column) {
    const int k = order[column];
    eigenvalues[column] = values[k];
    // The second of a pair has the conjugate vector, so the first one is solved for both.
    const bool isSecond = values[k].imag() < 0.0;
    const std::vector<Complex>& x = substitution.Solve(isSecond ? k - 1 : k);
    for (int i = 0; i < n; ++i) {
      Complex sum;
      for (int j = 0; j < n; ++j) sum += x[j] * back(i, j);
      eigenvectors[i * n + column] = isSecond ? std::conj(sum) : sum;
    }
  }
  return true;
}

}  // namespace common
