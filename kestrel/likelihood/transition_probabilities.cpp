/*
 * Computes the probabilities of change between states along a branch, as matrices that follow one
 * another in a flat buffer. The TiProbs functions take a length from the branch and the division's
 * rate, then fill a matrix for each category rate, or for each part of a covarion model. Simple
 * models have closed formulas; the others multiply a stored eigen system back together, with
 * vector code from four states on. The caller's buffer must have room for all matrices, and the
 * eigen system must belong to the current parameters.
 */
#include "kestrel/likelihood/transition_probabilities.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "common/simd/exp.hpp"
#include "common/simd/pack.hpp"
#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

using Four = common::simd::Pack<KesFlt, 4>;

// Bounds of the stack buffers below. No check enforces them, so callers must stay within them.
constexpr int kMostStates = 64;
constexpr int kMostCategories = 20;
// Lives as long as the program, so a span of it can be returned.
constexpr std::array<KesFlt, 1> kEqualRates = {1.0};

// The branch's length times the rate of the division's variable sites.
KesFlt VariableLength(const TreeNode& node, const ModelInfo& info, const ChainState& state) {
  const Param* pInvar = info.pInvar;
  const KesFlt length = BranchLengthFor(node, info, state) * GetRate(info, state);
  if (pInvar == nullptr) return length;
  // Only the variable sites change, so they must change faster to keep the mean over all sites.
  // With a share of 0.2 invariable sites, a length of 0.1 becomes 0.125. The share must be below
  // 1.
  return length / (1.0 - state.Values(*pInvar)[0]);
}

// Columns first to first + 4 * Blocks - 1 of the product rows * inverse, for some rows at once.
template <int Rows, int Blocks>
SIMD_INLINE void MultiplyRows(int n, const KesFlt* rows, const KesFlt* inverse, int first,
                              CondLikeFlt* to) {
  // Each step of k adds one row of the inverse, times one element of each left row, to all sums.
  // So no sum across a vector is needed, and the sums can stay in registers.
  std::array<std::array<Four, Blocks>, Rows> sums{};
  for (int k = 0; k < n; ++k) {
    SIMD_UNROLL
    for (int b = 0; b < Blocks; ++b) {
      const Four element = Four::Load(inverse + k * n + first + 4 * b);
      SIMD_UNROLL
      for (int i = 0; i < Rows; ++i) sums[i][b] += Four(rows[i * n + k]) * element;
    }
  }
  SIMD_UNROLL
  for (int i = 0; i < Rows; ++i) {
    SIMD_UNROLL
    for (int b = 0; b < Blocks; ++b) {
      Max(sums[i][b], Four(0.0)).StoreAs(to + i * n + first + 4 * b);
    }
  }
}

template <int Rows>
SIMD_INLINE void MultiplyWholeRows(int n, const KesFlt* rows, const KesFlt* inverse,
                                   CondLikeFlt* to) {
  // With n = 61, three steps of 16 columns reach 48 and three of 4 reach 60; the last step then
  // does columns 57 to 60. Redoing columns is harmless because results are stored, not added to.
  // It needs n >= 4.
  int j = 0;
  for (; j + 16 <= n; j += 16) MultiplyRows<Rows, 4>(n, rows, inverse, j, to);
  for (; j + 4 <= n; j += 4) MultiplyRows<Rows, 1>(n, rows, inverse, j, to);
  // The last four columns, some of them for the second time.
  if (j < n) MultiplyRows<Rows, 1>(n, rows, inverse, n - 4, to);
}

// P(v) of an eigen system of four states and more, as StoreCijk keeps it. What rounding makes
// negative becomes 0.
SIMD_INLINE void ExponentiateStates(int n, const KesFlt* system, KesFlt v, CondLikeFlt* to) {
  // NOLINTBEGIN(cppcoreguidelines-pro-type-member-init): what is read is set before
  std::array<KesFlt, kMostStates> exponentials;
  // The extra row gives room for the last vector stored, which can run up to three elements past n
  // * n.
  std::array<KesFlt, kMostStates*(kMostStates + 1)> rows;  // vectors * diag(exponentials)
  // NOLINTEND(cppcoreguidelines-pro-type-member-init)
  for (int k = 0; k < n; k += 4) {
    // If n is no multiple of 4, the last load also takes elements of the vectors that follow the
    // eigenvalues. Their exponentials end up in columns that are overwritten or not read.
    Exp(Four::Load(system + k) * Four(v)).Store(&exponentials[k]);
  }
  // The system holds n eigenvalues, then n * n elements of the vectors, then n * n of their
  // inverse. A load past the end of the vectors therefore still reads inside the system.
  const KesFlt* const vectors = system + n;
  for (int i = 0; i < n; ++i) {
    // What stands after the end of a row is overwritten by the next one.
    for (int k = 0; k < n; k += 4) {
      (Four::Load(vectors + i * n + k) * Four::Load(&exponentials[k])).Store(&rows[i * n + k]);
    }
  }
  const KesFlt* const inverse = vectors + n * n;
  int i = 0;
  for (; i + 2 <= n; i += 2) MultiplyWholeRows<2>(n, &rows[i * n], inverse, to + i * n);
  // An odd n, such as 61, leaves one row over.
  if (i < n) MultiplyWholeRows<1>(n, &rows[i * n], inverse, to + i * n);
}

// The same for four states, in registers.
SIMD_INLINE void ExponentiateNucleotides(const KesFlt* system, const Four& exponentials,
                                         CondLikeFlt* to) {
  const KesFlt* const vectors = system + 4;
  const KesFlt* const inverse = vectors + 16;
  SIMD_UNROLL
  for (int i = 0; i < 4; ++i) {
    const Four row = Four::Load(vectors + 4 * i) * exponentials;
    // The row of the product is the sum of the inverse's four rows, each weighted by one element
    // of `row`.
    Four sum = Four(row[0]) * Four::Load(inverse);
    SIMD_UNROLL
    for (int k = 1; k < 4; ++k) sum += Four(row[k]) * Four::Load(inverse + 4 * k);
    Max(sum, Four(0.0)).StoreAs(to + 4 * i);
  }
}

// One matrix for each rate.
SIMD_CLONES void ExponentiateMany(int n, const KesFlt* system, std::span<const KesFlt> rates,
                                  KesFlt v, CondLikeFlt* to) {
  if (n == 4) {
    // This path keeps the exponentials of all rates before it writes a matrix, so it takes at most
    // kMostCategories rates.
    std::array<Four, kMostCategories> exponentials;
    for (std::size_t c = 0; c < rates.size(); ++c) {
      exponentials[c] = Exp(Four::Load(system) * Four(v * rates[c]));
    }
    for (std::size_t c = 0; c < rates.size(); ++c, to += 16) {
      ExponentiateNucleotides(system, exponentials[c], to);
    }
    return;
  }
  for (const KesFlt rate : rates) {
    // Both branches do the same. The constant 20 lets the compiler fit the inlined loops to that
    // size.
    if (n == 20) {
      ExponentiateStates(20, system, v * rate, to);
    } else {
      ExponentiateStates(n, system, v * rate, to);
    }
    to += n * n;
  }
}

// The same for two or three states.
void ExponentiateFew(int n, const KesFlt* system, KesFlt v, CondLikeFlt* to) {
  const KesFlt* const vectors = system + n;
  const KesFlt* const inverse = vectors + n * n;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      KesFlt sum = 0.0;
      for (int k = 0; k < n; ++k) {
        sum += vectors[i * n + k] * std::exp(system[k] * v) * inverse[k * n + j];
      }
      *to++ = static_cast<CondLikeFlt>(std::max(sum, 0.0));
    }
  }
}

// P(v * rate) for each rate, one after another.
void ExponentiateSystem(int n, const KesFlt* system, std::span<const KesFlt> rates, KesFlt v,
                        CondLikeFlt* to) {
  // The vector code steps back to column n - 4 and so cannot take fewer than four states.
  if (n >= 4) return ExponentiateMany(n, system, rates, v, to);
  for (const KesFlt rate : rates) {
    ExponentiateFew(n, system, v * rate, to);
    to += n * n;
  }
}

void SetBinary(KesFlt pi0, KesFlt pi1, KesFlt v, CondLikeFlt* to) {
  // The factor makes the mean rate 1: equal frequencies give exp(-2v). Both frequencies must be
  // above 0 and add up to 1. At v = 0, x is 1 and the matrix is the identity.
  const KesFlt x = std::exp(-0.5 / (pi0 * pi1) * v);
  to[0] = static_cast<CondLikeFlt>(pi0 + pi1 * x);
  to[1] = static_cast<CondLikeFlt>(pi1 * (1.0 - x));
  to[2] = static_cast<CondLikeFlt>(pi0 * (1.0 - x));
  to[3] = static_cast<CondLikeFlt>(pi1 + pi0 * x);
}

void SetEqualUnordered(int n, KesFlt v, CondLikeFlt* to) {
  // For four states this is exp(-4/3 v), with (1 + 3x) / 4 on the diagonal and (1 - x) / 4
  // elsewhere, so each row adds up to 1. A long branch brings all elements to 1 / n.
  const KesFlt x = std::exp(-n / (n - 1.0) * v);
  const auto other = static_cast<CondLikeFlt>((1.0 - x) / n);
  const auto same = static_cast<CondLikeFlt>((1.0 + (n - 1.0) * x) / n);
  std::fill(to, to + n * n, other);
  for (int i = 0; i < n; ++i) to[i * (n + 1)] = same;
}

// The eigen system of n equally frequent states that only change into their neighbours. Its vectors
// are cosine waves.
std::vector<KesFlt> NeighbourSystem(int n) {
  constexpr KesFlt kPi = 3.14159265358979324;
  std::vector<KesFlt> system(CijkSize(n));
  for (int k = 0; k < n; ++k) {
    // The scale makes the mean rate 1. For n = 3 each step to a neighbour has rate 0.75, so the
    // ends are left at 0.75 and the middle at 1.5, which average 1.
    system[k] = -(1.0 - std::cos(kPi * k / n)) * n / (n - 1.0);
    for (int i = 0; i < n; ++i) {
      // The root gives each wave length 1. The rates are symmetric, so the inverse of the vectors
      // is their transpose, and one value fills both places.
      const KesFlt wave = std::sqrt((k == 0 ? 1.0 : 2.0) / n) * std::cos(kPi * k * (i + 0.5) / n);
      system[n + i * n + k] = system[n + n * n + k * n + i] = wave;
    }
  }
  return system;
}

void SetEqualOrdered(int n, KesFlt v, CondLikeFlt* to) {
  // Built once, at the first call. The index n - 3 allows only 3 to 6 states.
  static const std::array<std::vector<KesFlt>, 4> systems = {
      NeighbourSystem(3), NeighbourSystem(4), NeighbourSystem(5), NeighbourSystem(6)};
  ExponentiateSystem(n, systems[n - 3].data(), kEqualRates, v, to);
}

// Standard characters with equal frequencies: the matrices of each kind that some character needs.
void SetKinds(const ModelInfo& info, std::span<const KesFlt> rates, KesFlt length,
              CondLikeFlt* to) {
  // Flags 0 to 8 stand for 2 to 10 unordered states, and 9 to 12 for 3 to 6 ordered ones. Kinds
  // that are not needed take no space, so whoever looks up a matrix must count in this same order.
  // With four rates and flags 0 and 9 set, the ordered matrices start at element 16.
  for (int n = 2; n <= 10; ++n) {
    if (!info.tiNeeded[n - 2]) continue;
    for (const KesFlt rate : rates) {
      SetEqualUnordered(n, length * rate, to);
      to += n * n;
    }
  }
  for (int n = 3; n <= 6; ++n) {
    if (!info.tiNeeded[n + 6]) continue;
    for (const KesFlt rate : rates) {
      SetEqualOrdered(n, length * rate, to);
      to += n * n;
    }
  }
}

}  // namespace

std::span<const KesFlt> CategoryRates(const ModelInfo& info, const ChainState& state) {
  const Param* shape = info.shape;
  // Without a shape there is one category, with rate 1.
  return shape == nullptr ? kEqualRates : state.SubValues(*shape);
}

KesFlt BranchLengthFor(const TreeNode& node, const ModelInfo& info, const ChainState& state) {
  constexpr KesFlt kShortest = 1e-8F;
  constexpr KesFlt kLongest = 100.0;
  KesFlt length = node.length;
  // The first of these parameters that the division has replaces the tree's own length, and the
  // later ones are not looked at.
  for (const Param* clock :
       {info.cppEventsParam, info.tk02BranchRatesParam, info.igrBranchRatesParam}) {
    if (clock == nullptr) continue;
    length = state.SubValues(*clock)[node.index];
    break;
  }
  // The limits hold for a single nucleotide and apply before the factors below, so a codon's
  // length can reach 300.
  length = std::clamp(length, kShortest, kLongest);
  // Lengths count changes per nucleotide, while one doublet or codon covers two or three: 0.1
  // becomes 0.2 or 0.3.
  if (info.nucModelId == NUCMODEL_DOUBLET) return 2.0 * length;
  return info.nucModelId == NUCMODEL_CODON ? 3.0 * length : length;
}

void TiProbs_Fels(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                  std::span<const KesFlt> /*cijk*/, std::span<CondLikeFlt> tiProbs) {
  const std::span<const KesFlt> pi = state.SubValues(*info.stateFreq);
  // Scales the mean rate to 1. Equal frequencies give 0.5 / 0.375 = 4/3.
  const KesFlt beta = 0.5 / (pi[0] * pi[2] + pi[1] * pi[3] + (pi[0] + pi[2]) * (pi[1] + pi[3]));
  const KesFlt length = VariableLength(node, info, state);
  CondLikeFlt* to = tiProbs.data();
  for (const KesFlt rate : CategoryRates(info, state)) {
    // The chance that the state was not redrawn. A redrawn state comes from pi whatever it was
    // before, and may be the same again.
    const KesFlt x = std::exp(-beta * length * rate);
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) {
        *to++ = static_cast<CondLikeFlt>(i == j ? pi[i] + (1.0 - pi[i]) * x : pi[j] * (1.0 - x));
      }
    }
  }
}

void TiProbs_Hky(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> /*cijk*/, std::span<CondLikeFlt> tiProbs) {
  const KesFlt kappa = state.Values(*info.tRatio)[0];
  const std::span<const KesFlt> pi = state.SubValues(*info.stateFreq);
  const std::array<KesFlt, 2> group = {pi[0] + pi[2], pi[1] + pi[3]};  // purines, pyrimidines
  // Scales the mean rate to 1. With equal frequencies, kappa = 3 gives 0.5 / 0.625 = 0.8, and
  // kappa = 1 gives the 4/3 of TiProbs_Fels.
  const KesFlt beta = 0.5 / (kappa * (pi[0] * pi[2] + pi[1] * pi[3]) + group[0] * group[1]);
  const KesFlt length = VariableLength(node, info, state);
  CondLikeFlt* to = tiProbs.data();
  for (const KesFlt rate : CategoryRates(info, state)) {
    const KesFlt v = length * rate;
    const KesFlt x = std::exp(-beta * v);
    std::array<KesFlt, 2> y{};
    // Decay within a group of nucleotides, where transitions add to the speed. With kappa = 1 it
    // equals x.
    for (int g = 0; g < 2; ++g) y[g] = std::exp(-beta * v * (1.0 + group[g] * (kappa - 1.0)));
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) {
        KesFlt p = pi[j] * (1.0 - x);
        // Equal parity means the same group, so y matters too; a transversion depends on x alone.
        // At length 0 both are 1 and the terms cancel to 1 on the diagonal and 0 beside it.
        if (i % 2 == j % 2) {
          const KesFlt PI = group[j % 2];
          p = pi[j] + pi[j] * (1.0 / PI - 1.0) * x + ((i == j ? PI : 0.0) - pi[j]) / PI * y[j % 2];
        }
        *to++ = static_cast<CondLikeFlt>(std::max(p, 0.0));
      }
    }
  }
}

void TiProbs_Gen(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs) {
  const int n = info.numModelStates;
  const KesFlt length = VariableLength(node, info, state);
  // One eigen system serves all categories, as a rate only stretches the length.
  ExponentiateSystem(n, cijk.data(), CategoryRates(info, state), length, tiProbs.data());
}

void TiProbs_GenCov(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                    std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs) {
  const int n = info.numModelStates;
  const KesFlt length = VariableLength(node, info, state);
  for (int part = 0; part < info.numCijkParts; ++part) {
    // Each part has its own eigen system and gets one matrix, with no category rates applied.
    // Systems lie CijkSize(n) apart and matrices n * n.
    ExponentiateSystem(n, &cijk[part * CijkSize(n)], kEqualRates, length, &tiProbs[part * n * n]);
  }
}

void TiProbs_Res(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> /*cijk*/, std::span<CondLikeFlt> tiProbs) {
  const std::span<const KesFlt> pi = state.SubValues(*info.stateFreq);
  // Takes the length without the division by the share of variable sites that VariableLength
  // makes.
  const KesFlt length = BranchLengthFor(node, info, state) * GetRate(info, state);
  CondLikeFlt* to = tiProbs.data();
  for (const KesFlt rate : CategoryRates(info, state)) {
    SetBinary(pi[0], pi[1], length * rate, to);
    to += 4;
  }
}

void TiProbs_Std(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs) {
  const std::span<const KesFlt> rates = CategoryRates(info, state);
  const KesFlt length = BranchLengthFor(node, info, state) * GetRate(info, state);
  CondLikeFlt* to = tiProbs.data();
  // Equal frequencies let all characters of a kind share matrices, and `cijk` is not read.
  if (info.stateFreq->paramId == kSymDirEqual) {
    SetKinds(info, rates, length, to);
    return;
  }
  // Two-state characters come first in the buffer, by beta category and then by rate: two
  // categories and four rates fill 32 elements. Each category has its own pair of frequencies.
  if (info.tiNeeded[0]) {
    const std::span<const KesFlt> pi = state.StdStateFreqs(*info.stateFreq);
    for (int b = 0; b < info.numBetaCats; ++b) {
      for (const KesFlt rate : rates) {
        SetBinary(pi[2 * b], pi[2 * b + 1], length * rate, to);
        to += 4;
      }
    }
  }
  const KesFlt* system = cijk.data();
  // The eigen systems must lie in the order of these characters. Both positions move by the
  // character's own n, but only the output also by the number of rates.
  for (const MultistateFreqs& character : OwnMultistateFreqs(info)) {
    const int n = character.numStates;
    ExponentiateSystem(n, system, rates, length, to);
    to += rates.size() * n * n;
    system += CijkSize(n);
  }
}

}  // namespace kestrel
