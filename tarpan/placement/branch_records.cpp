/*
 * Gives each branch of the reference tree its records, links both ends of the branch to them, and
 * numbers the branches for the portable tree. setupBranchMetaInfo walks the tree from a tip and
 * fills the records. setupJointFormat follows the bInf links set there, so it has to come second.
 * Taxa that the tree doesn't hold become the queries.
 */
#include "tarpan/placement/branch_records.hpp"

#include <cassert>
#include <cstdint>

#include "tarpan/likelihood/subtree_walk.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

std::vector<int> ListQueries(const treeInstance& tr) {
  std::vector<std::uint8_t> marks(tr.mxtips + 1);
  // The two ends of one branch together cover the whole tree, so a taxon that stays unmarked isn't
  // in it.
  markNodesInTree(tr.start, tr, marks);
  markNodesInTree(tr.start->back, tr, marks);
  std::vector<int> queries;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    if (!marks[taxon]) queries.push_back(taxon);
  }
  return queries;
}

// The edge numbers of the portable tree: children before parents, as it lists them.
void setupJointFormat(const treeInstance& tr, referenceTree& reference) {
  int count = 0;
  const auto number = [&](nodeptr p) {
    p->bInf->epa->jointLabel = count++;
    p->bInf->epa->rootEnd = p->back;
  };
  if (!tr.inputWasRooted) {
    // Without a root, the first inner node serves as the top, and its three subtrees cover all
    // branches.
    const nodeptr top = tr.nodep[tr.mxtips + 1];
    for (const nodeptr child : {top->back, top->next->back, top->next->next->back}) {
      for (const nodeptr p : PostOrder(child)) number(p);
    }
    return;
  }
  assert(tr.leftRootNode->back == tr.rightRootNode);
  // The root lies in the branch between these two nodes. That branch is numbered last on the left
  // side, so the right side leaves it out: if the left takes 3 numbers, the root branch has label
  // 2 and the right goes on from 3.
  for (const nodeptr p : PostOrder(tr.leftRootNode)) number(p);
  placementBranchData& root = *tr.leftRootNode->bInf->epa;
  reference.rootLabel = root.jointLabel;
  // Replaces rightRootNode, which number() has entered here.
  root.rootEnd = tr.leftRootNode;
  for (const nodeptr p : PostOrder(tr.rightRootNode)) {
    if (p != tr.rightRootNode) number(p);
  }
}

}  // namespace

referenceTree setupBranchMetaInfo(treeInstance& tr, bool lengthsAsRead) {
  referenceTree reference;
  reference.queryTaxa = ListQueries(tr);
  const auto branches = static_cast<std::size_t>(2 * tr.ntips - 3);
  // The links set below point at elements of these arrays, which therefore must not be reallocated
  // while they grow. For 12 taxa there is room for 21 branches.
  reference.branchInfoArray.reserve(branches);
  reference.branchData.reserve(branches);
  const InsertionWays ways(tr);
  const auto enter = [&](nodeptr p) {
    placementBranchData& data = reference.branchData.emplace_back();
    data.branchIndex = reference.numberOfBranches();
    data.coverage = CoverageOf(tr, p);
    // With lengths as read, `ways` isn't filled in and z[0] is taken as the length without
    // conversion.
    if (!lengthsAsRead) data.ways = ways.Find(p);
    data.originalBranchLength = lengthsAsRead ? p->z[0] : getBranchLength(tr, ALL_BRANCH_SETS, p);
    branchInfo& branch = reference.branchInfoArray.emplace_back();
    branch.epa = &data;
    branch.oP = p;
    branch.oQ = p->back;
    p->bInf = p->back->bInf = &branch;
    return true;
  };
  // Starting across from a tip, the walk covers the branch of that tip and everything beyond it,
  // which is the whole tree.
  const nodeptr first = findAnyTip(tr.start, tr.mxtips)->back;
  WalkSubtree(SharedTree(), first, tr.mxtips, enter, [](nodeptr /*p*/) {});
  assert(reference.branchInfoArray.size() == branches);
  return reference;
}

referenceTree setupBranchInfo(treeInstance& tr, bool lengthsAsRead) {
  referenceTree reference = setupBranchMetaInfo(tr, lengthsAsRead);
  setupJointFormat(tr, reference);
  return reference;
}

}  // namespace tarpan
