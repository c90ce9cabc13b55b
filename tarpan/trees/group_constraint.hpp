#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {

// A constraint tree names groups of taxa: those of its brackets (-g), or all sides of its branches
// (-r). A tree keeps to it when each group, without the taxa that the constraint lacks, is one side
// of a branch. Sets of taxa are compared by their hashes.

// Takes the groups from the constraint tree, which was just read, into `groupSplits`.
void NoteGroups(treeInstance& tr);

// The same from a binary tree, which was just read: every inner branch parts two groups.
void NoteBackbone(treeInstance& tr);

// Whether subtrees may go anywhere. A constraint without groups is none.
inline bool HasFreeMoves(const treeInstance& tr) { return tr.groupSplits.empty(); }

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

// Whether the constraint needs the branch of p, an inner one, whose ends then can't exchange
// subtrees. `constrainedTaxa` is up to date.
bool KeepsBranch(const treeInstance& tr, nodeptr p, const std::vector<TaxaHash>& constrainedTaxa);

}  // namespace tarpan
