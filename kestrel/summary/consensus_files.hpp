#pragma once

#include <string>

#include "kestrel/records/poly_tree.hpp"
#include "kestrel/summary/tree_summary.hpp"

namespace kestrel {

// The taxa and trees blocks with a consensus tree, in the format that Conformat asks for.
std::string ConsensusBlocks(const TreeSummary& summary, const PolyTree& tree);

// "(1,2,(3,4))".
std::string TopologyText(const PolyTree& tree);

}  // namespace kestrel
