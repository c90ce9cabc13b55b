/*
 * Reads a tree whose brackets have two or more children and builds a binary one. ReadTop handles
 * the outermost bracket and calls ReadSubtree for its children; that keeps the open brackets on a
 * stack of its own, and CloseGroups takes them off. FurtherChild adds a node where there are more
 * children than a node has room for. NoteGroups runs last, as it compares the group numbers of
 * finished nodes.
 */
#include "tarpan/trees/grouping_reader.hpp"

#include <vector>

#include "tarpan/base/run_end.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/newick_tokens.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class GroupingReader {
 public:
  GroupingReader(std::FILE* file, treeInstance& tr, std::mt19937& random)
      : file_(file), tr_(tr), random_(random) {}
  void Read();

 private:
  // A pair of brackets that is being read.
  struct OpenGroup {
    nodeptr parent;  // the record that its node will hang on
    nodeptr node;
    int group;
    int children = 0;
  };
  void ReadSubtree(nodeptr parent);
  bool CloseGroups(std::vector<OpenGroup>& open);
  nodeptr FurtherChild(nodeptr side, nodeptr otherSide, int group);
  void ReadTop(nodeptr top);

  std::FILE* file_;
  treeInstance& tr_;
  std::mt19937& random_;
  int partCount_ = 0;  // groups so far
};

// Makes room for another child of a node that has two already: a new node takes one of them and the
// new child. Returns the record for the child.
nodeptr GroupingReader::FurtherChild(nodeptr side, nodeptr otherSide, int group) {
  const nodeptr node = TakeInnerNode(file_, tr_);
  // The same group as the node it splits, so NoteGroups takes the branch between them for no
  // border.
  tr_.constraintGroup[node->number] = group;
  const nodeptr place = random_() % 2 == 0 ? side : otherSide;
  // Saved first, since joining `node` to `place` overwrites the neighbour. From (a,b) with c to
  // come this gives ((a,c),b) or (a,(b,c)).
  const nodeptr child = place->back;
  hookupDefault(node, place, tr_.numBranches);
  hookupDefault(node->next, child, tr_.numBranches);
  return node->next->next;
}

// After a subtree: goes up through all groups that end here. Whether one is left that goes on.
bool GroupingReader::CloseGroups(std::vector<OpenGroup>& open) {
  while (!open.empty()) {
    OpenGroup& closed = open.back();
    ++closed.children;
    // A bracket with one child goes on in any case: the caller then demands a comma, so (t1) is
    // refused.
    if (closed.children < 2 || treePeekCh(file_) == ',') return true;
    if (treePeekCh(file_) != ')') Refuse("Missing /) in treeReadLenMULT\n");
    treeGetCh(file_);
    treeFlushLabel(file_);
    treeFlushLen(file_);
    // A node gets its parent when its bracket closes, before the outer group counts it as a child.
    // So FurtherChild finds both children in place.
    hookupDefault(closed.parent, closed.node, tr_.numBranches);
    open.pop_back();
  }
  return false;
}

void GroupingReader::ReadSubtree(nodeptr parent) {
  std::vector<OpenGroup> open;
  while (true) {
    const int group = open.empty() ? 0 : open.back().group;
    if (treePeekCh(file_) == '(') {
      treeGetCh(file_);
      const nodeptr node = TakeInnerNode(file_, tr_);
      // Numbers count the opening brackets from 1, as 0 stands for the top; an inner group has a
      // higher one than those around it.
      tr_.constraintGroup[node->number] = ++partCount_;
      open.push_back({.parent = parent, .node = node, .group = partCount_});
      parent = node->next;
      continue;
    }
    const nodeptr tip = treeFindTipName(file_, tr_);
    treeFlushLen(file_);
    tr_.constraintGroup[tip->number] = group;
    ++tr_.ntips;
    hookupDefault(parent, tip, tr_.numBranches);

    if (!CloseGroups(open)) return;
    treeNeedCh(file_, ',', "in");
    const OpenGroup& next = open.back();
    const nodeptr second = next.node->next->next;
    parent = next.children == 1 ? second : FurtherChild(next.node->next, second, next.group);
  }
}

void GroupingReader::ReadTop(nodeptr top) {
  ReadSubtree(top);
  treeNeedCh(file_, ',', "in");
  ReadSubtree(top->next);
  if (tr_.rooted) return;
  if (treePeekCh(file_) != ',') {
    tr_.rooted = true;
    return;
  }
  treeGetCh(file_);
  ReadSubtree(top->next->next);
  while (treePeekCh(file_) == ',') {
    treeGetCh(file_);
    // The new node shares out what hangs on the second or third record of the top; the first child
    // stays where it is.
    ReadSubtree(FurtherChild(top->next->next, top->next, 0));
  }
  if (treePeekCh(file_) != ')') Refuse("Missing /) in treeReadLenMULT\n");
}

void GroupingReader::Read() {
  ClearTree(tr_);
  tr_.grouped = true;
  tr_.constraintGroup.assign(tr_.nodep.size(), -1);
  if (!treeFindStart(file_)) Refuse("ERROR: Expecting a tree; found the end of the file\n");

  const nodeptr top = TakeInnerNode(file_, tr_);
  tr_.constraintGroup[top->number] = 0;
  ReadTop(top);
  treeFinish(file_);
  tr_.start =
      tr_.rooted ? uprootTree(tr_, top->next->next, false, true) : findAnyTip(top, tr_.mxtips);
}

}  // namespace

void treeReadLenMULT(std::FILE* file, treeInstance& tr, std::mt19937& random) {
  GroupingReader(file, tr, random).Read();
  NoteGroups(tr);
}

}  // namespace tarpan
