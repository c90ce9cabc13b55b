#include "kestrel/model/amino_acid_matrices.hpp"

#include <cstddef>
#include <numeric>

#include "kestrel/model/published_aa_models.hpp"

namespace kestrel {
namespace {

AaRates ScaledRates(const PublishedAaModel& model) {
  AaRates result;
  const KesFlt sum = std::accumulate(model.frequencies.begin(), model.frequencies.end(), 0.0);
  for (int i = 0; i < 20; ++i) result.pi[i] = model.frequencies[i] / sum;

  KesFlt meanRate = 0.0;
  const KesFlt* exchangeability = model.exchangeabilities.data();
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j, ++exchangeability) {
      result.rates[i * 20 + j] = *exchangeability * result.pi[j];
      result.rates[j * 20 + i] = *exchangeability * result.pi[i];
      meanRate += 2.0 * *exchangeability * result.pi[i] * result.pi[j];
    }
  }
  for (int i = 0; i < 20; ++i) {
    KesFlt away = 0.0;
    for (int j = 0; j < 20; ++j) away += result.rates[i * 20 + j] /= meanRate;
    result.rates[i * 20 + i] = -away;
  }
  return result;
}

// In the order of AaModel.
std::array<AaRates, 10> SetAARates() {
  std::array<AaRates, 10> models;
  PublishedAaModel poisson{};
  poisson.exchangeabilities.fill(1.0);
  poisson.frequencies.fill(1.0);
  models[0] = ScaledRates(poisson);
  for (std::size_t i = 0; i < publishedAaModels.size(); ++i) {
    models[i + 1] = ScaledRates(publishedAaModels[i]);
  }
  return models;
}

}  // namespace

const AaRates& GetAaRates(int aaModelId) {
  static const std::array<AaRates, 10> models = SetAARates();
  return models[aaModelId];
}

}  // namespace kestrel
