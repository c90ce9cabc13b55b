#pragma once

#include <array>

#include "tarpan/records/partition_records.hpp"

namespace tarpan {

inline constexpr double ALPHA_MIN = 0.02;
inline constexpr double ALPHA_MAX = 1000.0;

// The mean rates of equal parts of the gamma distribution with this shape and mean 1. `alpha` is at
// least ALPHA_MIN.
std::array<double, kGammaCategories> makeGammaCats(double alpha);

}  // namespace tarpan
