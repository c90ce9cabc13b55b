/*
 * Passes alpha as both shape and rate of the gamma distribution, which is what keeps its mean at
 * 1.
 */
#include "tarpan/models/gamma_categories.hpp"

#include <cassert>

#include "common/numerics/gamma_rates.hpp"

namespace tarpan {

std::array<double, kGammaCategories> makeGammaCats(double alpha) {
  assert(alpha >= ALPHA_MIN);
  std::array<double, kGammaCategories> rates{};
  common::DiscreteGamma(rates, alpha, alpha, false);
  return rates;
}

}  // namespace tarpan
