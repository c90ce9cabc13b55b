#include "kestrel/numerics/eigensystem.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/numerics/reversible_eigensystem.hpp"

namespace kestrel {
namespace {

bool IsZero(KesFlt x) { return std::abs(x) <= kZero; }

// Swaps rows and columns j and m within the part of the matrix that isn't isolated yet.
void Exchange(int j, int m, int low, int high, DoubleMatrix& a) {
  if (j == m) return;
  for (int i = 0; i <= high; ++i) std::swap(a[i][j], a[i][m]);
  std::swap_ranges(a[j] + low, a[j] + a.Size(), a[m] + low);
}

// Moves rows that have nothing beside the diagonal to the end, and such columns to the beginning:
// their diagonal elements are eigenvalues.
void Isolate(DoubleMatrix& a, int& low, int& high, std::span<KesFlt> scale) {
  for (int j = high; j >= 0; --j) {
    bool isolated = true;
    for (int i = 0; i <= high && isolated; ++i) isolated = i == j || IsZero(a[j][i]);
    if (!isolated) continue;
    scale[high] = j;
    Exchange(j, high, low, high, a);
    if (--high < 0) return;
  }
  for (int j = 0; j <= high; ++j) {
    bool isolated = true;
    for (int i = low; i <= high && isolated; ++i) isolated = i == j || IsZero(a[i][j]);
    if (!isolated) continue;
    scale[low] = j;
    Exchange(j, low, low, high, a);
    ++low;
  }
}

// Makes row and column i similar in size by a power of 2. Whether that was worth while.
bool Scale(int i, DoubleMatrix& a, int low, int high, std::span<KesFlt> scale) {
  KesFlt c = 0.0;
  KesFlt r = 0.0;
  for (int j = low; j <= high; ++j) {
    if (j == i) continue;
    c += std::abs(a[j][i]);
    r += std::abs(a[i][j]);
  }
  if (IsZero(c) || IsZero(r) || !std::isfinite(c + r)) return false;
  const KesFlt before = c + r;
  KesFlt f = 1.0;
  for (; c < r / 2.0; c *= 4.0) f *= 2.0;
  for (; c >= 2.0 * r; c /= 4.0) f /= 2.0;
  if ((c + r) / f >= 0.95 * before) return false;
  scale[i] *= f;
  for (int j = low; j < a.Size(); ++j) a[i][j] /= f;
  for (int j = 0; j <= high; ++j) a[j][i] *= f;
  return true;
}

// Whether the real decomposition gives q back: some matrices have too few eigenvectors.
bool Reproduces(const DoubleMatrix& q, const EigenSystem& system) {
  constexpr KesFlt kAccuracy = 1e-6;
  const int n = q.Size();
  KesFlt largest = 0.0;
  for (const KesFlt element : q.Elements()) largest = std::max(largest, std::abs(element));
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      KesFlt sum = 0.0;
      for (int k = 0; k < n; ++k) {
        sum += system.vectors[i][k] * system.real[k] * system.inverse[k][j];
      }
      if (!(std::abs(sum - q[i][j]) <= kAccuracy * largest)) return false;
    }
  }
  return true;
}

// Column k of the eigenvectors of a system with complex eigenvalues.
void StoreComplexVector(int k, EigenSystem& system) {
  const DoubleMatrix& z = system.vectors;
  for (int i = 0; i < z.Size(); ++i) {
    ComplexNumber& element = system.complexVectors[i][k];
    if (std::abs(system.imaginary[k]) < 1e-20) {
      element = {z[i][k], 0.0};
    } else if (system.imaginary[k] > 0.0) {
      element = {z[i][k], z[i][k + 1]};
    } else {
      element = {z[i][k - 1], -z[i][k]};
    }
  }
}

}  // namespace

void Balanc(DoubleMatrix& a, int& low, int& high, std::span<KesFlt> scale) {
  low = 0;
  high = a.Size() - 1;
  Isolate(a, low, high, scale);
  for (int i = low; i <= high; ++i) scale[i] = 1.0;
  bool changed = true;
  while (changed) {
    changed = false;
    for (int i = low; i <= high; ++i) changed |= Scale(i, a, low, high, scale);
  }
}

void ElmHes(int low, int high, DoubleMatrix& a, std::span<int> interchanged) {
  const int n = a.Size();
  for (int m = low + 1; m < high; ++m) {
    int pivot = m;
    for (int j = m; j <= high; ++j) {
      if (std::abs(a[j][m - 1]) > std::abs(a[pivot][m - 1])) pivot = j;
    }
    interchanged[m] = pivot;
    if (pivot != m) {
      std::swap_ranges(a[pivot] + m - 1, a[pivot] + n, a[m] + m - 1);
      for (int i = 0; i <= high; ++i) std::swap(a[i][pivot], a[i][m]);
    }
    const KesFlt x = a[m][m - 1];
    if (IsZero(x)) continue;
    for (int i = m + 1; i <= high; ++i) {
      if (IsZero(a[i][m - 1])) continue;
      const KesFlt y = a[i][m - 1] /= x;
      for (int j = m; j < n; ++j) a[i][j] -= y * a[m][j];
      for (int j = 0; j <= high; ++j) a[j][m] += y * a[j][i];
    }
  }
}

void ElTran(int low, int high, const DoubleMatrix& a, std::span<const int> interchanged,
            DoubleMatrix& z) {
  SetToIdentity(z);
  for (int m = high - 1; m > low; --m) {
    for (int i = m + 1; i <= high; ++i) z[i][m] = a[i][m - 1];
    const int i = interchanged[m];
    if (i == m) continue;
    for (int j = m; j <= high; ++j) z[m][j] = std::exchange(z[i][j], 0.0);
    z[i][m] = 1.0;
  }
}

void BalBak(int low, int high, std::span<const KesFlt> scale, int columns, DoubleMatrix& z) {
  for (int i = low; i <= high; ++i) {
    for (int j = 0; j < columns; ++j) z[i][j] *= scale[i];
  }
  const auto exchangeBack = [&](int i) {
    const int k = static_cast<int>(scale[i]);
    if (k != i) std::swap_ranges(z[i], z[i] + columns, z[k]);
  };
  // In the reverse order of the exchanges.
  for (int i = low - 1; i >= 0; --i) exchangeBack(i);
  for (int i = high + 1; i < z.Size(); ++i) exchangeBack(i);
}

int EigensForRealMatrix(DoubleMatrix& a, std::span<KesFlt> real, std::span<KesFlt> imaginary,
                        DoubleMatrix& z) {
  const int n = a.Size();
  int low = 0;
  int high = 0;
  std::vector<KesFlt> scale(n);
  std::vector<int> interchanged(n);
  Balanc(a, low, high, scale);
  ElmHes(low, high, a, interchanged);
  ElTran(low, high, a, interchanged, z);
  const int failed = Hqr2(low, high, a, real, imaginary, z);
  if (failed == 0) BalBak(low, high, scale, n, z);
  return failed;
}

int ComputeEigenSystem(DoubleMatrix& a, std::span<KesFlt> real, std::span<KesFlt> imaginary,
                       DoubleMatrix& z) {
  if (EigensForRealMatrix(a, real, imaginary, z) != 0) {
    PrintMessage("Error in ComputeEigenSystem.\n");
    return 1;
  }
  return std::ranges::all_of(imaginary, IsZero) ? 0 : 2;
}

EigenResult GetEigens(DoubleMatrix& q, EigenSystem& system) {
  if (DecomposeReversible(q, system)) return kRealEigenvalues;
  const DoubleMatrix original = q;
  const int result = ComputeEigenSystem(q, system.real, system.imaginary, system.vectors);
  if (result == 1) return kEigenFailure;
  if (result == 0) {
    DoubleMatrix vectors = system.vectors;
    const bool isRight =
        InvertMatrix(vectors, system.inverse) == NO_ERROR && Reproduces(original, system);
    return isRight ? kRealEigenvalues : kEigenFailure;
  }
  system.complexVectors = ComplexMatrix(q.Size());
  system.complexInverse = ComplexMatrix(q.Size());
  for (int k = 0; k < q.Size(); ++k) StoreComplexVector(k, system);
  ComplexMatrix vectors = system.complexVectors;
  const Status inverted = ComplexInvertMatrix(vectors, system.complexInverse);
  return inverted == NO_ERROR ? kComplexEigenvalues : kEigenFailure;
}

void CalcCijk(std::span<KesFlt> cijk, const DoubleMatrix& vectors, const DoubleMatrix& inverse) {
  const int n = vectors.Size();
  KesFlt* product = cijk.data();
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      for (int k = 0; k < n; ++k) *product++ = vectors[i][k] * inverse[k][j];
    }
  }
}

}  // namespace kestrel
