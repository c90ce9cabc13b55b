/*
 * Finds for one query which sites of each partition have data, and lists them where gaps prevail,
 * so that later work can skip the rest.
 */
#include "tarpan/placement/query_sites.hpp"

#include <algorithm>

namespace tarpan {

QuerySites::QuerySites(const treeInstance& tr, const WholeAlignment& alignment, int taxon)
    : codes(tr.cdta.tipPatterns[taxon].data()) {
  if (tr.multiBranch) covered = tr.coveredPartitions[taxon];
  for (const WholePartition& partition : alignment.partitions) {
    const std::uint8_t* const own = codes + partition.lower;
    const int width = partition.sites.width;
    const auto gaps = std::count(own, own + width, partition.undetermined);
    Places& data = partitions.emplace_back();
    // With 10 sites, 6 gaps make it sparse and 4 places are listed; 5 gaps don't.
    data.isSparse = 2 * gaps > width;
    if (!data.isSparse) continue;
    data.places.reserve(width - gaps);
    for (int site = 0; site < width; ++site) {
      if (own[site] != partition.undetermined) data.places.push_back(site);
    }
  }
}

}  // namespace tarpan
