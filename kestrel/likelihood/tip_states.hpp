#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/aligned_vector.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// The observable states that a tip can have at a site pattern of its division: bit k for state k.
// Missing data and gaps allow every state. For all data but continuous ones.
std::uint64_t TipStates(const ModelInfo& info, int localTaxon, int pattern);

// The same in short: each set of states that a tip shows has a number, its code.
struct TipCodes {
  std::vector<std::uint64_t> sets;            // by code
  common::AlignedVector<std::int32_t> codes;  // of each pattern
};
TipCodes GetTipCodes(const ModelInfo& info, int localTaxon, std::span<const int> patterns);

}  // namespace kestrel
