#pragma once

#include <array>

#include "kestrel/base/types.hpp"

namespace kestrel {

// A fixed model of amino-acid replacement, with mean rate 1.
struct AaRates {
  std::array<KesFlt, 400> rates{};  // from amino acid i to j at i * 20 + j; rows sum to 0
  std::array<KesFlt, 20> pi{};      // stationary frequencies
};

const AaRates& GetAaRates(int aaModelId);  // below kAaMatrices

}  // namespace kestrel
