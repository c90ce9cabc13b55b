/*
 * Computes likelihoods over site patterns with packs of four doubles; the passes over state
 * vectors are instantiated for 4 and for 20 states. Vectors lie by pattern, then rate class, then
 * state, and a stored vector stands for its elements times exp(scale). UpdateSites builds a node's
 * vectors from two subtrees, and FoldSites turns the two ends of an edge into coefficients that
 * don't depend on its length. EvaluateSites and EvaluateSlope then need just the products with
 * `growth` for each new length. They and SumLogs read whole packs, so their arrays by pattern need
 * PaddedCount elements.
 */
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
  // States has to be a multiple of 4, as the division drops a remainder: 4 states fill one pack,
  // 20 fill five.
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

// One for each of several patterns that are handled together: a matrix is then read once for all.
template <int States, int Count>
using Several = std::array<Values<States>, Count>;

// For each pattern, the sum of the columns of a matrix, each times an element of the pattern's
// vector. The vectors lie `distance` apart.
template <int States, int Count>
SIMD_INLINE Several<States, Count> Combine(const double* columns, const double* vectors,
                                           std::size_t distance) {
  // Element s of a sum is the total over k of columns[k * States + s] * vector[k]. For 4 states, k
  // = 2 and s = 1, the matrix element is at 2 * 4 + 1 = 9.
  Several<States, Count> sums;
  // The first column starts the sums, so they need no zeros beforehand; the loop below adds the
  // columns from 1 on.
  for (int i = 0; i < States / 4; ++i) {
    const Four column = Four::Load(columns + 4 * i);
    for (int n = 0; n < Count; ++n) sums[n].packs[i] = column * Four(vectors[n * distance]);
  }
  for (int k = 1; k < States; ++k) {
    // Each element is spread over a pack before the inner loops, so that a column loaded once
    // serves all Count patterns.
    std::array<Four, Count> elements;
    for (int n = 0; n < Count; ++n) elements[n] = Four(vectors[n * distance + k]);
    for (int i = 0; i < States / 4; ++i) {
      const Four column = Four::Load(columns + k * States + 4 * i);
      for (int n = 0; n < Count; ++n) sums[n].packs[i] += column * elements[n];
    }
  }
  return sums;
}

// A tip needs no matrix product: `columns` has a ready vector for each code, in the order code,
// class, state. With 4 classes and 4 states, size is 16, and code 3 in class 2 starts at 3 * 16 +
// 2 * 4 = 56.
template <int States>
struct TipSource {
  TipSource(const SiteSource& source, int classes)
      : codes(source.codes), columns(source.columns), size(classes * States) {}
  template <int Count>
  SIMD_INLINE Several<States, Count> Terms(int pattern, int rateClass) const {
    Several<States, Count> terms;
    for (int n = 0; n < Count; ++n) {
      terms[n] = Values<States>::Load(columns + codes[pattern + n] * size + rateClass * States);
    }
    return terms;
  }
  // A tip has no scale of its own, so it adds nothing to that of the node.
  SIMD_INLINE double Scale(int /*pattern*/) const { return 0.0; }
  const std::uint8_t* codes;
  const double* columns;
  int size;  // of the vector of a pattern
};

// Multiplies the matrix of a class with the vectors of a subtree. The matrices lie class by class,
// each column by column, and the vectors of neighbouring patterns are `size` apart, which is the
// distance that Combine gets.
template <int States>
struct InnerSource {
  InnerSource(const SiteSource& source, int classes)
      : plk(source.plk), scale(source.scale), columns(source.columns), size(classes * States) {}
  template <int Count>
  SIMD_INLINE Several<States, Count> Terms(int pattern, int rateClass) const {
    return Combine<States, Count>(columns + rateClass * States * States,
                                  plk + pattern * size + rateClass * States, size);
  }
  SIMD_INLINE double Scale(int pattern) const { return scale[pattern]; }
  const double* plk;
  const double* scale;
  const double* columns;
  // A std::size_t, so that pattern * size isn't computed in int, which many patterns with 20
  // states could overflow.
  std::size_t size;
};

// Vectors are divided by their largest element when that leaves this band.
constexpr double kSmallest = 1e-50;
constexpr double kLargest = 1e50;

// Dividing the elements and adding the logarithm leaves the vector that is meant the same. A
// largest element of 1e-60 becomes 1 and adds about -138.16 to the scale. `largest` has to be
// above zero.
void Rescale(std::size_t size, double largest, double* vector, double& scale) {
  for (std::size_t i = 0; i < size; ++i) vector[i] /= largest;
  scale += std::log(largest);
}

// The vector of a node is the product, element by element, of what its two subtrees contribute.
// Products are stored at once while the largest element is tracked over all classes, and then the
// pattern is rescaled as a whole. One scale for all classes keeps their proportions, which a later
// sum over the classes relies on.
template <int States, int Count, class First, class Second>
SIMD_INLINE void UpdateSeveral(int classes, int pattern, const First& first, const Second& second,
                               double* plk, double* scale) {
  const std::size_t size = static_cast<std::size_t>(classes) * States;
  std::array<Four, Count> largest{};
  for (int c = 0; c < classes; ++c) {
    Several<States, Count> values = first.template Terms<Count>(pattern, c);
    const Several<States, Count> others = second.template Terms<Count>(pattern, c);
    for (int n = 0; n < Count; ++n) {
      values[n] *= others[n];
      values[n].Store(plk + (pattern + n) * size + c * States);
      for (const Four& pack : values[n].packs) largest[n] = Max(pack, largest[n]);
    }
  }
  for (int n = 0; n < Count; ++n) {
    const double max =
        std::max(std::max(largest[n][0], largest[n][1]), std::max(largest[n][2], largest[n][3]));
    double& sum = scale[pattern + n];
    // The node takes over what was divided out below it. Rescale adds to this value, so it has to
    // be set first.
    sum = first.Scale(pattern + n) + second.Scale(pattern + n);
    // A vector of zeros stays as it is, since dividing by 0 and taking the logarithm of 0 would
    // give no finite numbers. Within the band the cost of a division and a logarithm is saved.
    if ((max < kSmallest || max > kLargest) && max > 0.0) {
      Rescale(size, max, plk + (pattern + n) * size, sum);
    }
  }
}

// With 20 states the patterns go in pairs and an odd last one goes alone: 7 patterns run as 0-1,
// 2-3, 4-5 and then 6. With 4 states they go one by one, and the second loop finds none left.
template <int States, class First, class Second>
SIMD_INLINE void Update(const SiteCounts& counts, const First& first, const Second& second,
                        double* plk, double* scale) {
  constexpr int kTogether = States == 4 ? 1 : 2;
  int pattern = 0;
  for (; pattern + kTogether <= counts.patterns; pattern += kTogether) {
    UpdateSeveral<States, kTogether>(counts.classes, pattern, first, second, plk, scale);
  }
  for (; pattern < counts.patterns; ++pattern) {
    UpdateSeveral<States, 1>(counts.classes, pattern, first, second, plk, scale);
  }
}

// Calls `pass` with each source as what it is: a tip or an inner node.
template <int States, class Pass>
SIMD_INLINE void WithSources(int classes, const SiteSource& first, const SiteSource& second,
                             const Pass& pass) {
  using Tip = TipSource<States>;
  using Inner = InnerSource<States>;
  // Codes decide what a source is: if they are set it is a tip, and its `plk` and `scale` aren't
  // read.
  if (first.codes != nullptr && second.codes != nullptr) {
    pass(Tip(first, classes), Tip(second, classes));
  } else if (first.codes != nullptr) {
    pass(Tip(first, classes), Inner(second, classes));
  } else if (second.codes != nullptr) {
    // The sources are swapped, so a pass is instantiated for three pairs of types instead of four.
    // A pass must therefore give the same result in either order, as products and sums of scales
    // do.
    pass(Tip(second, classes), Inner(first, classes));
  } else {
    pass(Inner(first, classes), Inner(second, classes));
  }
}

// Carries what is the same for each pair of source types, so that WithSources has to hand over
// just the two sources. `counts` is a reference and has to outlive the pass.
template <int States>
struct UpdatePass {
  template <class First, class Second>
  SIMD_INLINE void operator()(const First& first, const Second& second) const {
    Update<States>(counts, first, second, plk, scale);
  }
  const SiteCounts& counts;
  double* plk;
  double* scale;
};

SIMD_CLONES void UpdateNucleotides(const SiteCounts& counts, const SiteSource& first,
                                   const SiteSource& second, double* plk, double* scale) {
  WithSources<4>(counts.classes, first, second, UpdatePass<4>{counts, plk, scale});
}
SIMD_CLONES void UpdateAminoAcids(const SiteCounts& counts, const SiteSource& first,
                                  const SiteSource& second, double* plk, double* scale) {
  WithSources<20>(counts.classes, first, second, UpdatePass<20>{counts, plk, scale});
}

// Sums the product of three elements over the states and classes of a pattern. No frequencies or
// class probabilities are applied here, so the inputs have to contain them where they are wanted.
// The scales are returned as a sum beside the values, because exp of them could underflow. Just
// the real patterns are written, not the padding behind them.
template <int States>
struct ReducePass {
  template <class First, class Second>
  SIMD_INLINE void operator()(const First& first, const Second& second) const {
    const std::size_t size = static_cast<std::size_t>(counts.classes) * States;
    for (int pattern = 0; pattern < counts.patterns; ++pattern) {
      Four sum(0.0);
      for (int c = 0; c < counts.classes; ++c) {
        Values<States> terms = first.template Terms<1>(pattern, c)[0];
        terms *= second.template Terms<1>(pattern, c)[0];
        terms *= Values<States>::Load(third + pattern * size + c * States);
        for (const Four& pack : terms.packs) sum += pack;
      }
      values[pattern] = Sum(sum);
      scale[pattern] = first.Scale(pattern) + second.Scale(pattern) + thirdScale[pattern];
    }
  }
  const SiteCounts& counts;
  const double* third;
  const double* thirdScale;
  double* values;
  double* scale;
};

SIMD_CLONES void ReduceNucleotides(const SiteSource& first, const SiteSource& second,
                                   const ReducePass<4>& pass) {
  WithSources<4>(pass.counts.classes, first, second, pass);
}
SIMD_CLONES void ReduceAminoAcids(const SiteSource& first, const SiteSource& second,
                                  const ReducePass<20>& pass) {
  WithSources<20>(pass.counts.classes, first, second, pass);
}

// Coefficient k is the product of two sums, one for each end: the end's elements times their
// entries in eigenvector k. Multiplied with exp(eigenvalue * rate * length) and summed over k,
// these give the likelihood of a class. Coefficient 0 is then replaced, as told below.
template <int States, int Count>
SIMD_INLINE void FoldSeveral(int classes, int pattern, const EdgeEnds& ends, double* coefficients) {
  const std::size_t size = static_cast<std::size_t>(classes) * States;
  for (int c = 0; c < classes; ++c) {
    const std::size_t block = pattern * size + c * States;
    // `eigenvectors` has a row for each state. Combine takes these rows as columns, so the result
    // is ordered by eigenvalue.
    Several<States, Count> products =
        Combine<States, Count>(ends.eigenvectors, ends.left + block, size);
    Several<States, Count> others;
    if (ends.codes == nullptr) {
      others = Combine<States, Count>(ends.eigenvectors, ends.rght + block, size);
    }
    for (int n = 0; n < Count; ++n) {
      const std::size_t own = block + n * size;
      Values<States> same = Values<States>::Load(ends.left + own);
      if (ends.codes != nullptr) {
        // The tables of a tip are by code and the same for all classes, so a lookup takes the
        // place of the second matrix product. `tipFreqs` already contains the frequencies, which
        // an inner end has to multiply in separately.
        const int code = ends.codes[pattern + n] * States;
        others[n] = Values<States>::Load(ends.tipProducts + code);
        same *= Values<States>::Load(ends.tipFreqs + code);
      } else {
        same *= Values<States>::Load(ends.rght + own);
        same *= Values<States>::Load(ends.freqs);
      }
      products[n] *= others[n];
      products[n].Store(coefficients + own);
      // Folds the five packs of 20 states into one; 4 states have a single pack and skip the loop.
      for (int i = 1; i < States / 4; ++i) same.packs[0] += same.packs[i];
      // The sum of left * right * frequency is the likelihood at length zero, which equals the sum
      // of all coefficients. If eigenvalue 0 is zero, the other terms then need a factor of
      // exp(...) - 1 only, and short edges lose no digits to cancellation. This has to follow
      // Store, which writes the product to the same place.
      coefficients[own] = Sum(same.packs[0]);
    }
  }
}

template <int States>
SIMD_INLINE void Fold(const SiteCounts& counts, const EdgeEnds& ends, double* coefficients) {
  constexpr int kTogether = States == 4 ? 1 : 2;
  int pattern = 0;
  for (; pattern + kTogether <= counts.patterns; pattern += kTogether) {
    FoldSeveral<States, kTogether>(counts.classes, pattern, ends, coefficients);
  }
  for (; pattern < counts.patterns; ++pattern) {
    FoldSeveral<States, 1>(counts.classes, pattern, ends, coefficients);
  }
}

SIMD_CLONES void FoldNucleotides(const SiteCounts& counts, const EdgeEnds& ends,
                                 double* coefficients) {
  Fold<4>(counts, ends, coefficients);
}
SIMD_CLONES void FoldAminoAcids(const SiteCounts& counts, const EdgeEnds& ends,
                                double* coefficients) {
  Fold<20>(counts, ends, coefficients);
}

// Gathers the sums of a class in `rows` and stores them at the end, so `sums` is overwritten and
// not added to. With 4 states, the pair of left state 2 and right state 3 in class 1 is at 16 + 2
// * 4 + 3 = 27.
template <int States>
SIMD_INLINE void AddPairs(const SiteCounts& counts, const EdgePairs& pairs, double* sums) {
  constexpr int kSize = States * States;
  for (int c = 0; c < counts.classes; ++c) {
    std::array<Values<States>, States> rows{};
    for (int pattern = 0; pattern < counts.patterns; ++pattern) {
      const std::size_t block = (static_cast<std::size_t>(pattern) * counts.classes + c) * States;
      // `tipStates` has no class, so a tip gives the same zeros and ones to each class.
      const double* const other = pairs.rght != nullptr
                                      ? pairs.rght + block
                                      : pairs.tipStates + pairs.codes[pattern] * States;
      const Values<States> rght = Values<States>::Load(other);
      for (int x = 0; x < States; ++x) {
        const Four left(pairs.left[block + x] * pairs.factors[pattern]);
        for (int i = 0; i < States / 4; ++i) rows[x].packs[i] += left * rght.packs[i];
      }
    }
    for (int x = 0; x < States; ++x) rows[x].Store(sums + c * kSize + x * States);
  }
}

SIMD_CLONES void AddNucleotidePairs(const SiteCounts& counts, const EdgePairs& pairs,
                                    double* sums) {
  AddPairs<4>(counts, pairs, sums);
}
SIMD_CLONES void AddAminoAcidPairs(const SiteCounts& counts, const EdgePairs& pairs, double* sums) {
  AddPairs<20>(counts, pairs, sums);
}

// The sums, for four patterns, of their coefficients times `growth`.
SIMD_INLINE Four SumsOfProducts(const double* coefficients, const double* growth, int count) {
  // Each row gathers four partial sums of one pattern, which requires `count` to be a multiple of
  // 4.
  std::array<Four, 4> rows;
  for (int row = 0; row < 4; ++row, coefficients += count) {
    rows[row] = Four::Load(coefficients) * Four::Load(growth);
    for (int i = 4; i < count; i += 4) {
      rows[row] += Four::Load(coefficients + i) * Four::Load(growth + i);
    }
  }
  // Once transposed, lane p of each row belongs to pattern p, and adding the rows gives four
  // totals at once. Partial sums 1, 2, 3 and 4 of pattern 0 end as 10 in lane 0.
  rows = common::simd::Transpose(rows);
  return rows[0] + rows[1] + rows[2] + rows[3];
}

SIMD_INLINE void AddLanes(const Four& terms, double& sum) {
  for (int lane = 0; lane < 4; ++lane) sum += terms[lane];
}

// `patterns` is a padded count, and the padding needs weight 0 to add nothing. The floor turns the
// logarithm of a zero value into about -690.78; minus infinity times a weight of 0 would make the
// whole sum NaN.
SIMD_CLONES double SumAllLogs(std::size_t patterns, const double* values, const double* scale,
                              const double* weights) {
  const Four floor(1e-300);
  double sum = 0.0;
  for (std::size_t pattern = 0; pattern < patterns; pattern += 4) {
    const Four logs = Log(Max(floor, Four::Load(values + pattern))) + Four::Load(scale + pattern);
    AddLanes(logs * Four::Load(weights + pattern), sum);
  }
  return sum;
}

// Coefficients times growth, summed over classes and eigenvalues, give the likelihood of a
// pattern; its logarithm plus the scale goes to `logs`, which needs room for the padding too.
// Slope is a template argument, so an evaluation without derivatives contains none of their
// products and reads just the first third of `growth`.
template <bool Slope>
SIMD_INLINE EdgeSlope Evaluate(int count, std::size_t patterns, const EdgeEvaluation& evaluation,
                               double* logs) {
  const Four floor(1e-300);
  EdgeSlope sums;
  for (std::size_t pattern = 0; pattern < patterns; pattern += 4) {
    const double* const coefficients = evaluation.coefficients + pattern * count;
    const bool mixed = evaluation.factor != nullptr;
    const Four factor = mixed ? Four::Load(evaluation.factor + pattern) : Four(1.0);
    // A value that is no number stays none.
    Four values = Max(floor, SumsOfProducts(coefficients, evaluation.growth, count));
    if (mixed) {
      // The invariable share has no scale, so `factor` first puts the variable part on the same
      // footing. A sum of 0.4 with factor 1, pinvar 0.25 and frequency 0.6 gives 0.4 + 0.15 =
      // 0.55.
      values = values * factor +
               Four(evaluation.pinvar) * Four::Load(evaluation.invariantFreq + pattern);
      // A tiny factor can bring the product to 0. Where the invariable share is 0 as well, the
      // floor keeps the logarithm and the inverse finite.
      values = Max(floor, values);
    }
    const Four weights = Four::Load(evaluation.weights + pattern);
    const Four siteLogs = Log(values) + Four::Load(evaluation.scale + pattern);
    siteLogs.Store(logs + pattern);
    AddLanes(siteLogs * weights, sums.lnL);
    if constexpr (Slope) {
      // The derivatives of log f are f'/f and f''/f - (f'/f)^2. The scale and the invariable share
      // don't depend on the length, so they drop out of f', while `factor` stays in. With f = 0.2,
      // f' = 0.1 and f'' = 0.02, the results are 0.5 and 0.1 - 0.25 = -0.15.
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

SIMD_CLONES double EvaluateLogs(int count, std::size_t patterns, const EdgeEvaluation& evaluation,
                                double* logs) {
  return Evaluate<false>(count, patterns, evaluation, logs).lnL;
}
SIMD_CLONES void EvaluateLogsAndSlope(int count, std::size_t patterns,
                                      const EdgeEvaluation& evaluation, double* logs,
                                      EdgeSlope& slope) {
  slope = Evaluate<true>(count, patterns, evaluation, logs);
}

}  // namespace

// `states` has to be 4 or 20, here and in the functions below that choose by it: whatever isn't 4
// runs the code for 20.
void UpdateSites(const SiteCounts& counts, const SiteSource& first, const SiteSource& second,
                 double* plk, double* scale) {
  (counts.states == 4 ? UpdateNucleotides : UpdateAminoAcids)(counts, first, second, plk, scale);
}

void ReduceSites(const SiteCounts& counts, const SiteSource& first, const SiteSource& second,
                 const double* third, const double* thirdScale, double* values, double* scale) {
  if (counts.states == 4) {
    // The braces fill ReducePass in the order of its members. `values` and `scale` have the same
    // type, so the compiler wouldn't notice if they were exchanged.
    ReduceNucleotides(first, second, {counts, third, thirdScale, values, scale});
  } else {
    ReduceAminoAcids(first, second, {counts, third, thirdScale, values, scale});
  }
}

// The count is rounded up to whole packs: 5 patterns are read as 8.
double SumLogs(int patterns, const double* values, const double* scale, const double* weights) {
  return SumAllLogs(PaddedCount(patterns), values, scale, weights);
}

void FoldSites(const SiteCounts& counts, const EdgeEnds& ends, double* coefficients) {
  (counts.states == 4 ? FoldNucleotides : FoldAminoAcids)(counts, ends, coefficients);
}

void SumPairs(const SiteCounts& counts, const EdgePairs& pairs, double* sums) {
  (counts.states == 4 ? AddNucleotidePairs : AddAminoAcidPairs)(counts, pairs, sums);
}

double EvaluateSites(const SiteCounts& counts, const EdgeEvaluation& evaluation, double* logs) {
  // Classes and eigenvalues are treated as one row, such as 4 * 4 = 16 elements for each pattern.
  // Both numbers of states make its length a multiple of 4.
  return EvaluateLogs(counts.states * counts.classes, PaddedCount(counts.patterns), evaluation,
                      logs);
}

EdgeSlope EvaluateSlope(const SiteCounts& counts, const EdgeEvaluation& evaluation, double* logs) {
  EdgeSlope slope;
  EvaluateLogsAndSlope(counts.states * counts.classes, PaddedCount(counts.patterns), evaluation,
                       logs, slope);
  return slope;
}

}  // namespace sorrel
