/*
 * Builds consensus trees from the splits of a set of trees. SelectSplits picks splits by how many
 * trees have them, or leaves that to mre, which goes from the best supported down and keeps what
 * still fits. computeConsensusOnly puts the chosen ones into a GroupTree and writes that as Newick
 * text with the support of each group. Groups are numbered from mxtips + 1 in the order they are
 * added, and the labels have to be in the same order.
 */
#include "tarpan/treesets/consensus.hpp"

#include <algorithm>
#include <array>
#include <cassert>
#include <numeric>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_tokens.hpp"
#include "tarpan/treesets/group_tree.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {
namespace {

struct ConsensusKind {
  const char* name;
  const char* file;
};
// By `consensusType`.
constexpr std::array<ConsensusKind, 3> kConsensusKinds = {{
    {"Majority Rule", "MajorityRuleConsensusTree"},
    {"extended Majority Rule", "MajorityRuleExtendedConsensusTree"},
    {"strict", "StrictConsensusTree"},
}};
constexpr int kExtendedMajorityRule = 1, kStrict = 2;

// All splits, the best supported first.
std::vector<int> BySupport(std::span<const int> supports) {
  const int highest = supports.empty() ? 0 : *std::ranges::max_element(supports);
  // A counting sort, in which equal supports keep their order. Supports 2, 5, 2 give places from 0
  // for support 5 and from 1 for support 2, so the order is 1, 0, 2.
  std::vector<int> ends(highest + 2);
  for (const int support : supports) ++ends[highest - support + 1];
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  std::vector<int> order(supports.size());
  for (int split = 0; split < static_cast<int>(supports.size()); ++split) {
    order[ends[highest - supports[split]]++] = split;
  }
  return order;
}

std::vector<int> SelectSplits(const TreeSet& set, std::span<const int> supports, int mxtips,
                              int consensusType) {
  if (consensusType == kExtendedMajorityRule) return mre(set.splits, supports, mxtips, false);
  // Strict asks for all trees, majority for more than half: of 4 trees 3 are needed, of 5 also 3.
  const int below = consensusType == kStrict ? set.Size() - 1 : set.Size() / 2;
  std::vector<int> selected;
  for (int split = 0; split < set.splits.entryCount(); ++split) {
    if (supports[split] > below) selected.push_back(split);
  }
  return selected;
}

// The children of each node: taxa first, then groups, the largest first.
std::vector<std::vector<int>> ListChildren(const GroupTree& tree, int mxtips) {
  const std::span<const int> parents = tree.Parents();
  std::vector<std::vector<int>> children(parents.size());
  // Taxon 1 is missing here because Write puts it in front of everything else.
  for (int taxon = 2; taxon <= mxtips; ++taxon) children[parents[taxon]].push_back(taxon);
  std::vector<int> groups(parents.size() - mxtips - 1);
  std::iota(groups.begin(), groups.end(), mxtips + 1);
  std::ranges::stable_sort(groups, std::greater(), [&](int group) { return tree.Sizes()[group]; });
  for (const int group : groups) children[parents[group]].push_back(group);
  return children;
}

// Newick text of the tree. `labels` come behind the brackets of each group.
std::string Write(const treeInstance& tr, const GroupTree& tree,
                  std::span<const std::string> labels) {
  const std::vector<std::vector<int>> children = ListChildren(tree, tr.mxtips);
  struct OpenGroup {
    int node;
    std::size_t next = 0;  // of its children
  };
  std::vector<OpenGroup> open = {{0}};
  std::string text = "(" + QuotedName(tr.taxonNames[1]) + ",";
  while (true) {
    OpenGroup& group = open.back();
    if (group.next == children[group.node].size()) {
      text += ')';
      if (open.size() == 1) return text + ";\n";
      text += labels[group.node - tr.mxtips - 1];
      open.pop_back();
      continue;
    }
    if (group.next > 0) text += ',';
    // The index moves on before push_back below, which can move the elements and leave `group`
    // dangling.
    const int child = children[group.node][group.next++];
    if (child <= tr.mxtips) {
      text += QuotedName(tr.taxonNames[child]);
    } else {
      text += '(';
      open.push_back({child});
    }
  }
}

}  // namespace

std::vector<int> mre(const bipartitionHashTable& h, std::span<const int> supports, int mxtips,
                     bool ignore) {
  std::vector<int> selected;
  GroupTree tree(mxtips);
  for (const int split : BySupport(supports)) {
    // An unrooted binary tree of n taxa has n - 3 inner branches, 3 for 6 taxa; nothing more can
    // fit.
    if (static_cast<int>(selected.size()) == mxtips - 3) break;
    // With `ignore` the tree isn't even asked and stays empty.
    if (ignore || tree.Add(h.Taxa(split))) selected.push_back(split);
  }
  return selected;
}

void computeConsensusOnly(treeInstance& tr, const std::string& treeSetFileName,
                          const analysisDef& adef) {
  const TreeSet set = ReadTreeSet(tr, treeSetFileName, adef);
  const std::vector<int> supports = set.Supports();
  GroupTree tree(tr.mxtips);
  std::vector<std::string> labels;
  for (const int split : SelectSplits(set, supports, tr.mxtips, tr.consensusType)) {
    const bool fits = tree.Add(set.splits.Taxa(split));
    // Splits that are each in more than half of the trees share a tree pairwise and so fit; those
    // from mre were tried in the same order before.
    assert(fits);
    labels.push_back(common::Format(":1.0[%d]", Percent(supports[split], set.Size())));
  }
  const ConsensusKind& kind = kConsensusKinds[tr.consensusType];
  const std::string path = ResultPath(kind.file);
  WriteWhole(path, Write(tr, tree, labels));
  printBothOpen("Tarpan %s consensus tree written to file: %s\n", kind.name, path.c_str());
}

}  // namespace tarpan
