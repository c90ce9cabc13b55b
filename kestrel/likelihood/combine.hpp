#pragma once

#include <array>
#include <utility>

#include "common/simd/lookup.hpp"
#include "common/simd/pack.hpp"
#include "kestrel/likelihood/node_values.hpp"

// The template behind all kernels that compute a node from its neighbours. Each value is a product
// over the neighbours: of a sum over the states of an interior node, or of an element of a tip's
// table. Sums run over the states in their order, eight sites side by side.
namespace kestrel {

using SiteValues = common::simd::Pack<CondLikeFlt, kBlockSites>;

// Values of some states in some successive blocks.
template <int States, int Blocks>
struct Tile {
  SIMD_INLINE std::array<SiteValues, Blocks>& operator[](int state) { return values[state]; }
  std::array<std::array<SiteValues, Blocks>, States> values;
};

struct TilePlace {
  Shape shape;
  std::size_t block;  // the first one
  int category;
  int state;  // the first one
};

class InteriorSource {
 public:
  explicit InteriorSource(const Neighbour& node)
      : values_(node.values), scalers_(node.scalers), matrices_(node.matrices) {}

  template <int States, int Blocks>
  SIMD_INLINE void Fill(const TilePlace& at, Tile<States, Blocks>& sums) const {
    const int n = at.shape.states;
    const std::size_t blockSize = at.shape.BlockSize();
    const CondLikeFlt* values =
        values_ + at.block * blockSize + static_cast<std::size_t>(at.category) * n * kBlockSites;
    const CondLikeFlt* rows = matrices_ + (at.category * n + at.state) * n;
    Add<true>(rows, n, values, blockSize, sums);
    if (n == States) {
      SIMD_UNROLL
      for (int i = 1; i < States; ++i) {
        Add<false>(rows + i, n, values + i * kBlockSites, blockSize, sums);
      }
    } else {
      for (int i = 1; i < n; ++i) {
        Add<false>(rows + i, n, values + i * kBlockSites, blockSize, sums);
      }
    }
  }
  SIMD_INLINE SiteValues Scalers(std::size_t block) const {
    return SiteValues::Load(scalers_ + block * kBlockSites);
  }

 private:
  // The term of one state of the interior node.
  template <bool IsFirst, int States, int Blocks>
  SIMD_INLINE static void Add(const CondLikeFlt* column, int n, const CondLikeFlt* values,
                              std::size_t blockSize, Tile<States, Blocks>& sums) {
    std::array<SiteValues, Blocks> sites;
    SIMD_UNROLL
    for (int b = 0; b < Blocks; ++b) sites[b] = SiteValues::Load(values + b * blockSize);
    SIMD_UNROLL
    for (int i = 0; i < States; ++i) {
      const SiteValues probability(column[i * n]);
      SIMD_UNROLL
      for (int b = 0; b < Blocks; ++b) {
        sums[i][b] = IsFirst ? probability * sites[b] : sums[i][b] + probability * sites[b];
      }
    }
  }

  const CondLikeFlt* values_;
  const CondLikeFlt* scalers_;
  const CondLikeFlt* matrices_;
};

template <bool IsSmall>  // the table is as wide as a block
class TipSource {
 public:
  explicit TipSource(const Neighbour& tip)
      : codes_(tip.codes), table_(tip.table), width_(IsSmall ? kBlockSites : tip.tableWidth) {}

  template <int States, int Blocks>
  SIMD_INLINE void Fill(const TilePlace& at, Tile<States, Blocks>& elements) const {
    const CondLikeFlt* rows =
        table_ + static_cast<std::size_t>(at.category * at.shape.states + at.state) * width_;
    SIMD_UNROLL
    for (int i = 0; i < States; ++i) {
      SIMD_UNROLL
      for (int b = 0; b < Blocks; ++b) {
        const std::int32_t* codes = codes_ + (at.block + b) * kBlockSites;
        if constexpr (IsSmall) {
          elements[i][b] = common::simd::GatherSmall<kBlockSites>(rows + i * width_, codes);
        } else {
          elements[i][b] = common::simd::Gather<SiteValues>(rows + i * width_, codes);
        }
      }
    }
  }
  SIMD_INLINE SiteValues Scalers(std::size_t /*block*/) const { return {}; }

 private:
  const std::int32_t* codes_;
  const CondLikeFlt* table_;
  int width_;
};

// Brings the sites of a block whose largest value is small back into range.
void ScaleUp(const std::array<CondLikeFlt, kBlockSites>& largest, std::size_t blockSize,
             CondLikeFlt* values, CondLikeFlt* scalers);
inline constexpr CondLikeFlt kSmallValue = 0x1p-32F;

template <int States, int Blocks, class First, class... Others>
SIMD_INLINE void CombineTile(const TilePlace& at, CondLikeFlt* values,
                             std::array<SiteValues, Blocks>& largest, const First& first,
                             const Others&... others) {
  Tile<States, Blocks> products;
  first.Fill(at, products);
  const auto multiply = [&](const auto& other) __attribute__((always_inline)) {
    Tile<States, Blocks> factors;
    other.Fill(at, factors);
    SIMD_UNROLL
    for (int i = 0; i < States; ++i) {
      SIMD_UNROLL
      for (int b = 0; b < Blocks; ++b) products[i][b] *= factors[i][b];
    }
  };
  (multiply(others), ...);
  const std::size_t blockSize = at.shape.BlockSize();
  CondLikeFlt* to =
      values + at.block * blockSize +
      static_cast<std::size_t>(at.category * at.shape.states + at.state) * kBlockSites;
  SIMD_UNROLL
  for (int i = 0; i < States; ++i) {
    SIMD_UNROLL
    for (int b = 0; b < Blocks; ++b) {
      products[i][b].Store(to + b * blockSize + i * kBlockSites);
      largest[b] = Max(products[i][b], largest[b]);
    }
  }
}

template <int TileStates, int Blocks, class First, class Second, class... Others>
SIMD_INLINE void CombineBlocks(const NodeUpdate& update, const Shape& shape, std::size_t block,
                               const First& first, const Second& second, const Others&... others) {
  std::array<SiteValues, Blocks> largest;
  for (int category = 0; category < shape.categories; ++category) {
    int state = 0;
    for (; state + TileStates <= shape.states; state += TileStates) {
      CombineTile<TileStates, Blocks>({shape, block, category, state}, update.values, largest,
                                      first, second, others...);
    }
    for (; state < shape.states; ++state) {
      CombineTile<1, Blocks>({shape, block, category, state}, update.values, largest, first, second,
                             others...);
    }
  }
  for (int b = 0; b < Blocks; ++b, ++block) {
    CondLikeFlt* const scalers = update.scalers + block * kBlockSites;
    (first.Scalers(block) + second.Scalers(block)).Store(scalers);
    if (AnyLess(largest[b], SiteValues(kSmallValue))) {
      std::array<CondLikeFlt, kBlockSites> bySite;  // keeps `largest` in registers
      largest[b].Store(bySite.data());
      ScaleUp(bySite, shape.BlockSize(), update.values + block * shape.BlockSize(), scalers);
    }
  }
}

// States: their number, or 0 when it is known at run time only.
template <int States, class... Sources>
SIMD_INLINE void CombineSources(const NodeUpdate& update, BlockRange blocks,
                                const Sources&... sources) {
  constexpr bool kIsSmall = States == 2 || States == 4;
  constexpr int kTileStates = kIsSmall ? States : 4;
  constexpr int kTogether = kIsSmall ? 1 : 3;
  const Shape shape = {States == 0 ? update.shape.states : States, update.shape.categories};
  std::size_t block = blocks.first;
  for (; block + kTogether <= blocks.end; block += kTogether) {
    CombineBlocks<kTileStates, kTogether>(update, shape, block, sources...);
  }
  for (; block < blocks.end; ++block) {
    CombineBlocks<kTileStates, 1>(update, shape, block, sources...);
  }
}

template <int States, class Tip, class... RootTip>
SIMD_INLINE void CombineNeighbours(const NodeUpdate& update, BlockRange blocks,
                                   const RootTip&... rootTip) {
  const Neighbour& left = update.left;
  const Neighbour& right = update.right;
  if (left.IsTip() && right.IsTip()) {
    CombineSources<States>(update, blocks, Tip(left), Tip(right), rootTip...);
  } else if (left.IsTip()) {
    CombineSources<States>(update, blocks, Tip(left), InteriorSource(right), rootTip...);
  } else if (right.IsTip()) {
    CombineSources<States>(update, blocks, Tip(right), InteriorSource(left), rootTip...);
  } else {
    CombineSources<States>(update, blocks, InteriorSource(left), InteriorSource(right), rootTip...);
  }
}

}  // namespace kestrel
