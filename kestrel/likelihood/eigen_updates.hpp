#pragma once

#include <functional>
#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/eigensystem.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// Gets the decomposition of each rate matrix of a division, part 0 first.
using EigenSink = std::function<void(int part, const EigenSystem& system)>;

// Decomposes the rate matrices of a division in this state. ERROR when one can't be: the sink then
// gets none of them.
Status UpDateCijk(const ModelInfo& info, const ChainState& state, const EigenSink& sink);

// Puts a part into the division's buffer of cijkSpaceSize values, where the transition kernels look
// for it.
void StoreCijk(const ModelInfo& info, int part, const EigenSystem& system,
               std::span<KesFlt> buffer);

// The eigen systems of a standard division: one for each character of more than two states whose
// frequencies aren't fixed equal.
std::span<const MultistateFreqs> OwnMultistateFreqs(const ModelInfo& info);

}  // namespace kestrel
