#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The trees of single genes (-C): each is the full tree without the taxa that have no data in the
// gene's partition, and it has its own branch lengths. It shares the records of the full tree: an
// inner node belongs to it with all three of them or with none.

inline bool IsPresent(nodeptr tip, int model) {
  return (tip->isPresent[model / MASK_LENGTH] >> model % MASK_LENGTH & 1) != 0;
}

// Finds which taxa have data in which partition. Ends the run when a gene has too few for a tree.
// Nothing without -C.
void makeMissingData(treeInstance& tr);

// Links the trees of all genes over a new full tree, with default branch lengths. Nothing without
// -C.
void setupPointerMesh(treeInstance& tr);

// Joins two records in the tree of a gene.
void hookupMESH(nodeptr p, nodeptr q, int model, double z);

// For the branch between p and p->back of the full tree: a record of each gene's tree close to it.
std::vector<nodeptr> findNext(nodeptr p, const treeInstance& tr);

}  // namespace tarpan
