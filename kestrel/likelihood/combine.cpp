/*
 * Multiplies the values of sites that have become very small by a fixed step, as often as needed,
 * and counts the steps for each site in its scalers.
 */
#include "kestrel/likelihood/combine.hpp"

namespace kestrel {

SIMD_CLONES void ScaleUp(const CondLikeFlt* largest, std::size_t blockSize, CondLikeFlt* values,
                         CondLikeFlt* scalers) {
  constexpr int kMostSteps = 7;  // a larger factor has no number; zeros stay what they are
  const SiteValues smallValue(kSmallValue);
  SiteValues remaining = SiteValues::Load(largest);
  SiteValues factor(1.0F);
  SiteValues steps = SiteValues::Load(scalers);
  // Sites that are large enough get a factor of 1 and no count while others go on. A largest value
  // of half of `kSmallValue` becomes 0.5 after one step.
  for (int i = 0; i < kMostSteps && AnyLess(remaining, smallValue); ++i) {
    const SiteValues step = IfLess(remaining, smallValue, SiteValues(kScaleStep), SiteValues(1.0F));
    steps += IfLess(remaining, smallValue, SiteValues(1.0F), SiteValues(0.0F));
    remaining *= step;
    factor *= step;
  }
  // The count started from the stored one, so steps taken further down the tree are kept.
  steps.Store(scalers);
  for (std::size_t i = 0; i < blockSize; i += kBlockSites) {
    (SiteValues::Load(values + i) * factor).Store(values + i);
  }
}

}  // namespace kestrel
