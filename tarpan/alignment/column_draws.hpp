#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace tarpan {

// Draws the columns of an alignment anew, with replacement, each partition as many as it has.
// `weights` and `partitions` belong to the patterns of the full alignment, which are ordered by
// partition. Returns how often each pattern was drawn.
std::vector<int> DrawColumns(std::span<const int> weights, std::span<const int> partitions,
                             std::int64_t& seed);

}  // namespace tarpan
