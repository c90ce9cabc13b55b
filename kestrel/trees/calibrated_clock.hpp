#pragma once

#include <optional>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// That of the root, as far as no calibration dates it.
std::optional<KesFlt> FixedTreeAge(const BinaryTree& tree);

// Start ages, depths and lengths that meet the calibrations.
Status InitCalibratedBrlens(BinaryTree& tree, Seed& seed, KesFlt clockRate);

// Whether fixed branch lengths can meet the calibrations; then also the clock rates that do, and
// ages.
bool IsCalibratedClockSatisfied(BinaryTree& tree, KesFlt& minRate, KesFlt& maxRate,
                                KesFlt tolerance);
void findAllowedClockrate(BinaryTree& tree, KesFlt& minRate, KesFlt& maxRate);
// Where nothing but the clock rate limits the age of a tree, and the present ages are against this
// rate, they become those of a start tree.
void MakeRoomForClockrate(BinaryTree& tree, KesFlt clockRate);
// A user tree keeps its lengths and gets depths and ages to suit; other trees keep their ages.
void UpdateTreeWithClockrate(BinaryTree& tree, KesFlt clockRate);

}  // namespace kestrel
