#pragma once

#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

PolyTreePtr AllocatePolyTree(int numTaxa);  // room for 2 * numTaxa nodes
void FreePolyTree(PolyTreePtr& tree);       // leaves the caller's pointer null
void ResetPolyTree(PolyTree& tree);         // empties it; the room stays
void ResetPolyNode(PolyNode& node);
void GetPolyDownPass(PolyTree& tree);  // renews both passes after a change of links
void CopyPolyNodes(PolyNode& to, const PolyNode& from);
void CopyToPolyTreeFromPolyTree(PolyTree& to, const PolyTree& from);

void AllocatePolyTreePartitions(PolyTree& tree);  // makes and fills split space
void ResetPolyTreePartitions(PolyTree& tree);     // fills it again
void FreePolyTreePartitions(PolyTree& tree);

void GetPolyDepths(PolyTree& tree);  // from the branch lengths
void GetPolyAges(PolyTree& tree);

void AllocatePolyTreeRelClockParams(PolyTree& tree, int nBSets, int nESets);
void FreePolyTreeRelClockParams(PolyTree& tree);
void FreePolyTreePopSizeParams(PolyTree& tree);
// The lower branch takes over the events and the effective length of the one above it.
void AppendRelaxedBranch(const PolyNode& upper, const PolyNode& lower, PolyTree& tree);
void SwapRelaxedBranchInfo(int a, int b, PolyTree& tree);  // of two node indices

}  // namespace kestrel
