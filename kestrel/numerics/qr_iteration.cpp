#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/numerics/eigensystem.hpp"

// The names are those of the EISPACK routine HQR2, whose steps these are.

namespace kestrel {
namespace {

bool IsZero(KesFlt x) { return std::abs(x) < kZero; }

// Discriminants down to this one are rounding errors of 0: their eigenvalues are real.
constexpr KesFlt kRealLimit = -1e-12;

// Finds the eigenvalues of a Hessenberg matrix from the last one up, and makes it triangular but
// for the 2 x 2 blocks of complex pairs.
class QrIteration {
 public:
  QrIteration(int low, int high, DoubleMatrix& h, std::span<KesFlt> real,
              std::span<KesFlt> imaginary, DoubleMatrix& z)
      : n_(h.Size()), low_(low), high_(high), h_(h), real_(real), imaginary_(imaginary), z_(z) {}

  int Run();  // 0, or the index of the eigenvalue that wasn't reached

 private:
  // The first row and the vector of a double step.
  struct Start {
    int m = 0;
    KesFlt p = 0.0, q = 0.0, r = 0.0;
  };

  int BlockStart(int en) const;
  void ShiftExceptionally(int en);
  Start FindStart(int l, int en) const;
  void DoubleStep(int l, int en, Start start);
  void Reflect(int k, int en, KesFlt p, KesFlt q, KesFlt r, KesFlt s);
  void SplitPair(int en);
  void RotatePair(int en, KesFlt zz);

  int n_, low_, high_;
  DoubleMatrix& h_;
  std::span<KesFlt> real_, imaginary_;
  DoubleMatrix& z_;
  KesFlt shift_ = 0.0;                  // sum of the exceptional shifts
  KesFlt x_ = 0.0, y_ = 0.0, w_ = 0.0;  // the shift of the next step
};

int QrIteration::Run() {
  int sweepsLeft = 30 * n_;
  for (int en = high_; en >= low_;) {
    for (int sweeps = 0;; ++sweeps) {
      const int l = BlockStart(en);
      x_ = h_[en][en];
      if (l == en) {
        h_[en][en] = x_ + shift_;
        real_[en] = h_[en][en];
        imaginary_[en] = 0.0;
        en -= 1;
        break;
      }
      y_ = h_[en - 1][en - 1];
      w_ = h_[en][en - 1] * h_[en - 1][en];
      if (l == en - 1) {
        SplitPair(en);
        en -= 2;
        break;
      }
      if (sweepsLeft-- == 0) return en;
      if (sweeps == 10 || sweeps == 20) ShiftExceptionally(en);
      DoubleStep(l, en, FindStart(l, en));
    }
  }
  return 0;
}

// The first row of the block that ends with en: the subdiagonal element before it is negligible.
int QrIteration::BlockStart(int en) const {
  int l = en;
  while (l > low_ && !IsZero(h_[l][l - 1])) --l;
  return l;
}

void QrIteration::ShiftExceptionally(int en) {
  shift_ += x_;
  for (int i = low_; i <= en; ++i) h_[i][i] -= x_;
  const KesFlt s = std::abs(h_[en][en - 1]) + std::abs(h_[en - 1][en - 2]);
  x_ = y_ = 0.75 * s;
  w_ = -0.4375 * s * s;
}

QrIteration::Start QrIteration::FindStart(int l, int en) const {
  for (int m = en - 2;; --m) {
    const KesFlt zz = h_[m][m];
    const KesFlt fromX = x_ - zz;
    const KesFlt fromY = y_ - zz;
    const KesFlt p = (fromX * fromY - w_) / h_[m + 1][m] + h_[m][m + 1];
    const KesFlt q = h_[m + 1][m + 1] - zz - fromX - fromY;
    const KesFlt r = h_[m + 2][m + 1];
    const KesFlt s = std::abs(p) + std::abs(q) + std::abs(r);
    const Start start = {m, p / s, q / s, r / s};
    if (m == l || IsZero(h_[m][m - 1] * (std::abs(start.q) + std::abs(start.r)))) return start;
  }
}

void QrIteration::DoubleStep(int l, int en, Start start) {
  const int m = start.m;
  for (int i = m + 2; i <= en; ++i) {
    h_[i][i - 2] = 0.0;
    if (i > m + 2) h_[i][i - 3] = 0.0;
  }
  auto [unused, p, q, r] = start;
  for (int k = m; k < en; ++k) {
    const bool isLast = k == en - 1;
    KesFlt x = 1.0;
    if (k > m) {
      p = h_[k][k - 1];
      q = h_[k + 1][k - 1];
      r = isLast ? 0.0 : h_[k + 2][k - 1];
      x = std::abs(p) + std::abs(q) + std::abs(r);
      if (IsZero(x)) continue;
      p /= x;
      q /= x;
      r /= x;
    }
    const KesFlt s = std::copysign(std::sqrt(p * p + q * q + r * r), p);
    if (k > m) {
      h_[k][k - 1] = -s * x;
    } else if (l != m) {
      h_[k][k - 1] = -h_[k][k - 1];
    }
    Reflect(k, en, p, q, r, s);
  }
}

// Applies the Householder reflection of rows k to k + 2, or to k + 1 at the end of the block.
void QrIteration::Reflect(int k, int en, KesFlt p, KesFlt q, KesFlt r, KesFlt s) {
  const int rows = k == en - 1 ? 2 : 3;
  p += s;
  const std::array<KesFlt, 3> scaled = {p / s, q / s, r / s};
  const std::array<KesFlt, 3> vector = {1.0, q / p, r / p};
  for (int j = k; j < n_; ++j) {
    KesFlt sum = 0.0;
    for (int i = 0; i < rows; ++i) sum += vector[i] * h_[k + i][j];
    for (int i = 0; i < rows; ++i) h_[k + i][j] -= sum * scaled[i];
  }
  const auto reflectColumns = [&](KesFlt* row) {
    KesFlt sum = 0.0;
    for (int j = 0; j < rows; ++j) sum += scaled[j] * row[j];
    for (int j = 0; j < rows; ++j) row[j] -= sum * vector[j];
  };
  for (int i = 0; i <= std::min(en, k + 3); ++i) reflectColumns(h_[i] + k);
  for (int i = low_; i <= high_; ++i) reflectColumns(z_[i] + k);
}

void QrIteration::SplitPair(int en) {
  const KesFlt p = (y_ - x_) / 2.0;
  const KesFlt q = p * p + w_;
  KesFlt zz = std::sqrt(std::abs(q));
  h_[en][en] = x_ + shift_;
  h_[en - 1][en - 1] = y_ + shift_;
  const KesFlt x = h_[en][en];
  if (q < kRealLimit) {
    real_[en - 1] = real_[en] = x + p;
    imaginary_[en - 1] = zz;
    imaginary_[en] = -zz;
    return;
  }
  zz = p + std::copysign(zz, p);
  real_[en - 1] = x + zz;
  real_[en] = IsZero(zz) ? real_[en - 1] : x - w_ / zz;
  imaginary_[en - 1] = imaginary_[en] = 0.0;
  RotatePair(en, zz);
}

void QrIteration::RotatePair(int en, KesFlt zz) {
  const int na = en - 1;
  const KesFlt x = h_[en][na];
  const KesFlt s = std::abs(x) + std::abs(zz);
  const KesFlt r = std::hypot(x / s, zz / s);
  const KesFlt p = x / s / r;
  const KesFlt q = zz / s / r;
  const auto rotate = [p, q](KesFlt& a, KesFlt& b) {
    const KesFlt old = a;
    a = q * old + p * b;
    b = q * b - p * old;
  };
  for (int j = na; j < n_; ++j) rotate(h_[na][j], h_[en][j]);
  for (int i = 0; i <= en; ++i) rotate(h_[i][na], h_[i][en]);
  for (int i = low_; i <= high_; ++i) rotate(z_[i][na], z_[i][en]);
}

// The largest size / 100^k that vanishes beside `size`; it stands in for a divisor of 0.
KesFlt SmallestBeside(KesFlt size) {
  KesFlt value = size;
  while (size + value > size) value *= 0.01;
  return value;
}

// Finds the eigenvectors of the matrix that QrIteration leaves behind, in place of its columns.
class BackSubstitution {
 public:
  BackSubstitution(DoubleMatrix& h, std::span<const KesFlt> real, std::span<const KesFlt> imaginary,
                   KesFlt norm)
      : h_(h), real_(real), imaginary_(imaginary), norm_(norm) {}

  void RealVector(int en);
  void ComplexVector(int en);  // in columns en - 1 and en

 private:
  void LimitGrowth(int i, int en, int firstColumn);
  void ComplexEntries(int i, int en, KesFlt w, const std::array<KesFlt, 2>& sums,
                      const std::array<KesFlt, 3>& below);

  DoubleMatrix& h_;
  std::span<const KesFlt> real_, imaginary_;
  KesFlt norm_;
};

// Rows i to en of the vector are divided by row i when its square would overflow.
void BackSubstitution::LimitGrowth(int i, int en, int firstColumn) {
  KesFlt t = 0.0;
  for (int column = firstColumn; column <= en; ++column) t = std::max(t, std::abs(h_[i][column]));
  if (IsZero(t) || t + 1.0 / t > t) return;
  for (int j = i; j <= en; ++j) {
    for (int column = firstColumn; column <= en; ++column) h_[j][column] /= t;
  }
}

void BackSubstitution::RealVector(int en) {
  const KesFlt p = real_[en];
  int m = en;
  KesFlt zz = 0.0;  // of the lower row of a complex pair
  KesFlt s = 0.0;
  h_[en][en] = 1.0;
  for (int i = en - 1; i >= 0; --i) {
    const KesFlt w = h_[i][i] - p;
    KesFlt r = 0.0;
    for (int j = m; j <= en; ++j) r += h_[i][j] * h_[j][en];
    if (imaginary_[i] < kRealLimit) {
      zz = w;
      s = r;
      continue;
    }
    m = i;
    if (IsZero(imaginary_[i])) {
      h_[i][en] = -r / (IsZero(w) ? SmallestBeside(norm_) : w);
    } else {
      const KesFlt x = h_[i][i + 1];
      const KesFlt y = h_[i + 1][i];
      const KesFlt difference = real_[i] - p;
      const KesFlt q = difference * difference + imaginary_[i] * imaginary_[i];
      const KesFlt t = (x * s - zz * r) / q;
      h_[i][en] = t;
      h_[i + 1][en] = std::abs(x) > std::abs(zz) ? (-r - w * t) / x : (-s - y * t) / zz;
    }
    LimitGrowth(i, en, en);
  }
}

void BackSubstitution::ComplexVector(int en) {
  const int na = en - 1;
  const KesFlt p = real_[en];
  const KesFlt q = imaginary_[en];
  if (std::abs(h_[en][na]) > std::abs(h_[na][en])) {
    h_[na][na] = q / h_[en][na];
    h_[na][en] = -(h_[en][en] - p) / h_[en][na];
  } else {
    ComplexDivision2(0.0, -h_[na][en], h_[na][na] - p, q, h_[na][na], h_[na][en]);
  }
  h_[en][na] = 0.0;
  h_[en][en] = 1.0;
  int m = na;
  std::array<KesFlt, 3> below{};  // w, ra and sa of the lower row of a complex pair
  for (int i = na - 1; i >= 0; --i) {
    const KesFlt w = h_[i][i] - p;
    KesFlt ra = 0.0;
    KesFlt sa = 0.0;
    for (int j = m; j <= en; ++j) {
      ra += h_[i][j] * h_[j][na];
      sa += h_[i][j] * h_[j][en];
    }
    if (imaginary_[i] < kRealLimit) {
      below = {w, ra, sa};
      continue;
    }
    m = i;
    if (IsZero(imaginary_[i])) {
      ComplexDivision2(-ra, -sa, w, q, h_[i][na], h_[i][en]);
    } else {
      ComplexEntries(i, en, w, {ra, sa}, below);
    }
    LimitGrowth(i, en, na);
  }
}

// Solves for both rows of a complex pair at once.
void BackSubstitution::ComplexEntries(int i, int en, KesFlt w, const std::array<KesFlt, 2>& sums,
                                      const std::array<KesFlt, 3>& below) {
  const int na = en - 1;
  const KesFlt p = real_[en];
  const KesFlt q = imaginary_[en];
  const auto [ra, sa] = sums;
  const auto [zz, r, s] = below;
  const KesFlt x = h_[i][i + 1];
  const KesFlt y = h_[i + 1][i];
  const KesFlt difference = real_[i] - p;
  KesFlt vr = difference * difference + imaginary_[i] * imaginary_[i] - q * q;
  const KesFlt vi = difference * 2.0 * q;
  if (IsZero(vr) && IsZero(vi)) {
    vr = SmallestBeside(norm_ *
                        (std::abs(w) + std::abs(q) + std::abs(x) + std::abs(y) + std::abs(zz)));
  }
  ComplexDivision2(x * r - zz * ra + q * sa, x * s - zz * sa - q * ra, vr, vi, h_[i][na],
                   h_[i][en]);
  if (std::abs(x) > std::abs(zz) + std::abs(q)) {
    h_[i + 1][na] = (-ra - w * h_[i][na] + q * h_[i][en]) / x;
    h_[i + 1][en] = (-sa - w * h_[i][en] - q * h_[i][na]) / x;
  } else {
    ComplexDivision2(-r - y * h_[i][na], -s - y * h_[i][en], zz, q, h_[i + 1][na], h_[i + 1][en]);
  }
}

// Turns the eigenvectors of the triangular matrix into those of the one that it was made from.
void TransformVectors(int low, int high, const DoubleMatrix& h, DoubleMatrix& z) {
  const int n = h.Size();
  for (int i = 0; i < n; ++i) {
    if (i < low || i > high) std::copy(h[i] + i, h[i] + n, z[i] + i);
  }
  for (int j = n - 1; j >= low; --j) {
    const int m = std::min(j, high);
    for (int i = low; i <= high; ++i) {
      KesFlt sum = 0.0;
      for (int k = low; k <= m; ++k) sum += z[i][k] * h[k][j];
      z[i][j] = sum;
    }
  }
}

}  // namespace

int Hqr2(int low, int high, DoubleMatrix& h, std::span<KesFlt> real, std::span<KesFlt> imaginary,
         DoubleMatrix& z) {
  const int n = h.Size();
  KesFlt norm = 0.0;
  for (int i = 0; i < n; ++i) {
    for (int j = std::max(i - 1, 0); j < n; ++j) norm += std::abs(h[i][j]);
    if (i >= low && i <= high) continue;
    real[i] = h[i][i];
    imaginary[i] = 0.0;
  }
  const int failed = QrIteration(low, high, h, real, imaginary, z).Run();
  if (failed != 0) return failed;
  if (IsZero(norm)) return 0;
  BackSubstitution vectors(h, real, imaginary, norm);
  for (int en = n - 1; en >= 0; --en) {
    if (IsZero(imaginary[en])) {
      vectors.RealVector(en);
    } else if (imaginary[en] < kRealLimit) {
      vectors.ComplexVector(en);
    }
  }
  TransformVectors(low, high, h, z);
  return 0;
}

}  // namespace kestrel
