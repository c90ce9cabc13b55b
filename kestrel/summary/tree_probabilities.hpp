#pragma once

#include <cstdio>

#include "kestrel/base/types.hpp"
#include "kestrel/summary/tree_summary.hpp"

namespace kestrel {

// Lists the sampled topologies by decreasing probability in the file, and says how many make up
// the credible sets. Nothing without Calctreeprobs. ERROR after a message.
Status TreeProb(const TreeSummary& summary, std::FILE* fpTrees);

}  // namespace kestrel
