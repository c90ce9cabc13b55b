#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {

// A constraint tree (-g) names groups of taxa. A tree keeps to it when each group, without the taxa
// that the constraint lacks, is one side of a branch. Sets of taxa are compared by their hashes.

// Takes the groups from the constraint tree, which was just read, into `groupSplits`.
void NoteGroups(treeInstance& tr);

// The constrained taxa behind each record of the tree, by its place in `storage.nodes`.
std::vector<TaxaHash> ConstrainedTaxa(const treeInstance& tr);

// Whether a subtree may pass a node on its way through the tree: it has the taxa `moved`, comes
// from the side of `near`, leaves `passed` aside and goes on towards `ahead`. Where it may not, it
// may not go further either.
inline bool MayPass(const treeInstance& tr, TaxaHash moved, TaxaHash near, TaxaHash passed,
                    TaxaHash ahead) {
  // If one of the four is empty, other branches still part the same taxa.
  const bool losesSplit = moved != 0 && near != 0 && passed != 0 && ahead != 0;
  return !losesSplit || !tr.groupSplits.contains(moved ^ near);
}

}  // namespace tarpan
