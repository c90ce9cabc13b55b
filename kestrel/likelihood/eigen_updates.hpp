#pragma once

#include <functional>
#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/eigensystem.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Gets the decomposition of each rate matrix of a division, part 0 first.
using EigenSink = std::function<void(int part, const EigenSystem& system)>;

// Decomposes the rate matrices of the chain's current state. ERROR when one can't be: the sink then
// gets none of them.
Status UpDateCijk(int division, int chain, const EigenSink& sink);

// Puts a part into the division's buffer of cijkSpaceSize values, where the transition kernels look
// for it.
void StoreCijk(int division, int part, const EigenSystem& system, std::span<KesFlt> buffer);

// The eigen systems of a standard division: one for each character of more than two states whose
// frequencies aren't fixed equal.
std::span<const MultistateFreqs> OwnMultistateFreqs(int division);

}  // namespace kestrel
