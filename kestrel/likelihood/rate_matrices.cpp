#include "kestrel/likelihood/rate_matrices.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

std::span<const KesFlt> Values(const Param& param, int chain) {
  return GetParamVals(param, chain, chainStates.state[chain]);
}

std::span<const KesFlt> Frequencies(int division, int chain) {
  return GetParamSubVals(*modelSettings[division].stateFreq, chain, chainStates.state[chain]);
}

using NucleotideRates = std::array<std::array<KesFlt, 4>, 4>;

// The exchangeabilities of the nucleotides; their diagonal isn't used.
NucleotideRates Exchangeabilities(int division, int chain) {
  const ModelInfo& info = modelSettings[division];
  std::array<KesFlt, 6> rates = Filled<6>(1.0);  // A-C, A-G, A-T, C-G, C-T, G-T
  if (info.nst == 2) {
    rates[1] = rates[4] = Values(*info.tRatio, chain)[0];
  } else if (info.nst != 1) {
    std::ranges::copy(Values(*info.revMat, chain).first(6), rates.begin());
  }
  NucleotideRates table{};
  const KesFlt* rate = rates.data();
  for (int i = 0; i < 4; ++i) {
    for (int j = i + 1; j < 4; ++j) table[i][j] = table[j][i] = *rate++;
  }
  return table;
}

void SetDiagonal(DoubleMatrix& q) {
  for (int i = 0; i < q.Size(); ++i) {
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
      meanRate += 2.0 * r * pi[i] * pi[j];
    }
  }
  SetDiagonal(q);
  return meanRate;
}

// The process `on`, of mean rate `meanRate`, with a second set of states in which it rests. Over
// both sets its mean rate becomes rA; the rates of switching stay as they are.
void SetCovarion(DoubleMatrix& q, const DoubleMatrix& on, KesFlt meanRate, int division, int chain,
                 KesFlt rA) {
  const std::span<const KesFlt> switchRates = Values(*modelSettings[division].switchRates, chain);
  const KesFlt switchOn = switchRates[0];
  const KesFlt switchOff = switchRates[1];
  const KesFlt shareOn = switchOn / (switchOn + switchOff);
  const int n = on.Size();
  std::ranges::fill(q.Elements(), 0.0);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) q[i][j] = on[i][j] / (meanRate * shareOn) * rA;
    q[i][i + n] = switchOff;
    q[i + n][i] = switchOn;
  }
  SetDiagonal(q);
}

void SetDoublets(DoubleMatrix& q, std::span<const KesFlt> pi, const NucleotideRates& rates) {
  const KesFlt meanRate = FillPairs(q, pi, [&](int i, int j) {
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

void SetCodons(DoubleMatrix& q, int division, std::span<const KesFlt> pi,
               const NucleotideRates& rates, KesFlt omega, KesFlt& nonSynRate, KesFlt& synRate) {
  const ModelParams& code = modelParams[division];
  nonSynRate = synRate = 0.0;
  FillPairs(q, pi, [&](int i, int j) {
    const bool isSynonymous = code.codonAAs[i] == code.codonAAs[j];
    const KesFlt rate = CodonExchangeability(code.codonNucs[i], code.codonNucs[j], rates) *
                        (isSynonymous ? 1.0 : omega);
    (isSynonymous ? synRate : nonSynRate) += 2.0 * rate * pi[i] * pi[j];
    return rate;
  });
  if (modelSettings[division].numOmegaCats > 1) return;  // all classes are scaled together
  Scale(q, synRate + nonSynRate);
  nonSynRate = synRate = 1.0;
}

// The unscaled matrix of a sampled or fixed amino-acid model, and its mean rate.
Status SetAminoAcids(DoubleMatrix& q, int division, int chain, KesFlt& meanRate) {
  const ModelInfo& info = modelSettings[division];
  const int model =
      info.aaModelId < 0 ? static_cast<int>(Values(*info.aaModelParam, chain)[0]) : info.aaModelId;
  if (model >= AAMODEL_POISSON && model <= AAMODEL_BLOSUM) {
    std::ranges::copy(GetAaRates(model).rates, q.Elements().begin());
    meanRate = 1.0;
  } else if (model == AAMODEL_EQ) {
    meanRate = FillPairs(q, Frequencies(division, chain), [](int, int) { return 1.0; });
  } else if (model == AAMODEL_GTR) {
    const KesFlt* rate = Values(*info.revMat, chain).data();
    meanRate = FillPairs(q, Frequencies(division, chain), [&](int, int) { return *rate++; });
  } else {
    return Refuse("ERROR: Don't understand which amino acid model is needed\n");
  }
  return NO_ERROR;
}

// A parameter's value for a division that it serves, else `otherwise`.
KesFlt ValueFor(const Param& param, int division, int chain, KesFlt otherwise) {
  const auto part = std::ranges::find(param.relParts, division);
  return part == param.relParts.end() ? otherwise
                                      : Values(param, chain)[part - param.relParts.begin()];
}

}  // namespace

void SetNucQMatrix(DoubleMatrix& q, int division, int chain, KesFlt rA, KesFlt& nonSynRate,
                   KesFlt& synRate) {
  const ModelInfo& info = modelSettings[division];
  const std::span<const KesFlt> pi = Frequencies(division, chain);
  const NucleotideRates rates = Exchangeabilities(division, chain);
  if (info.nucModelId == NUCMODEL_CODON) {
    SetCodons(q, division, pi, rates, rA, nonSynRate, synRate);
  } else if (info.nucModelId == NUCMODEL_DOUBLET) {
    SetDoublets(q, pi, rates);
  } else {
    DoubleMatrix nucleotides(4);
    const KesFlt meanRate = FillPairs(nucleotides, pi, [&](int i, int j) { return rates[i][j]; });
    if (info.switchRates != nullptr) {
      SetCovarion(q, nucleotides, meanRate, division, chain, rA);
    } else {
      MultiplyMatrixByScalar(nucleotides, 1.0 / meanRate, q);
    }
  }
}

Status SetProteinQMatrix(DoubleMatrix& q, int division, int chain, KesFlt rA) {
  if (q.Size() != 20 && q.Size() != 40) {
    return Refuse("ERROR: There should be 20 or 40 states for the aa model\n");
  }
  DoubleMatrix aminoAcids(20);
  KesFlt meanRate = 1.0;
  if (SetAminoAcids(aminoAcids, division, chain, meanRate) != NO_ERROR) return ERROR;
  if (q.Size() == 40) {
    SetCovarion(q, aminoAcids, meanRate, division, chain, rA);
  } else {
    MultiplyMatrixByScalar(aminoAcids, 1.0 / meanRate, q);
  }
  return NO_ERROR;
}

void SetStdQMatrix(DoubleMatrix& q, std::span<const KesFlt> freqs, int ordering) {
  const KesFlt meanRate = FillPairs(
      q, freqs, [ordering](int i, int j) { return ordering == ORDERED && j - i > 1 ? 0.0 : 1.0; });
  Scale(q, meanRate);
}

void SetBinaryQMatrix(DoubleMatrix& q, std::span<const KesFlt, 2> freqs) {
  SetStdQMatrix(q, freqs, UNORDERED);
}

KesFlt GetRate(int division, int chain) {
  const ModelInfo& info = modelSettings[division];
  const Param& rateMult = *info.rateMult;
  const KesFlt rate =
      rateMult.nValues == 1 ? Values(rateMult, chain)[0] : ValueFor(rateMult, division, chain, 0.0);
  if (info.geneTreeRateParam == nullptr) return rate;
  return rate * ValueFor(*info.geneTreeRateParam, division, chain, 1.0);
}

}  // namespace kestrel
