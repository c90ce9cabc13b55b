/*
 * Updates a node block by block from two neighbours, plus the root's tip at the root. The kinds of
 * the neighbours are looked at once per call and become source types, so the inner loops hold no
 * such choice. A source has two duties: Fill gives its factors for a tile of states and blocks,
 * and Scalers gives the steps already taken out of its values. Tiles are multiplied and stored
 * while the largest value of each site is tracked, and only when a block is complete are its
 * scalers written and small sites scaled up. Sources hold bare pointers into the update's arrays.
 */
#pragma once

#include <array>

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

// The lower corner of a tile: it reaches from here over the next states and blocks, within one
// category.
struct TilePlace {
  Shape shape;
  std::size_t block = 0;  // the first one
  int category = 0;
  int state = 0;  // the first one
};

// A tip needs no sum over states: its table holds, for each category and state, a row with the
// finished factor for each code that a site can have.
template <int Width>  // of the table; 0 when it is known at run time only
class TipSource {
 public:
  // A width fixed by the template wins over the argument, which is why cherries can pass 0.
  TipSource(const TipView& tip, int width)
      : codes_(tip.codes), table_(tip.table), width_(Width == 0 ? width : Width) {}

  SIMD_INLINE SiteValues Element(const Shape& shape, int category, int state,
                                 std::size_t block) const {
    // With 2 states and a width of 8, category 1 and state 1 start at (1 * 2 + 1) * 8 = 24, and a
    // site with code 3 reads element 27. Codes must stay below the width, or they reach into the
    // row of another state.
    const CondLikeFlt* row =
        table_ + static_cast<std::ptrdiff_t>(category * shape.states + state) * width_;
    const std::int32_t* codes = codes_ + block * kBlockSites;
    if constexpr (Width == 0) {
      return common::simd::Gather<kBlockSites>(row, codes);
    } else {
      return common::simd::GatherSmall<Width, kBlockSites>(row, codes);
    }
  }

  template <int States, int Blocks>
  SIMD_INLINE void Fill(const TilePlace& at, Tile<States, Blocks>& elements) const {
    SIMD_UNROLL
    for (int i = 0; i < States; ++i) {
      SIMD_UNROLL
      for (int b = 0; b < Blocks; ++b) {
        elements[i][b] = Element(at.shape, at.category, at.state + i, at.block + b);
      }
    }
  }
  SIMD_INLINE SiteValues Scalers(std::size_t /*block*/) const { return {}; }

 private:
  const std::int32_t* codes_;
  const CondLikeFlt* table_;
  int width_;
};

// Reads what an earlier update stored, so the node must have been computed for these blocks before
// its parent is.
class StoredValues {
 public:
  explicit StoredValues(const Neighbour& node) : values_(node.values), scalers_(node.scalers) {}
  SIMD_INLINE SiteValues Get(const TilePlace& at, int state, int block) const {
    // The block varies slowest, then category, state and site. With 4 states and a block size of
    // 128, block 3, category 2 and state 1 start at 3 * 128 + (2 * 4 + 1) * 8 = 456.
    return SiteValues::Load(values_ + (at.block + block) * at.shape.BlockSize() +
                            static_cast<std::size_t>(at.category * at.shape.states + state) *
                                kBlockSites);
  }
  SIMD_INLINE SiteValues Scalers(std::size_t block) const {
    return SiteValues::Load(scalers_ + block * kBlockSites);
  }

 private:
  const CondLikeFlt* values_;
  const CondLikeFlt* scalers_;
};

// A node with two tips below it. Its values are made on the spot as the product of two table
// elements, so they need neither stored values nor scalers.
template <int Width>
class CherryValues {
 public:
  explicit CherryValues(const Neighbour& node)
      : first_(node.tips[0], 0), second_(node.tips[1], 0) {}
  SIMD_INLINE SiteValues Get(const TilePlace& at, int state, int block) const {
    return first_.Element(at.shape, at.category, state, at.block + block) *
           second_.Element(at.shape, at.category, state, at.block + block);
  }
  SIMD_INLINE SiteValues Scalers(std::size_t /*block*/) const { return {}; }

 private:
  TipSource<Width> first_;
  TipSource<Width> second_;
};

// For each state of the node being computed, sums over the states of this neighbour: the
// probability of the change along the branch times the neighbour's value.
template <class Values>
class InteriorSource {
 public:
  explicit InteriorSource(const Neighbour& node) : values_(node), matrices_(node.matrices) {}

  template <int States, int Blocks>
  SIMD_INLINE void Fill(const TilePlace& at, Tile<States, Blocks>& sums) const {
    const int n = at.shape.states;
    // One square matrix per category, with a row for each state of the node being computed. For 20
    // states, category 2 and state 4 start at (2 * 20 + 4) * 20 = 880.
    const CondLikeFlt* rows = matrices_ + (at.category * n + at.state) * n;
    // The first term is assigned rather than added, so `sums` may come in without values.
    Add<true>(at, rows, 0, sums);
    // When the tile spans all states, the number of terms is known to the compiler and the loop
    // can be unrolled.
    if (n == States) {
      SIMD_UNROLL
      for (int i = 1; i < States; ++i) Add<false>(at, rows, i, sums);
    } else {
      for (int i = 1; i < n; ++i) Add<false>(at, rows, i, sums);
    }
  }
  SIMD_INLINE SiteValues Scalers(std::size_t block) const { return values_.Scalers(block); }

 private:
  // The term of one state of the node.
  template <bool IsFirst, int States, int Blocks>
  SIMD_INLINE void Add(const TilePlace& at, const CondLikeFlt* rows, int state,
                       Tile<States, Blocks>& sums) const {
    // Loaded once for each state of the neighbour and used for all rows of the tile.
    std::array<SiteValues, Blocks> sites;
    SIMD_UNROLL
    for (int b = 0; b < Blocks; ++b) sites[b] = values_.Get(at, state, b);
    SIMD_UNROLL
    for (int i = 0; i < States; ++i) {
      // The same for all sites, as a matrix depends on the category only.
      const SiteValues probability(rows[i * at.shape.states + state]);
      SIMD_UNROLL
      for (int b = 0; b < Blocks; ++b) {
        sums[i][b] = IsFirst ? probability * sites[b] : sums[i][b] + probability * sites[b];
      }
    }
  }

  Values values_;
  const CondLikeFlt* matrices_;
};

// Brings the sites of a block whose largest value is small back into range.
void ScaleUp(const CondLikeFlt* largest, std::size_t blockSize, CondLikeFlt* values,
             CondLikeFlt* scalers);
// Below this limit a step can be taken without overshooting: the largest value stays under 1
// afterwards, and so do the others of its site.
inline constexpr CondLikeFlt kSmallValue = 1.0F / kScaleStep;

// `largest` is carried from tile to tile, so after the last category it covers all values of a
// site.
template <int States, int Blocks, class First, class... Others>
SIMD_INLINE void CombineTile(const TilePlace& at, CondLikeFlt* values,
                             std::array<SiteValues, Blocks>& largest, const First& first,
                             const Others&... others) {
  Tile<States, Blocks> products;
  first.Fill(at, products);
  // Inlined by force, since a call would push the tile from registers into memory.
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
  // Within the tile, states lie `kBlockSites` apart and blocks a whole block size apart.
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

// Scaling waits until all categories and states are stored: a site has one scaler, so all its
// values must be multiplied by the same factor.
template <int TileStates, int Blocks, class First, class Second, class... Others>
SIMD_INLINE void CombineBlocks(const NodeUpdate& update, const Shape& shape, std::size_t block,
                               const First& first, const Second& second, const Others&... others) {
  std::array<SiteValues, Blocks> largest;
  for (int category = 0; category < shape.categories; ++category) {
    int state = 0;
    // States left over go one at a time: 61 states make 15 tiles of 4 and one single.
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
    // The values were multiplied, so their steps add up. The other sources are not asked: the only
    // one that comes in is the root's tip, and tips have no scalers. This must be stored before
    // ScaleUp, which adds its own steps to it.
    CondLikeFlt* const scalers = update.scalers + block * kBlockSites;
    (first.Scalers(block) + second.Scalers(block)).Store(scalers);
    // One small site is enough to scale the block, and the rest of its sites then get a factor of
    // 1.
    if (AnyLess(largest[b], SiteValues(kSmallValue))) {
      std::array<CondLikeFlt, kBlockSites> bySite{};  // keeps `largest` in registers
      largest[b].Store(bySite.data());
      ScaleUp(bySite.data(), shape.BlockSize(), update.values + block * shape.BlockSize(), scalers);
    }
  }
}

// States: their number, or 0 when it is known at run time only.
template <int States, class... Sources>
SIMD_INLINE void CombineSources(const NodeUpdate& update, BlockRange blocks,
                                const Sources&... sources) {
  // With 2 or 4 states one tile holds them all for a single block. Otherwise it holds 4 states of
  // 3 blocks, or twelve packs of sums at a time.
  constexpr bool kIsSmall = States == 2 || States == 4;
  constexpr int kTileStates = kIsSmall ? States : 4;
  constexpr int kTogether = kIsSmall ? 1 : 3;
  // With the number of states fixed here, offsets and loop bounds become constants. It must match
  // the update's own.
  const Shape shape = {States == 0 ? update.shape.states : States, update.shape.categories};
  std::size_t block = blocks.first;
  // The end is exclusive. Eight blocks go as two rounds of three, and the loop below takes the
  // last two singly.
  for (; block + kTogether <= blocks.end; block += kTogether) {
    CombineBlocks<kTileStates, kTogether>(update, shape, block, sources...);
  }
  for (; block < blocks.end; ++block) {
    CombineBlocks<kTileStates, 1>(update, shape, block, sources...);
  }
}

// Width: of the tips' tables, or 0 when it is known at run time only. There are no cherries then.
template <int States, int Width, class... RootTip>
SIMD_INLINE void CombineNeighbours(const NodeUpdate& update, BlockRange blocks,
                                   const RootTip&... rootTip) {
  using Tip = TipSource<Width>;
  using Cherry = InteriorSource<CherryValues<Width>>;
  using Interior = InteriorSource<StoredValues>;
  // Products don't depend on the order, so the neighbours are swapped to leave 6 pairs of kinds
  // instead of 9. This relies on the order of the enumerators: tip, cherry, interior.
  const bool isSorted = update.left.kind <= update.right.kind;
  const Neighbour& first = isSorted ? update.left : update.right;
  const Neighbour& second = isSorted ? update.right : update.left;
  const auto combine = [&](const auto& a, const auto& b) __attribute__((always_inline)) {
    CombineSources<States>(update, blocks, a, b, rootTip...);
  };
  // For a first neighbour that is no interior node. Without a fixed width the code for cherries is
  // not even compiled, and it is taken as a tip.
  const auto combineTipOrCherry = [&](const auto& b) __attribute__((always_inline)) {
    if constexpr (Width != 0) {
      if (first.kind == Neighbour::kCherry) return combine(Cherry(first), b);
    }
    combine(Tip(first.tips[0], update.tableWidth), b);
  };
  // After sorting, an interior node in first place means that the second is one too.
  if (first.kind == Neighbour::kInterior) {
    combine(Interior(first), Interior(second));
  } else if (second.kind == Neighbour::kInterior) {
    combineTipOrCherry(Interior(second));
  } else if (second.kind == Neighbour::kTip) {
    // Likewise, a tip in second place means two tips.
    combine(Tip(first.tips[0], update.tableWidth), Tip(second.tips[0], update.tableWidth));
  } else if constexpr (Width != 0) {
    // The second is a cherry here, so the first is a tip or a cherry.
    combineTipOrCherry(Cherry(second));
  }
}

// The root's tip joins as a third factor, looked up in its table like any other tip.
template <int States, int Width>
SIMD_INLINE void CombineAtRoot(const NodeUpdate& update, BlockRange blocks) {
  CombineNeighbours<States, Width>(update, blocks,
                                   TipSource<Width>(update.rootTip, update.tableWidth));
}

}  // namespace kestrel
