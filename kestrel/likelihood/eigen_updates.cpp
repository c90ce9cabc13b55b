#include "kestrel/likelihood/eigen_updates.hpp"

#include <algorithm>
#include <numeric>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

using RateMatrices = std::vector<DoubleMatrix>;

// One for each class of omega, scaled together: their mean over the classes has mean rate 1.
void AddCodonMatrices(int division, int chain, RateMatrices& matrices) {
  const ModelInfo& info = modelSettings[division];
  const int state = chainStates.state[chain];
  const std::span<const KesFlt> omegas = GetParamVals(*info.omega, chain, state);
  const std::span<const KesFlt> shares = GetParamSubVals(*info.omega, chain, state);
  KesFlt total = 0.0;
  for (int k = 0; k < info.numCijkParts; ++k) {
    KesFlt nonSynRate = 0.0;
    KesFlt synRate = 0.0;
    matrices.emplace_back(info.numModelStates);
    SetNucQMatrix(matrices.back(), division, chain, omegas[k], nonSynRate, synRate);
    if (info.numOmegaCats > 1) total += shares[k] * (nonSynRate + synRate);
  }
  if (info.numOmegaCats <= 1) return;
  for (DoubleMatrix& q : matrices) MultiplyMatrixByScalar(q, 1.0 / total, q);
}

// One matrix, or with covarion one for each gamma category.
Status AddMatricesOfCategories(int division, int chain, RateMatrices& matrices) {
  const ModelInfo& info = modelSettings[division];
  for (int k = 0; k < info.numCijkParts; ++k) {
    const KesFlt rate = info.numCijkParts == 1
                            ? 1.0
                            : GetParamSubVals(*info.shape, chain, chainStates.state[chain])[k];
    DoubleMatrix& q = matrices.emplace_back(info.numModelStates);
    if (info.dataType == PROTEIN) {
      if (SetProteinQMatrix(q, division, chain, rate) != NO_ERROR) return ERROR;
    } else {
      KesFlt unused = 0.0;
      SetNucQMatrix(q, division, chain, rate, unused, unused);
    }
  }
  return NO_ERROR;
}

void AddStandardMatrices(int division, int chain, RateMatrices& matrices) {
  const std::span<const KesFlt> row =
      GetParamStdStateFreqs(*modelSettings[division].stateFreq, chain, chainStates.state[chain]);
  for (const MultistateFreqs& character : OwnMultistateFreqs(division)) {
    SetStdQMatrix(matrices.emplace_back(character.numStates),
                  row.subspan(character.offset, character.numStates), character.ordering);
  }
}

void AddBinaryMatrix(int division, int chain, RateMatrices& matrices) {
  const std::span<const KesFlt> pi =
      GetParamSubVals(*modelSettings[division].stateFreq, chain, chainStates.state[chain]);
  SetBinaryQMatrix(matrices.emplace_back(2), pi.first<2>());
}

Status AddMatrices(int division, int chain, RateMatrices& matrices) {
  const ModelInfo& info = modelSettings[division];
  switch (info.dataType) {
    case DNA:
    case RNA:
      if (info.nucModelId != NUCMODEL_CODON) {
        return AddMatricesOfCategories(division, chain, matrices);
      }
      AddCodonMatrices(division, chain, matrices);
      return NO_ERROR;
    case PROTEIN:
      return AddMatricesOfCategories(division, chain, matrices);
    case RESTRICTION:
      AddBinaryMatrix(division, chain, matrices);
      return NO_ERROR;
    case STANDARD:
      AddStandardMatrices(division, chain, matrices);
      return NO_ERROR;
    default:
      return Refuse("ERROR: Should not be updating cijks!\n");
  }
}

}  // namespace

Status UpDateCijk(int division, int chain, const EigenSink& sink) {
  if (modelSettings[division].numCijkParts < 1) return NO_ERROR;
  RateMatrices matrices;
  if (AddMatrices(division, chain, matrices) != NO_ERROR) return ERROR;
  std::vector<EigenSystem> systems;
  for (DoubleMatrix& q : matrices) {
    const EigenResult result = GetEigens(q, systems.emplace_back(q.Size()));
    if (result == kComplexEigenvalues) return Refuse("ERROR: Complex eigenvalues found!\n");
    if (result != kRealEigenvalues) return Refuse("ERROR: Computing eigenvalues problem!\n");
  }
  for (int part = 0; part < static_cast<int>(systems.size()); ++part) sink(part, systems[part]);
  return NO_ERROR;
}

std::span<const MultistateFreqs> OwnMultistateFreqs(int division) {
  // The parameter lists the characters of all divisions that share it, one division after another.
  const Param& stateFreq = *modelSettings[division].stateFreq;
  int first = 0;
  for (const int other : stateFreq.relParts) {
    if (other == division) break;
    first += modelSettings[other].numCijkParts;
  }
  return std::span(stateFreq.sympi).subspan(first, modelSettings[division].numCijkParts);
}

void StoreCijk(int division, int part, const EigenSystem& system, std::span<KesFlt> buffer) {
  int offset = part * CijkSize(system.vectors.Size());
  if (modelSettings[division].dataType == STANDARD) {
    const std::span<const MultistateFreqs> before = OwnMultistateFreqs(division).first(part);
    offset = std::accumulate(before.begin(), before.end(), 0,
                             [](int sum, const MultistateFreqs& character) {
                               return sum + CijkSize(character.numStates);
                             });
  }
  auto to = buffer.begin() + offset;
  to = std::ranges::copy(system.real, to).out;
  to = std::ranges::copy(system.vectors.Elements(), to).out;
  std::ranges::copy(system.inverse.Elements(), to);
}

}  // namespace kestrel
