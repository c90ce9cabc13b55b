/*
 * Swaps the alignment of a tree for a bootstrap sample of its patterns, and back. Each replicate
 * is drawn from the full alignment, not from the replicate before; the drawn patterns are copied
 * with their new weights, then the partition bounds, what the threads hold and, if asked, the
 * rates are brought in line with them.
 */
#include "tarpan/likelihood/replicates.hpp"

#include <algorithm>
#include <vector>

#include "tarpan/alignment/column_draws.hpp"
#include "tarpan/models/site_rates.hpp"

namespace tarpan {
namespace {

// What `all` has for these patterns. A list that isn't in use stays empty.
template <class Value>
std::vector<Value> Take(const std::vector<Value>& all, const std::vector<int>& patterns) {
  std::vector<Value> taken;
  if (all.empty()) return taken;
  taken.reserve(patterns.size());
  for (const int pattern : patterns) taken.push_back(all[pattern]);
  return taken;
}

// Brings everything in line with another set of patterns.
void fixModelIndices(treeInstance& tr, bool fixRates) {
  const std::vector<int>& partitions = tr.cdta.patternPartition;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    // Needs the patterns sorted by partition. With patternPartition {0, 0, 0, 1, 1}, partition 1
    // gets lower 3 and upper 5; one without patterns gets equal bounds.
    const auto [lower, upper] = std::equal_range(partitions.begin(), partitions.end(), model);
    tr.partitionData[model].lower = static_cast<int>(lower - partitions.begin());
    tr.partitionData[model].upper = static_cast<int>(upper - partitions.begin());
  }
  threadFixModelIndices(tr);
  if (fixRates) updatePerSiteRates(tr, true);
}

}  // namespace

compressedAlignment TakePatterns(const compressedAlignment& full, const std::vector<int>& counts,
                                 const std::vector<int>& patterns) {
  compressedAlignment taken;
  taken.endsite = static_cast<int>(patterns.size());
  // Only these weights come from the draw; originalWeight keeps the values of the full alignment.
  taken.patternWeight = Take(counts, patterns);
  taken.originalWeight = Take(full.originalWeight, patterns);
  taken.patternColumn = Take(full.patternColumn, patterns);
  taken.patternPartition = Take(full.patternPartition, patterns);
  taken.patternInvariant = Take(full.patternInvariant, patterns);
  taken.patternProteinModel = Take(full.patternProteinModel, patterns);
  taken.rateCategory = Take(full.rateCategory, patterns);
  taken.patternRate = Take(full.patternRate, patterns);
  taken.storedPatternRate = Take(full.storedPatternRate, patterns);
  for (const std::vector<std::uint8_t>& codes : full.tipPatterns) {
    taken.tipPatterns.push_back(Take(codes, patterns));
  }
  return taken;
}

void computeNextReplicate(treeInstance& tr, const compressedAlignment& full, std::int64_t& seed,
                          bool fixRates) {
  const std::vector<int> counts = DrawColumns(full.originalWeight, full.patternPartition, seed);
  std::vector<int> drawn;
  for (int pattern = 0; pattern < full.endsite; ++pattern) {
    // Ascending order keeps the patterns of a partition together, as the search for its bounds
    // requires.
    if (counts[pattern] > 0) drawn.push_back(pattern);
  }
  tr.cdta = TakePatterns(full, counts, drawn);
  fixModelIndices(tr, fixRates);
}

void reductionCleanup(treeInstance& tr, const compressedAlignment& full) {
  tr.cdta = full;
  // Replicates may have scaled the CAT rates to their own weights, so they are scaled again for
  // the full ones.
  fixModelIndices(tr, true);
}

}  // namespace tarpan
