/*
 * Builds the rate matrices of a division for one chain state, decomposes them and hands the
 * results to the caller's sink. The data type and the nucleotide model decide which builder fills
 * the list, and the place of a matrix in that list is its part number from then on. StoreCijk
 * turns a part number into an offset in the division's buffer, so it must agree with the builders
 * on the order and the sizes of the parts.
 */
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
void AddCodonMatrices(const ModelInfo& info, const ChainState& state, RateMatrices& matrices) {
  const std::span<const KesFlt> omegas = state.Values(*info.omega);
  const std::span<const KesFlt> shares = state.SubValues(*info.omega);
  KesFlt total = 0.0;
  for (int k = 0; k < info.numCijkParts; ++k) {
    KesFlt nonSynRate = 0.0;
    KesFlt synRate = 0.0;
    matrices.emplace_back(info.numModelStates);
    SetNucQMatrix(matrices.back(), info, state, omegas[k], nonSynRate, synRate);
    // Mean rate over the classes, each weighted by its share: shares 0.5 and 0.5 with rates 1 and
    // 3 give 2, and every matrix is then halved.
    if (info.numOmegaCats > 1) total += shares[k] * (nonSynRate + synRate);
  }
  // With a single class nothing was added to total, and the division below would be by zero.
  if (info.numOmegaCats <= 1) return;
  for (DoubleMatrix& q : matrices) MultiplyMatrixByScalar(q, 1.0 / total, q);
}

// One matrix, or with covarion one for each gamma category.
Status AddMatricesOfCategories(const ModelInfo& info, const ChainState& state,
                               RateMatrices& matrices) {
  for (int k = 0; k < info.numCijkParts; ++k) {
    const KesFlt rate = info.numCijkParts == 1 ? 1.0 : state.SubValues(*info.shape)[k];
    DoubleMatrix& q = matrices.emplace_back(info.numModelStates);
    if (info.dataType == PROTEIN) {
      if (SetProteinQMatrix(q, info, state, rate) != NO_ERROR) return ERROR;
    } else {
      KesFlt unused = 0.0;
      SetNucQMatrix(q, info, state, rate, unused, unused);
    }
  }
  return NO_ERROR;
}

void AddStandardMatrices(const ModelInfo& info, const ChainState& state, RateMatrices& matrices) {
  const std::span<const KesFlt> row = state.StdStateFreqs(*info.stateFreq);
  for (const MultistateFreqs& character : OwnMultistateFreqs(info)) {
    SetStdQMatrix(matrices.emplace_back(character.numStates),
                  row.subspan(character.offset, character.numStates), character.ordering);
  }
}

void AddBinaryMatrix(const ModelInfo& info, const ChainState& state, RateMatrices& matrices) {
  const std::span<const KesFlt> pi = state.SubValues(*info.stateFreq);
  SetBinaryQMatrix(matrices.emplace_back(2), pi.first<2>());
}

Status AddMatrices(const ModelInfo& info, const ChainState& state, RateMatrices& matrices) {
  switch (info.dataType) {
    case DNA:
    case RNA:
      if (info.nucModelId != NUCMODEL_CODON) {
        return AddMatricesOfCategories(info, state, matrices);
      }
      AddCodonMatrices(info, state, matrices);
      return NO_ERROR;
    case PROTEIN:
      return AddMatricesOfCategories(info, state, matrices);
    case RESTRICTION:
      AddBinaryMatrix(info, state, matrices);
      return NO_ERROR;
    case STANDARD:
      AddStandardMatrices(info, state, matrices);
      return NO_ERROR;
    default:
      return Refuse("ERROR: Should not be updating cijks!\n");
  }
}

}  // namespace

Status UpDateCijk(const ModelInfo& info, const ChainState& state, const EigenSink& sink) {
  // Comes before the data type is looked at, so that a division without eigen systems is no error
  // whatever its type.
  if (info.numCijkParts < 1) return NO_ERROR;
  RateMatrices matrices;
  if (AddMatrices(info, state, matrices) != NO_ERROR) return ERROR;
  std::vector<EigenSystem> systems;
  for (DoubleMatrix& q : matrices) {
    const EigenResult result = GetEigens(q, systems.emplace_back(q.Size()));
    if (result == kComplexEigenvalues) return Refuse("ERROR: Complex eigenvalues found!\n");
    if (result != kRealEigenvalues) return Refuse("ERROR: Computing eigenvalues problem!\n");
  }
  // Starts only after the last decomposition succeeded: calling the sink in the loop above would
  // hand out the first parts of a set that may still fail.
  for (int part = 0; part < static_cast<int>(systems.size()); ++part) sink(part, systems[part]);
  return NO_ERROR;
}

std::span<const MultistateFreqs> OwnMultistateFreqs(const ModelInfo& info) {
  // The parameter lists the characters of all divisions that share it, one division after another.
  const Param& stateFreq = *info.stateFreq;
  // Skips the parts of the divisions listed before this one: with relParts {0, 2} and 3 and 2
  // parts, division 2 starts at 3 and gets entries 3 and 4. The division must itself be in
  // relParts, or the start ends up past all of them.
  int first = 0;
  for (const int other : stateFreq.relParts) {
    if (other == info.division) break;
    first += modelSettings[other].numCijkParts;
  }
  return std::span(stateFreq.sympi).subspan(first, info.numCijkParts);
}

void StoreCijk(const ModelInfo& info, int part, const EigenSystem& system,
               std::span<KesFlt> buffer) {
  int offset = part * CijkSize(system.vectors.Size());
  if (info.dataType == STANDARD) {
    // Parts of different sizes can't be found by multiplying: after characters of 3 and 4 states,
    // part 2 starts at CijkSize(3) + CijkSize(4).
    const std::span<const MultistateFreqs> before = OwnMultistateFreqs(info).first(part);
    offset = std::accumulate(before.begin(), before.end(), 0,
                             [](int sum, const MultistateFreqs& character) {
                               return sum + CijkSize(character.numStates);
                             });
  }
  // Eigenvalues, then eigenvectors, then their inverse, without gaps.
  auto to = buffer.begin() + offset;
  to = std::ranges::copy(system.real, to).out;
  to = std::ranges::copy(system.vectors.Elements(), to).out;
  std::ranges::copy(system.inverse.Elements(), to);
}

}  // namespace kestrel
