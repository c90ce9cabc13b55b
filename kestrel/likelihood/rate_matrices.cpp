/*
 * Builds instantaneous rate matrices for nucleotide, doublet, codon, amino-acid and other discrete
 * models from the parameter values of a chain state. A builder hands an exchangeability function
 * to FillPairs, which fills both triangles and the diagonal and returns the mean rate; dividing by
 * that mean makes a unit of branch length one expected substitution. SetCovarion folds this
 * division into a matrix of twice the size, and SetCodons leaves it undone when there are several
 * omega classes. GetRate stands apart and combines rate multipliers.
 */
#include "kestrel/likelihood/rate_matrices.hpp"

#include <algorithm>
#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

std::span<const KesFlt> Frequencies(const ModelInfo& info, const ChainState& state) {
  return state.SubValues(*info.stateFreq);
}

using NucleotideRates = std::array<std::array<KesFlt, 4>, 4>;

// The exchangeabilities of the nucleotides; their diagonal isn't used.
NucleotideRates Exchangeabilities(const ModelInfo& info, const ChainState& state) {
  std::array<KesFlt, 6> rates = Filled<6>(1.0);  // A-C, A-G, A-T, C-G, C-T, G-T
  if (info.nst == 2) {
    // A-G and C-T get the ratio relative to the other four at 1, so a ratio of 2 gives 1, 2, 1, 1,
    // 2, 1.
    rates[1] = rates[4] = state.Values(*info.tRatio)[0];
  } else if (info.nst != 1) {
    std::ranges::copy(state.Values(*info.revMat).first(6), rates.begin());
  }
  NucleotideRates table{};
  const KesFlt* rate = rates.data();
  for (int i = 0; i < 4; ++i) {
    // Walks the upper triangle row by row, which must match the order of the six rates: the fourth
    // one lands on C-G, table[1][2].
    for (int j = i + 1; j < 4; ++j) table[i][j] = table[j][i] = *rate++;
  }
  return table;
}

void SetDiagonal(DoubleMatrix& q) {
  for (int i = 0; i < q.Size(); ++i) {
    // Cleared first, or the old diagonal would enter the row's own sum.
    q[i][i] = 0.0;
    KesFlt away = 0.0;
    for (int j = 0; j < q.Size(); ++j) away += q[i][j];
    q[i][i] = -away;
  }
}

// Makes the mean rate, which was `meanRate`, one.
void Scale(DoubleMatrix& q, KesFlt meanRate) { MultiplyMatrixByScalar(q, 1.0 / meanRate, q); }

// q[i][j] = exchangeability(i, j) * pi[j], asked for i < j only. The answer is the mean rate.
template <class Exchangeability>
KesFlt FillPairs(DoubleMatrix& q, std::span<const KesFlt> pi, Exchangeability exchangeability) {
  KesFlt meanRate = 0.0;
  for (int i = 0; i < q.Size(); ++i) {
    for (int j = i + 1; j < q.Size(); ++j) {
      const KesFlt r = exchangeability(i, j);
      q[i][j] = r * pi[j];
      q[j][i] = r * pi[i];
      // Twice, for i to j and j to i, whose flows are equal. With four frequencies of 0.25 and r =
      // 1, six pairs of 0.125 give a mean rate of 0.75.
      meanRate += 2.0 * r * pi[i] * pi[j];
    }
  }
  SetDiagonal(q);
  return meanRate;
}

// The process `on`, of mean rate `meanRate`, with a second set of states in which it rests. Over
// both sets its mean rate becomes rA; the rates of switching stay as they are.
void SetCovarion(DoubleMatrix& q, const DoubleMatrix& on, KesFlt meanRate, const ModelInfo& info,
                 const ChainState& state, KesFlt rA) {
  const std::span<const KesFlt> switchRates = state.Values(*info.switchRates);
  const KesFlt switchOn = switchRates[0];
  const KesFlt switchOff = switchRates[1];
  // The long-run share of the moving states. With switchOn 1 and switchOff 3 it is 0.25, so the
  // moving block is sped up fourfold to keep the overall mean at rA.
  const KesFlt shareOn = switchOn / (switchOn + switchOff);
  const int n = on.Size();
  std::ranges::fill(q.Elements(), 0.0);
  for (int i = 0; i < n; ++i) {
    // The diagonal copied here is replaced by SetDiagonal, which has to count the switching rates
    // too.
    for (int j = 0; j < n; ++j) q[i][j] = on[i][j] / (meanRate * shareOn) * rA;
    q[i][i + n] = switchOff;
    q[i + n][i] = switchOn;
  }
  SetDiagonal(q);
}

void SetDoublets(DoubleMatrix& q, std::span<const KesFlt> pi, const NucleotideRates& rates) {
  const KesFlt meanRate = FillPairs(q, pi, [&](int i, int j) {
    // A doublet is 4 * first + second. From 6 (C, G) to 7 (C, T) only the second changes, which
    // gives rates[2][3]; from 6 to 9 (G, C) both change, which gives 0.
    if (i / 4 == j / 4) return rates[i % 4][j % 4];
    return i % 4 == j % 4 ? rates[i / 4][j / 4] : 0.0;
  });
  Scale(q, meanRate);
}

// The exchangeability of two codons without omega; 0 unless exactly one nucleotide differs.
KesFlt CodonExchangeability(const std::array<int, 3>& a, const std::array<int, 3>& b,
                            const NucleotideRates& rates) {
  int differences = 0;
  KesFlt rate = 0.0;
  for (int k = 0; k < 3; ++k) {
    if (a[k] == b[k]) continue;
    ++differences;
    rate = rates[a[k]][b[k]];
  }
  return differences == 1 ? rate : 0.0;
}

void SetCodons(DoubleMatrix& q, const ModelInfo& info, std::span<const KesFlt> pi,
               const NucleotideRates& rates, KesFlt omega, KesFlt& nonSynRate, KesFlt& synRate) {
  const ModelParams& code = modelParams[info.division];
  nonSynRate = synRate = 0.0;
  // The two tallies add up to the mean rate that FillPairs returns, so its answer isn't needed.
  FillPairs(q, pi, [&](int i, int j) {
    const bool isSynonymous = code.codonAAs[i] == code.codonAAs[j];
    const KesFlt rate = CodonExchangeability(code.codonNucs[i], code.codonNucs[j], rates) *
                        (isSynonymous ? 1.0 : omega);
    (isSynonymous ? synRate : nonSynRate) += 2.0 * rate * pi[i] * pi[j];
    return rate;
  });
  // The caller gets q unscaled with both rates. Scaling each class by its own mean would wipe out
  // the differences in speed between the omegas.
  if (info.numOmegaCats > 1) return;  // all classes are scaled together
  Scale(q, synRate + nonSynRate);
  nonSynRate = synRate = 1.0;
}

// The unscaled matrix of a sampled or fixed amino-acid model, and its mean rate.
Status SetAminoAcids(DoubleMatrix& q, const ModelInfo& info, const ChainState& state,
                     KesFlt& meanRate) {
  // A negative id means that the model is itself a parameter, whose index is kept as a
  // floating-point value.
  const int model =
      info.aaModelId < 0 ? static_cast<int>(state.Values(*info.aaModelParam)[0]) : info.aaModelId;
  if (model >= 0 && model < kAaMatrices) {
    std::ranges::copy(GetAaRates(model).rates, q.Elements().begin());
    meanRate = 1.0;
  } else if (model == AAMODEL_EQ) {
    meanRate = FillPairs(q, Frequencies(info, state), [](int, int) { return 1.0; });
  } else if (model == AAMODEL_GTR) {
    const KesFlt* rate = state.Values(*info.revMat).data();
    // Ignores the indices and steps through the values, so it relies on FillPairs asking once for
    // each pair, row by row: 190 values for 20 states.
    meanRate = FillPairs(q, Frequencies(info, state), [&](int, int) { return *rate++; });
  } else {
    return Refuse("ERROR: Don't understand which amino acid model is needed\n");
  }
  return NO_ERROR;
}

// A parameter's value for a division that it serves, else `otherwise`.
KesFlt ValueFor(const Param& param, const ModelInfo& info, const ChainState& state,
                KesFlt otherwise) {
  // The place in relParts is the index of the value: with relParts {0, 2}, division 2 reads the
  // second one.
  const auto part = std::ranges::find(param.relParts, info.division);
  return part == param.relParts.end() ? otherwise
                                      : state.Values(param)[part - param.relParts.begin()];
}

}  // namespace

// Doublets and plain nucleotides make no use of rA, and the two rates are written for codon models
// alone.
void SetNucQMatrix(DoubleMatrix& q, const ModelInfo& info, const ChainState& state, KesFlt rA,
                   KesFlt& nonSynRate, KesFlt& synRate) {
  const std::span<const KesFlt> pi = Frequencies(info, state);
  const NucleotideRates rates = Exchangeabilities(info, state);
  if (info.nucModelId == NUCMODEL_CODON) {
    SetCodons(q, info, pi, rates, rA, nonSynRate, synRate);
  } else if (info.nucModelId == NUCMODEL_DOUBLET) {
    SetDoublets(q, pi, rates);
  } else {
    // Built apart from q, since under the covarion model q has twice as many states.
    DoubleMatrix nucleotides(4);
    const KesFlt meanRate = FillPairs(nucleotides, pi, [&](int i, int j) { return rates[i][j]; });
    if (info.switchRates != nullptr) {
      SetCovarion(q, nucleotides, meanRate, info, state, rA);
    } else {
      MultiplyMatrixByScalar(nucleotides, 1.0 / meanRate, q);
    }
  }
}

Status SetProteinQMatrix(DoubleMatrix& q, const ModelInfo& info, const ChainState& state,
                         KesFlt rA) {
  if (q.Size() != 20 && q.Size() != 40) {
    return Refuse("ERROR: There should be 20 or 40 states for the aa model\n");
  }
  DoubleMatrix aminoAcids(20);
  KesFlt meanRate = 1.0;
  if (SetAminoAcids(aminoAcids, info, state, meanRate) != NO_ERROR) return ERROR;
  // The size of q picks the model, so 40 states need info.switchRates to be set. With 20 states rA
  // has no effect.
  if (q.Size() == 40) {
    SetCovarion(q, aminoAcids, meanRate, info, state, rA);
  } else {
    MultiplyMatrixByScalar(aminoAcids, 1.0 / meanRate, q);
  }
  return NO_ERROR;
}

void SetStdQMatrix(DoubleMatrix& q, std::span<const KesFlt> freqs, int ordering) {
  // Ordered states change only to a neighbour: 0 to 1 has exchangeability 1, 0 to 2 has 0.
  const KesFlt meanRate = FillPairs(
      q, freqs, [ordering](int i, int j) { return ordering == ORDERED && j - i > 1 ? 0.0 : 1.0; });
  Scale(q, meanRate);
}

// One pair is all there is. Frequencies 0.25 and 0.75 have mean rate 0.375, so q[0][1] is 2 and
// q[1][0] is 2/3.
void SetBinaryQMatrix(DoubleMatrix& q, std::span<const KesFlt, 2> freqs) {
  SetStdQMatrix(q, freqs, UNORDERED);
}

KesFlt GetRate(const ModelInfo& info, const ChainState& state) {
  const Param& rateMult = *info.rateMult;
  // A single value holds for the division whatever relParts says. Otherwise a division that isn't
  // listed gets 0, while a missing gene tree rate counts as 1 below.
  const KesFlt rate =
      rateMult.nValues == 1 ? state.Values(rateMult)[0] : ValueFor(rateMult, info, state, 0.0);
  if (info.geneTreeRateParam == nullptr) return rate;
  return rate * ValueFor(*info.geneTreeRateParam, info, state, 1.0);
}

}  // namespace kestrel
