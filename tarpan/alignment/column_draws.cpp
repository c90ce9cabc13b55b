/*
 * Resamples alignment columns with replacement, one partition at a time. Each run of patterns with
 * the same partition number is given as many draws as its weights add up to.
 */
#include "tarpan/alignment/column_draws.hpp"

#include <numeric>

#include "tarpan/base/random.hpp"

namespace tarpan {
namespace {

// How often each of `count` columns is drawn.
std::vector<int> CountDraws(int count, std::int64_t& seed) {
  std::vector<int> draws(static_cast<std::size_t>(count));
  // Needs randum to stay below 1, or the index would reach count.
  for (int i = 0; i < count; ++i) ++draws[static_cast<std::size_t>(randum(seed) * count)];
  return draws;
}

}  // namespace

std::vector<int> DrawColumns(std::span<const int> weights, std::span<const int> partitions,
                             std::int64_t& seed) {
  std::vector<int> drawn(weights.size());
  for (std::size_t first = 0; first < weights.size();) {
    std::size_t end = first;
    while (end < weights.size() && partitions[end] == partitions[first]) ++end;
    const int columns = std::accumulate(&weights[first], &weights[first] + (end - first), 0);
    const std::vector<int> draws = CountDraws(columns, seed);
    auto next = draws.begin();
    for (; first < end; ++first) {
      // A pattern takes one counter for each column it stands for: weights 1, 5, 2 sum up counters
      // 0, 1-5 and 6-7.
      drawn[first] = std::accumulate(next, next + weights[first], 0);
      next += weights[first];
    }
  }
  return drawn;
}

}  // namespace tarpan
