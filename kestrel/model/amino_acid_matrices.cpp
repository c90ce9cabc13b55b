/*
 * Turns published protein models into rate matrices that can be used as they are. Each model's
 * frequencies are made to sum to 1, its exchangeabilities are multiplied by them, and the whole is
 * scaled to a mean rate of 1, so that branch lengths mean expected changes per site. All matrices
 * are built together on first use and then shared.
 */
#include "kestrel/model/amino_acid_matrices.hpp"

#include <numeric>

#include "common/models/protein_models.hpp"
#include "kestrel/records/amino_acid_models.hpp"

namespace kestrel {
namespace {

AaRates ScaledRates(const common::ProteinModel& model) {
  AaRates result;
  const KesFlt sum = std::accumulate(model.frequencies.begin(), model.frequencies.end(), 0.0);
  for (int i = 0; i < 20; ++i) result.pi[i] = model.frequencies[i] / sum;

  KesFlt meanRate = 0.0;
  // The exchangeabilities are the lower triangle row by row: (1,0), (2,0), (2,1) and so on, 190 in
  // all. The pointer must advance in step with both loops.
  const KesFlt* exchangeability = model.exchangeabilities.data();
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j, ++exchangeability) {
      result.rates[i * 20 + j] = *exchangeability * result.pi[j];
      result.rates[j * 20 + i] = *exchangeability * result.pi[i];
      // Each pair counts twice, as the flow from i to j equals that from j to i.
      meanRate += 2.0 * *exchangeability * result.pi[i] * result.pi[j];
    }
  }
  for (int i = 0; i < 20; ++i) {
    KesFlt away = 0.0;
    for (int j = 0; j < 20; ++j) away += result.rates[i * 20 + j] /= meanRate;
    // Makes every row sum to 0.
    result.rates[i * 20 + i] = -away;
  }
  return result;
}

// After scaling, each frequency is 0.05 and the mean rate 380 * 0.0025 = 0.95, so every change has
// rate 0.05 / 0.95 = 1/19 and the diagonal is -1.
common::ProteinModel Poisson() {
  common::ProteinModel model{};
  model.exchangeabilities.fill(1.0);
  model.frequencies.fill(1.0);
  return model;
}

common::ProteinModel Mtrev() {
  constexpr int kLeucine = 10;
  common::ProteinModel model = common::kMtRevModel;
  // The frequencies needn't sum to 1 after this, because ScaledRates() divides them by their sum.
  model.frequencies[kLeucine] = 0.168;
  return model;
}

// In the order of AaModel.
std::array<AaRates, kAaMatrices> SetAARates() {
  return {
      ScaledRates(Poisson()),
      ScaledRates(common::kJttModel),
      ScaledRates(common::kDayhoffModel),
      ScaledRates(Mtrev()),
      ScaledRates(common::kMtMamModel),
      ScaledRates(common::kWagModel),
      ScaledRates(common::kRtRevModel),
      ScaledRates(common::kCpRevModel),
      ScaledRates(common::kVtModel),
      ScaledRates(common::kBlosum62Model),
  };
}

}  // namespace

// The id is an index into the list above and must lie below kAaMatrices. The reference stays valid
// until the program ends.
const AaRates& GetAaRates(int aaModelId) {
  static const std::array<AaRates, kAaMatrices> models = SetAARates();
  return models[aaModelId];
}

}  // namespace kestrel
