/*
 * Estimates the support of a tree's arrangement by drawing its sites with replacement and summing
 * the log-likelihoods of the three arrangements over the same draws.
 */
#include "sorrel/toolbox/search/rell_support.hpp"

#include <algorithm>

#include "sorrel/base/random.hpp"

namespace sorrel {

double Statistics_to_RELL(const Phylo_Tree& tree) {
  constexpr int kSamples = 1000;
  const std::vector<int>& sites = tree.data->site_to_pattern;
  int supporting = 0;
  for (int sample = 0; sample < kSamples; ++sample) {
    std::array<double, 3> sums{};
    for (std::size_t draw = 0; draw < sites.size(); ++draw) {
      // Drawing sites rather than patterns makes a pattern come up as often as its sites do.
      const int pattern = sites[RandomIndex(static_cast<int>(sites.size()))];
      for (int k = 0; k < 3; ++k) sums[k] += tree.nni_site_lk[k][pattern];
    }
    if (sums[0] >= std::max(sums[1], sums[2])) ++supporting;
  }
  return static_cast<double>(supporting) / kSamples;
}

}  // namespace sorrel
