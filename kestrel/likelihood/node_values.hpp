#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Conditional likelihoods of a node lie in blocks of eight site patterns. A block holds for each
// category, and in it for each state of the model, the values of its sites. The last block is
// filled up with sites that weigh nothing.
inline constexpr int kBlockSites = 8;

constexpr std::size_t BlocksFor(int patterns) { return (patterns + kBlockSites - 1) / kBlockSites; }

struct Shape {
  int states = 0;
  int categories = 0;  // of rates or of omega
  std::size_t BlockSize() const {
    return static_cast<std::size_t>(categories) * states * kBlockSites;
  }
};

// Sites whose values have all become small are multiplied by 2^16. The scaler of a site says how
// often that was done at the node and everywhere below it.
inline constexpr CondLikeFlt kScaleStep = 0x1p16F;
inline constexpr KesFlt kLnScaleStep = 11.090354888959125;  // 16 ln 2
// The logarithm of what the values of a site have to be multiplied by.
constexpr KesFlt LnScale(KesFlt scaler) { return -kLnScaleStep * scaler; }

// A tip has a code for each site. The table of its branch gives for each category and state at the
// other end the probability of each code.
struct TipView {
  const std::int32_t* codes = nullptr;
  const CondLikeFlt* table = nullptr;
};

// A neighbour of a node, and for each category the matrix of the branch between them.
struct Neighbour {
  // Above two tips (a cherry), values are computed faster than they are read.
  enum Kind { kTip, kCherry, kInterior };
  Kind kind = kTip;
  std::array<TipView, 2> tips;            // the tip itself, or those of the cherry
  const CondLikeFlt* matrices = nullptr;  // all but tips
  const CondLikeFlt* values = nullptr;    // other interior nodes
  const CondLikeFlt* scalers = nullptr;
};

// How a node's values follow from those of its neighbours.
struct NodeUpdate {
  Shape shape;
  int tableWidth = 0;  // codes in a tip's table
  Neighbour left;
  Neighbour right;
  TipView rootTip;  // of the node next to the root of an unrooted tree
  CondLikeFlt* values = nullptr;
  CondLikeFlt* scalers = nullptr;
};

struct PatternGroup;

// A node's values for a group of site patterns, to be read.
struct CondLikes {
  const PatternGroup* group = nullptr;
  Shape shape;
  std::size_t blocks = 0;
  const CondLikeFlt* values = nullptr;
  const CondLikeFlt* scalers = nullptr;
};

struct BlockRange {
  std::size_t first = 0;
  std::size_t end = 0;
};

}  // namespace kestrel
