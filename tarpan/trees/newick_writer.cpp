/*
 * Writes a tree as Newick text. Tree2String chooses where the outermost bracket stands: at the
 * inner node it is given, with three subtrees, or in the branch to the outgroup, with two.
 * TreeText then walks each subtree and appends names, support and lengths to one string.
 * FindOutgroup looks for a branch that cuts off exactly the outgroup; without one, the first taxon
 * of the list takes its place, with a warning.
 */
#include "tarpan/trees/newick_writer.hpp"

#include <algorithm>
#include <cassert>
#include <cstdio>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/nested_text.hpp"
#include "tarpan/trees/newick_tokens.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class TreeText {
 public:
  TreeText(const treeInstance& tr, const NewickStyle& style) : tr_(tr), style_(style) {}

  // p is the inner node beside the start tip, which comes last.
  std::string Unrooted(nodeptr p) {
    text_ = "(";
    Subtree(p->next->back);
    text_ += ',';
    Subtree(p->next->next->back);
    text_ += ',';
    Subtree(p->back);
    // The outermost bracket has no branch of its own, so computed lengths get a 0.0 there.
    return text_ + (style_.withLengths && !style_.rellTree ? "):0.0;\n" : ");\n");
  }

  // With a root in the middle of the branch at p.
  std::string Rooted(nodeptr p) {
    // Set before the subtrees are written, since Branch looks for it: both calls end with this one
    // branch, seen from its two ends, and each writes half of it.
    rootBranch_ = p;
    text_ = "(";
    Subtree(p);
    text_ += ',';
    Subtree(p->back);
    return text_ + ");\n";
  }

 private:
  void Subtree(nodeptr p);
  void Tip(nodeptr p);
  void Branch(nodeptr p);

  const treeInstance& tr_;
  NewickStyle style_;
  nodeptr rootBranch_ = nullptr;
  std::string text_;
};

void TreeText::Subtree(nodeptr p) {
  WriteNested(
      p, text_, [](nodeptr /*node*/) {},
      [&](nodeptr node) {
        if (isTip(node->number, tr_.mxtips)) Tip(node);
        Branch(node);
      });
}

void TreeText::Tip(nodeptr p) {
  text_ += style_.withNames ? QuotedName(tr_.taxonNames[p->number]) : std::to_string(p->number);
}

void TreeText::Branch(nodeptr p) {
  const bool isAsRead = style_.rellTree || style_.branchLabelSupport;
  const bool hasSupport = isAsRead || style_.printSHSupport;
  if (!hasSupport && !style_.withLengths) return;
  double length = isAsRead ? p->z[0] : getBranchLength(tr_, style_.perGene, p);
  // Only the written number is halved: 0.5 becomes 0.25 on either side of the root, and the record
  // keeps its value.
  if (rootBranch_ && (p == rootBranch_ || p == rootBranch_->back)) length *= 0.5;

  // Support belongs to a branch between two inner nodes; at a tip's branch bInf isn't looked at,
  // and the length stands alone.
  const bool isInner = !isTip(p->number, tr_.mxtips) && !isTip(p->back->number, tr_.mxtips);
  if (!hasSupport || !isInner) {
    text_ += common::Format(":%8.20f", length);
    return;
  }
  assert(p->bInf);
  text_ += style_.rellTree ? common::Format("%d:%8.20f", p->bInf->support, length)
                           : common::Format(":%8.20f[%d]", length, p->bInf->support);
}

// The record behind which the outgroup lies, all of it and nothing else, or null.
nodeptr FindOutgroup(const treeInstance& tr) {
  const std::vector<int>& outgroup = tr.outgroupNumbers;
  if (outgroup.size() == 1) return tr.nodep[outgroup.front()];
  std::vector<std::uint8_t> isOutgroup(tr.mxtips + 1);
  for (const int taxon : outgroup) isOutgroup[taxon] = true;
  // Counted from the marks, so a taxon that is listed twice counts once.
  const int size = static_cast<int>(std::ranges::count(isOutgroup, 1));
  // Place 0 is no taxon, so the search starts at 1. With all taxa in the outgroup it ends at
  // mxtips + 1, and there is none left to look from.
  const int other =
      static_cast<int>(std::find(isOutgroup.begin() + 1, isOutgroup.end(), 0) - isOutgroup.begin());
  if (other > tr.mxtips) return nullptr;

  // Seen from another taxon, the first node with the whole outgroup behind it has the fewest tips.
  struct Count {
    int tips = 0, outgroup = 0;
  };
  std::vector<Count> counts(tr.nodep.size());
  for (const nodeptr p : PostOrder(tr.nodep[other]->back)) {
    Count& count = counts[p->number];
    if (isTip(p->number, tr.mxtips)) {
      count = {1, isOutgroup[p->number]};
    } else {
      const Count& left = counts[p->next->back->number];
      const Count& right = counts[p->next->next->back->number];
      count = {left.tips + right.tips, left.outgroup + right.outgroup};
    }
    // For outgroup {2, 3} in ((A,B),C,(D,E)), seen from A, the first node with both has four tips
    // behind it, not two, so no branch fits.
    if (count.outgroup == size) return count.tips == size ? p : nullptr;
  }
  return nullptr;
}

nodeptr OutgroupOrFirst(const treeInstance& tr) {
  if (const nodeptr outgroup = FindOutgroup(tr)) return outgroup;
  const std::string warning = common::Format(
      "WARNING, outgroups are not monophyletic, using first outgroup \"%s\"\n"
      "from the list to root the tree!\n",
      tr.taxonNames[tr.outgroupNumbers.front()].c_str());
  std::fputs(warning.c_str(), stdout);
  WriteInfo("\n" + warning);
  return tr.nodep[tr.outgroupNumbers.front()];
}

}  // namespace

std::string Tree2String(const treeInstance& tr, nodeptr p, const NewickStyle& style) {
  assert(style.rellTree + style.branchLabelSupport + style.printSHSupport <= 1);
  TreeText text(tr, style);
  if (style.finalOutput && !tr.outgroupNumbers.empty()) {
    // The record found is the one with the outgroup behind it; starting from the other end of the
    // branch puts the outgroup last in the text.
    return text.Rooted(OutgroupOrFirst(tr)->back);
  }
  return text.Unrooted(p);
}

void printTreePerGene(const treeInstance& tr, const analysisDef& adef, const std::string& fileName,
                      bool append) {
  assert(adef.perGeneBranchLengths);
  for (int i = 0; i < tr.numBranches; ++i) {
    const std::string path = fileName + ".PARTITION." + std::to_string(i);
    const std::string text =
        Tree2String(tr, tr.start->back, {.withLengths = true, .finalOutput = true, .perGene = i});
    append ? AppendResult(path, text) : WriteWhole(path, text);
  }
}

}  // namespace tarpan
