#include "kestrel/likelihood/up_pass.hpp"

#include <array>

#include "kestrel/likelihood/combine.hpp"

namespace kestrel {
namespace {

constexpr int kMostStates = 64;

// The sum over the states of a row of a matrix times their values.
SIMD_INLINE SiteValues Sum(const CondLikeFlt* row, const SiteValues* values, int states) {
  SiteValues sum;
  for (int i = 0; i < states; ++i) sum += SiteValues(row[i]) * values[i];
  return sum;
}

}  // namespace

// What the ancestor knows from elsewhere is its final value divided by the share of this node. The
// process is reversible, so the same matrix leads back.
SIMD_CLONES void CondLikeUp(const CondLikes& below, const CondLikeFlt* matrices,
                            const CondLikeFlt* finalOfAncestor, CondLikeFlt* finalValues) {
  const int n = below.shape.states;
  std::array<SiteValues, kMostStates> own;
  std::array<SiteValues, kMostStates> elsewhere;
  std::size_t at = 0;
  for (std::size_t block = 0; block < below.blocks; ++block) {
    for (int category = 0; category < below.shape.categories; ++category, at += n * kBlockSites) {
      const CondLikeFlt* const matrix = matrices + category * n * n;
      for (int i = 0; i < n; ++i) own[i] = SiteValues::Load(below.values + at + i * kBlockSites);
      for (int i = 0; i < n; ++i) {
        const SiteValues share = Sum(matrix + i * n, own.data(), n);
        const SiteValues whole = SiteValues::Load(finalOfAncestor + at + i * kBlockSites);
        elsewhere[i] = IfLess(SiteValues(0.0F), share, whole / share, SiteValues(0.0F));
      }
      for (int i = 0; i < n; ++i) {
        const SiteValues value = own[i] * Sum(matrix + i * n, elsewhere.data(), n);
        value.Store(finalValues + at + i * kBlockSites);
      }
    }
  }
}

}  // namespace kestrel
