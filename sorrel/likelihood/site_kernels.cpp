#include "sorrel/likelihood/site_kernels.hpp"

#include <array>
#include <cmath>

#include "common/simd/log.hpp"
#include "common/simd/pack.hpp"
#include "common/simd/transpose.hpp"

namespace sorrel {
namespace {

using Four = common::simd::Pack<double, 4>;

// One value for each state, or for each eigenvalue.
template <int States>
struct Values {
  std::array<Four, States / 4> packs;

  SIMD_INLINE static Values Load(const double* from) {
    Values values;
    for (int i = 0; i < States / 4; ++i) values.packs[i] = Four::Load(from + 4 * i);
    return values;
  }
  SIMD_INLINE void Store(double* to) const {
    for (int i = 0; i < States / 4; ++i) packs[i].Store(to + 4 * i);
  }
  SIMD_INLINE Values& operator*=(const Values& other) {
    for (int i = 0; i < States / 4; ++i) packs[i] *= other.packs[i];
    return *this;
  }
};

// The sum of the columns of a matrix, each times an element of `vector`.
template <int States>
SIMD_INLINE Values<States> Combine(const double* columns, const double* vector) {
  Values<States> sum;
  for (int i = 0; i < States / 4; ++i) {
    sum.packs[i] = Four::Load(columns + 4 * i) * Four(vector[0]);
  }
  for (int k = 1; k < States; ++k) {
    const Four element(vector[k]);
    for (int i = 0; i < States / 4; ++i) {
      sum.packs[i] += Four::Load(columns + k * States + 4 * i) * element;
    }
  }
  return sum;
}

template <int States>
struct TipSource {
  explicit TipSource(const Site_Source& source) : codes(source.codes), columns(source.columns) {}
  SIMD_INLINE Values<States> Term(int pattern, int classes, int rateClass) const {
    return Values<States>::Load(columns + (codes[pattern] * classes + rateClass) * States);
  }
  SIMD_INLINE double Scale(int /*pattern*/) const { return 0.0; }
  const std::uint8_t* codes;
  const double* columns;
};

template <int States>
struct InnerSource {
  explicit InnerSource(const Site_Source& source)
      : plk(source.plk), scale(source.scale), columns(source.columns) {}
  SIMD_INLINE Values<States> Term(int pattern, int classes, int rateClass) const {
    const std::size_t block = static_cast<std::size_t>(pattern) * classes + rateClass;
    return Combine<States>(columns + rateClass * States * States, plk + block * States);
  }
  SIMD_INLINE double Scale(int pattern) const { return scale[pattern]; }
  const double* plk;
  const double* scale;
  const double* columns;
};

// Vectors are divided by their largest element when that leaves this band.
constexpr double kSmallest = 1e-50;
constexpr double kLargest = 1e50;

void Rescale(std::size_t size, double largest, double* vector, double& scale) {
  for (std::size_t i = 0; i < size; ++i) vector[i] /= largest;
  scale += std::log(largest);
}

template <int States, class First, class Second>
SIMD_INLINE void Update(const Site_Counts& counts, const First& first, const Second& second,
                        double* plk, double* scale) {
  const std::size_t size = static_cast<std::size_t>(counts.classes) * States;
  for (int pattern = 0; pattern < counts.patterns; ++pattern, plk += size) {
    Four largest(0.0);
    for (int c = 0; c < counts.classes; ++c) {
      Values<States> values = first.Term(pattern, counts.classes, c);
      values *= second.Term(pattern, counts.classes, c);
      values.Store(plk + c * States);
      for (const Four& pack : values.packs) largest = Max(pack, largest);
    }
    const double max = std::max(std::max(largest[0], largest[1]), std::max(largest[2], largest[3]));
    scale[pattern] = first.Scale(pattern) + second.Scale(pattern);
    if ((max < kSmallest || max > kLargest) && max > 0.0) {
      Rescale(size, max, plk, scale[pattern]);
    }
  }
}

template <int States>
SIMD_INLINE void UpdateAny(const Site_Counts& counts, const Site_Source& first,
                           const Site_Source& second, double* plk, double* scale) {
  if (first.codes != nullptr && second.codes != nullptr) {
    Update<States>(counts, TipSource<States>(first), TipSource<States>(second), plk, scale);
  } else if (first.codes != nullptr) {
    Update<States>(counts, TipSource<States>(first), InnerSource<States>(second), plk, scale);
  } else if (second.codes != nullptr) {
    Update<States>(counts, TipSource<States>(second), InnerSource<States>(first), plk, scale);
  } else {
    Update<States>(counts, InnerSource<States>(first), InnerSource<States>(second), plk, scale);
  }
}

SIMD_CLONES void UpdateNucleotides(const Site_Counts& counts, const Site_Source& first,
                                   const Site_Source& second, double* plk, double* scale) {
  UpdateAny<4>(counts, first, second, plk, scale);
}
SIMD_CLONES void UpdateAminoAcids(const Site_Counts& counts, const Site_Source& first,
                                  const Site_Source& second, double* plk, double* scale) {
  UpdateAny<20>(counts, first, second, plk, scale);
}

template <int States>
SIMD_INLINE void Fold(const Site_Counts& counts, const Edge_Ends& ends, double* coefficients) {
  for (int pattern = 0; pattern < counts.patterns; ++pattern) {
    for (int c = 0; c < counts.classes; ++c) {
      const std::size_t block = (static_cast<std::size_t>(pattern) * counts.classes + c) * States;
      const double* const left = ends.left + block;
      Values<States> products = Combine<States>(ends.eigenvectors, left);
      Values<States> same = Values<States>::Load(left);
      if (ends.codes != nullptr) {
        const int code = ends.codes[pattern] * States;
        products *= Values<States>::Load(ends.tipProducts + code);
        same *= Values<States>::Load(ends.tipFreqs + code);
      } else {
        products *= Combine<States>(ends.eigenvectors, ends.rght + block);
        same *= Values<States>::Load(ends.rght + block);
        same *= Values<States>::Load(ends.freqs);
      }
      products.Store(coefficients + block);
      for (int i = 1; i < States / 4; ++i) same.packs[0] += same.packs[i];
      coefficients[block] = Sum(same.packs[0]);
    }
  }
}

SIMD_CLONES void FoldNucleotides(const Site_Counts& counts, const Edge_Ends& ends,
                                 double* coefficients) {
  Fold<4>(counts, ends, coefficients);
}
SIMD_CLONES void FoldAminoAcids(const Site_Counts& counts, const Edge_Ends& ends,
                                double* coefficients) {
  Fold<20>(counts, ends, coefficients);
}

// The sums, for four patterns, of their coefficients times `growth`.
SIMD_INLINE Four SumsOfProducts(const double* coefficients, const double* growth, int count) {
  std::array<Four, 4> rows;
  for (int row = 0; row < 4; ++row, coefficients += count) {
    rows[row] = Four::Load(coefficients) * Four::Load(growth);
    for (int i = 4; i < count; i += 4) {
      rows[row] += Four::Load(coefficients + i) * Four::Load(growth + i);
    }
  }
  rows = common::simd::Transpose(rows);
  return rows[0] + rows[1] + rows[2] + rows[3];
}

SIMD_INLINE void AddLanes(const Four& terms, double& sum) {
  for (int lane = 0; lane < 4; ++lane) sum += terms[lane];
}

template <bool Slope>
SIMD_INLINE Edge_Slope Evaluate(int count, std::size_t patterns, const Edge_Evaluation& evaluation,
                                double* logs) {
  const Four floor(1e-300);
  Edge_Slope sums;
  for (std::size_t pattern = 0; pattern < patterns; pattern += 4) {
    const double* const coefficients = evaluation.coefficients + pattern * count;
    const bool mixed = evaluation.factor != nullptr;
    const Four factor = mixed ? Four::Load(evaluation.factor + pattern) : Four(1.0);
    // A value that is no number stays none.
    Four values = Max(floor, SumsOfProducts(coefficients, evaluation.growth, count));
    if (mixed) {
      values = values * factor +
               Four(evaluation.pinvar) * Four::Load(evaluation.invariantFreq + pattern);
      values = Max(floor, values);
    }
    const Four weights = Four::Load(evaluation.weights + pattern);
    const Four siteLogs = Log(values) + Four::Load(evaluation.scale + pattern);
    siteLogs.Store(logs + pattern);
    AddLanes(siteLogs * weights, sums.lnL);
    if constexpr (Slope) {
      const Four inverse = factor / values;
      const Four first = SumsOfProducts(coefficients, evaluation.growth + count, count) * inverse;
      const Four second =
          SumsOfProducts(coefficients, evaluation.growth + 2 * count, count) * inverse;
      AddLanes(first * weights, sums.first);
      AddLanes((second - first * first) * weights, sums.second);
    }
  }
  return sums;
}

SIMD_CLONES double EvaluateLogs(int count, std::size_t patterns, const Edge_Evaluation& evaluation,
                                double* logs) {
  return Evaluate<false>(count, patterns, evaluation, logs).lnL;
}
SIMD_CLONES void EvaluateLogsAndSlope(int count, std::size_t patterns,
                                      const Edge_Evaluation& evaluation, double* logs,
                                      Edge_Slope& slope) {
  slope = Evaluate<true>(count, patterns, evaluation, logs);
}

}  // namespace

void UpdateSites(const Site_Counts& counts, const Site_Source& first, const Site_Source& second,
                 double* plk, double* scale) {
  (counts.states == 4 ? UpdateNucleotides : UpdateAminoAcids)(counts, first, second, plk, scale);
}

void FoldSites(const Site_Counts& counts, const Edge_Ends& ends, double* coefficients) {
  (counts.states == 4 ? FoldNucleotides : FoldAminoAcids)(counts, ends, coefficients);
}

double EvaluateSites(const Site_Counts& counts, const Edge_Evaluation& evaluation, double* logs) {
  return EvaluateLogs(counts.states * counts.classes, PaddedCount(counts.patterns), evaluation,
                      logs);
}

Edge_Slope EvaluateSlope(const Site_Counts& counts, const Edge_Evaluation& evaluation,
                         double* logs) {
  Edge_Slope slope;
  EvaluateLogsAndSlope(counts.states * counts.classes, PaddedCount(counts.patterns), evaluation,
                       logs, slope);
  return slope;
}

}  // namespace sorrel
