#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/summary/tree_summary.hpp"

namespace kestrel {

// The splits that fit together, the most frequent ones first, as Contype says. The splitCounter of
// a node is the number of its split.
struct ConsensusTree {
  PolyTreePtr tree;
  // The nodes of this one are older than all below them. The same as `tree`, unless that would
  // leave out splits.
  PolyTreePtr datedTree;         // null for the same
  KesFlt failedFrequency = 0.0;  // of the first split that is left out

  const PolyTree& Dated() const { return datedTree != nullptr ? *datedTree : *tree; }
};
ConsensusTree BuildConsensus(const TreeSummary& summary);

// Draws the consensus and writes it into the file. ERROR after a message.
Status ConTree(const TreeSummary& summary, std::FILE* fpCon);

}  // namespace kestrel
