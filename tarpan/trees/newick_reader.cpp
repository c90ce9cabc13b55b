/*
 * Builds a binary tree in `tr` from bracketed text and takes a root out of it. Read clears the
 * tree, reads two or three subtrees around the first inner node and lets uprootTree remove that
 * node if there were two. ReadSubtree keeps open nodes on its own stack and CloseNodes finishes
 * them, so deep trees don't use up the call stack. TakeInnerNode hands out inner nodes in order,
 * and `nextnode` must agree with the tips read when a root goes.
 */
#include "tarpan/trees/newick_reader.hpp"

#include <algorithm>
#include <cassert>
#include <utility>
#include <vector>

#include "common/parse_number.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/newick_tokens.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class TreeReader {
 public:
  TreeReader(std::FILE* file, treeInstance& tr, bool readBranches, bool readNodeLabels)
      : file_(file), tr_(tr), readBranches_(readBranches), readNodeLabels_(readNodeLabels) {}

  NodeLabels Read();

 private:
  // An inner node that is being read.
  struct OpenNode {
    nodeptr parent;  // the record that it will hang on
    nodeptr node;
    bool isFirstChildRead = false;
  };
  void ReadSubtree(nodeptr parent);
  bool CloseNodes(std::vector<OpenNode>& open);
  void ReadNodeLabel(nodeptr p, nodeptr q);
  void ReadBranch(nodeptr p, nodeptr q);
  nodeptr TakeNode();

  std::FILE* file_;
  treeInstance& tr_;
  bool readBranches_, readNodeLabels_;
  NodeLabels labels_;
};

[[noreturn]] void RefuseRoot() {
  Refuse(
      "The program will exit with an error in the next source code line\n"
      "You are probably trying to read in rooted trees with a Tarpan option \n"
      "that for some reason expects unrooted binary trees\n\n");
}

nodeptr TreeReader::TakeNode() {
  const nodeptr node = TakeInnerNode(file_, tr_);
  if (tr_.rooted && readNodeLabels_) {
    // The remaining taxa are checked first, so a name that isn't in the data is reported rather
    // than a root.
    treeCheckLeftTaxa(file_, tr_);
    RefuseRoot();
  }
  return node;
}

void TreeReader::ReadBranch(nodeptr p, nodeptr q) {
  if (!readBranches_) {
    treeFlushLen(file_);
    hookupDefault(p, q, tr_.numBranches);
    return;
  }
  treeNeedCh(file_, ':', "in");
  // One length from the file fills all sets. A missing colon ends the run here, while without
  // `readBranches` lengths are optional.
  hookup(p, q, std::vector<double>(tr_.numBranches, treeProcessLength(file_)));
}

void TreeReader::ReadNodeLabel(nodeptr p, nodeptr q) {
  // Skips white space, at which treeGetLabel would stop with an empty label.
  treePeekCh(file_);
  const std::string label = treeGetLabel(file_);
  if (!readNodeLabels_ || label.empty()) return;
  // 95 becomes the support at both ends of the branch, while 0.5 counts among the others.
  if (const auto support = common::ParseNumber<int>(label)) {
    p->support = q->support = *support;
    ++labels_.numbers;
  } else {
    ++labels_.others;
  }
}

// After a subtree: goes up through all nodes that end here. Whether one is left that wants its
// second child.
bool TreeReader::CloseNodes(std::vector<OpenNode>& open) {
  // A node whose first child was read before has now got its second, so its bracket must close; a
  // third child is refused here. Label and length follow the bracket in this order.
  while (!open.empty() && open.back().isFirstChildRead) {
    const OpenNode& closed = open.back();
    treeNeedCh(file_, ')', "in");
    ReadNodeLabel(closed.parent, closed.node);
    ReadBranch(closed.parent, closed.node);
    open.pop_back();
  }
  return !open.empty();
}

void TreeReader::ReadSubtree(nodeptr parent) {
  std::vector<OpenNode> open;
  while (true) {
    if (treePeekCh(file_) == '(') {
      treeGetCh(file_);
      const nodeptr node = TakeNode();
      open.push_back({.parent = parent, .node = node});
      parent = node->next;
      continue;
    }
    const nodeptr tip = treeFindTipName(file_, tr_);
    ReadBranch(parent, tip);
    ++tr_.ntips;
    if (!CloseNodes(open)) return;
    treeNeedCh(file_, ',', "in");
    open.back().isFirstChildRead = true;
    parent = open.back().node->next->next;
  }
}

NodeLabels TreeReader::Read() {
  ClearTree(tr_);
  if (!treeFindStart(file_)) Refuse("ERROR: Expecting a tree; found the end of the file\n");

  const nodeptr top = TakeInnerNode(file_, tr_);
  ReadSubtree(top);
  treeNeedCh(file_, ',', "in");
  ReadSubtree(top->next);
  if (!tr_.rooted) {
    // With some taxa missing the nodes don't run out, so a root shows by the comma that doesn't
    // come.
    tr_.rooted = treePeekCh(file_) != ',';
    if (!tr_.rooted) {
      treeGetCh(file_);
      ReadSubtree(top->next->next);
    }
  }
  tr_.inputWasRooted = tr_.rooted;
  // Catches the roots that TakeNode couldn't tell by the number of nodes.
  if (tr_.rooted && readNodeLabels_) RefuseRoot();
  treeFinish(file_);
  tr_.start = tr_.rooted ? uprootTree(tr_, top->next->next, readBranches_, false)
                         : findAnyTip(top, tr_.mxtips);
  return labels_;
}

// Gives the records of `node` the neighbours of those of `last`, which is no longer in the tree.
void TakePlace(treeInstance& tr, nodeptr node, nodeptr last) {
  // The two rings are walked in step. Root ends on `last` move along, or they would point to a
  // node outside the tree.
  for (int i = 0; i < 3; ++i, node = node->next, last = last->next) {
    const nodeptr neighbour = std::exchange(last->back, nullptr);
    if (tr.leftRootNode == last) tr.leftRootNode = node;
    if (tr.rightRootNode == last) tr.rightRootNode = node;
    if (neighbour) hookup(node, neighbour, {last->z, static_cast<std::size_t>(tr.numBranches)});
  }
}

}  // namespace

NodeLabels ReadTree(std::FILE* file, treeInstance& tr, bool readBranches, bool readNodeLabels) {
  return TreeReader(file, tr, readBranches, readNodeLabels).Read();
}

void RequireAllTaxa(const treeInstance& tr) {
  if (tr.ntips == tr.mxtips) return;
  printBothOpen(
      "Hello this is your friendly Tarpan tree parsing routine\n"
      "The Tarpan option you are uisng requires to read in only complete trees\n"
      "with %d taxa, there is at least one tree with %d taxa though ... exiting\n",
      tr.mxtips, tr.ntips);
  errorExit(-1);
}

void ClearTree(treeInstance& tr) {
  for (int i = 1; i < 2 * tr.mxtips; ++i) {
    nodeptr record = tr.nodep[i];
    // Goes round the ring of an inner node; a tip is its own `next` and is just reset three times.
    for (int k = 0; k < 3; ++k, record = record->next) {
      record->back = nullptr;
      record->number = i;
    }
  }
  tr.ntips = 0;
  tr.nextnode = tr.mxtips + 1;
  tr.partitionSmoothed.assign(tr.numBranches, false);
  tr.rooted = tr.inputWasRooted = false;
  tr.leftRootNode = tr.rightRootNode = nullptr;
}

nodeptr TakeInnerNode(std::FILE* file, treeInstance& tr) {
  const int number = tr.nextnode++;
  // With 5 taxa, 6 to 8 are the inner nodes of an unrooted tree, 9 is the one more that a root
  // takes, and 10 is refused.
  if (number > 2 * tr.mxtips - 2) {
    if (tr.rooted || number > 2 * tr.mxtips - 1) {
      treeCheckLeftTaxa(file, tr);
      Refuse(
          "ERROR: Too many internal nodes.  Is tree rooted?\n"
          "       Deepest splitting should be a trifurcation.\n");
    }
    tr.rooted = true;
  }
  return tr.nodep[number];
}

nodeptr uprootTree(treeInstance& tr, nodeptr p, bool withReadLengths, bool withGroups) {
  assert(!isTip(p->number, tr.mxtips) && !p->back);
  // A rooted binary tree has one inner node less than tips: 4 of 4 taxa take 5, 6 and 7, and
  // `nextnode` is 8. Counting down makes it name the last node taken, which moves into the root's
  // place below.
  if (tr.nextnode-- != tr.mxtips + tr.ntips) {
    Refuse(
        "ERROR: Unable to uproot tree.  Inconsistent\n"
        "       number of tips and nodes for rooted tree.\n");
  }
  if (tr.ntips < 3) Refuse("ERROR: A tree needs at least three taxa\n");
  if (withGroups && tr.constraintGroup[p->number] != 0) {
    Refuse("Root node to remove should have top-level grouping of 0\n");
  }

  const nodeptr q = p->next->back;
  const nodeptr r = p->next->next->back;
  hookupDefault(q, r, tr.numBranches);
  // hookupDefault has set default values, so the sum must come after it. The removed records still
  // hold theirs: 0.5 and 0.25 make 0.75 at both ends.
  if (withReadLengths) {
    std::transform(p->next->z, p->next->z + tr.numBranches, p->next->next->z, q->z, std::plus());
    std::copy_n(q->z, tr.numBranches, r->z);
  }
  p->next->back = p->next->next->back = nullptr;
  tr.leftRootNode = q;
  tr.rightRootNode = r;

  // Inner nodes stay numbered without a gap.
  const nodeptr last = tr.nodep[tr.nextnode];
  if (last->number != p->number) {
    // Groups go by node number, so that of the moved node has to come along.
    if (withGroups) tr.constraintGroup[p->number] = tr.constraintGroup[last->number];
    TakePlace(tr, p, last);
  }
  tr.rooted = false;
  return findAnyTip(tr.nodep[tr.mxtips + 1], tr.mxtips);
}

}  // namespace tarpan
