#pragma once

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

// Sites whose values have all become small are multiplied by 2^32. The scaler of a site says how
// often that was done at the node and everywhere below it.
inline constexpr KesFlt kLnScaleStep = 22.18070977791825;  // 32 ln 2

// A neighbour of a node and the branch between them.
struct Neighbour {
  // An interior node has values, and for each category the matrix of the branch.
  const CondLikeFlt* values = nullptr;
  const CondLikeFlt* scalers = nullptr;
  const CondLikeFlt* matrices = nullptr;
  // A tip has a code for each site, and the table of the branch: for each category and state at the
  // other end, the probability of each code.
  const std::int32_t* codes = nullptr;
  const CondLikeFlt* table = nullptr;
  int tableWidth = 0;  // codes in the table, at least kBlockSites

  bool IsTip() const { return codes != nullptr; }
};

// How a node's values follow from those of its neighbours.
struct NodeUpdate {
  Shape shape;
  Neighbour left;
  Neighbour right;
  Neighbour rootTip;  // of the node next to the root of an unrooted tree
  CondLikeFlt* values = nullptr;
  CondLikeFlt* scalers = nullptr;
};

struct BlockRange {
  std::size_t first = 0;
  std::size_t end = 0;
};

}  // namespace kestrel
