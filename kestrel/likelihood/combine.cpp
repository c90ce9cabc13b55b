#include "kestrel/likelihood/combine.hpp"

namespace kestrel {

void ScaleUp(const std::array<CondLikeFlt, kBlockSites>& largest, std::size_t blockSize,
             CondLikeFlt* values, CondLikeFlt* scalers) {
  for (int site = 0; site < kBlockSites; ++site) {
    CondLikeFlt factor = 1.0F;
    // Nothing helps a site whose values are all 0.
    for (CondLikeFlt value = largest[site]; value > 0.0F && value < kSmallValue;
         value /= kSmallValue) {
      factor /= kSmallValue;
      scalers[site] += 1.0F;
    }
    if (factor == 1.0F) continue;
    for (std::size_t i = site; i < blockSize; i += kBlockSites) values[i] *= factor;
  }
}

}  // namespace kestrel
