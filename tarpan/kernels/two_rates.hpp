#pragma once

#include <algorithm>
#include <array>

#include "common/simd/pack.hpp"

namespace tarpan {

// Values of two rates at a site, four states each.
using TwoRates = common::simd::Pack<double, 8>;

// The value of one state at each rate, four times.
template <int State>
SIMD_INLINE TwoRates RepeatState(const TwoRates& values) {
  const TwoRates::Register lanes = values.AsRegister();
  const TwoRates::Register repeated = __builtin_shufflevector(
      lanes, lanes, State, State, State, State, 4 + State, 4 + State, 4 + State, 4 + State);
  return TwoRates(repeated);
}

// Two matrices, whose columns alternate, times a vector each. Adds as SumOrder::kPairs says.
SIMD_INLINE TwoRates MultiplyTwoRates(const double* columns, const TwoRates& vectors) {
  const TwoRates first = TwoRates::Load(columns) * RepeatState<0>(vectors) +
                         TwoRates::Load(columns + 8) * RepeatState<1>(vectors);
  return first + (TwoRates::Load(columns + 16) * RepeatState<2>(vectors) +
                  TwoRates::Load(columns + 24) * RepeatState<3>(vectors));
}

// Lets the columns of two matrices, of four columns each, alternate. `to` may be `first`.
inline void AlternateColumns(const double* first, const double* second, double* to) {
  std::array<double, 32> columns{};
  for (int k = 0; k < 4; ++k) {
    std::copy_n(first + 4 * k, 4, &columns[8 * k]);
    std::copy_n(second + 4 * k, 4, &columns[8 * k + 4]);
  }
  std::copy(columns.begin(), columns.end(), to);
}

}  // namespace tarpan
