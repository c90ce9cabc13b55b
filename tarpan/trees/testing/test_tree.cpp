/*
 * Sets up small trees for tests. The constructor fills in the names and builds the records, Read
 * or MakeRandom then links them to a tree, and only after that can Text or KeepsGroups walk it
 * from `start`.
 */
#include "tarpan/trees/testing/test_tree.hpp"

#include <algorithm>

#include "tarpan/base/files.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

std::vector<std::string> NumberedNames(int count) {
  std::vector<std::string> names;
  for (int i = 1; i <= count; ++i) names.push_back("t" + std::to_string(i));
  return names;
}

}  // namespace

TestTree::TestTree(const std::vector<std::string>& names) {
  tr.taxonNames.emplace_back();
  for (const std::string& name : names) {
    tr.taxonNameTable.emplace(name, static_cast<int>(tr.taxonNames.size()));
    tr.taxonNames.push_back(name);
  }
  tr.mxtips = tr.rdta.numsp = static_cast<int>(names.size());
  tr.fracchange = 1.0;
  buildNodeRecords(tr);
}

TestTree::TestTree(int taxonCount) : TestTree(NumberedNames(taxonCount)) {}

void TestTree::Read(const std::string& newick) {
  // A copy, since fmemopen wants memory that isn't const. It is declared before the file and so
  // outlives it.
  std::string text = newick;
  const File file(fmemopen(text.data(), text.size(), "r"));
  ReadTree(file.get(), tr, false, false);
}

void TestTree::MakeRandom(int seed) {
  // The seed in `adef` is the one that gets checked, the one in `tr` is drawn from.
  tr.parsimonySeed = adef.parsimonySeed = seed;
  makeRandomTree(tr, adef);
}

std::string TestTree::Text() const { return Tree2String(tr, tr.start->back); }

bool KeepsGroups(const treeInstance& tr, const std::set<int>& taxa,
                 const std::vector<std::set<int>>& groups) {
  std::set<std::set<int>> sides;
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    // A group may lie at either end of a branch. Only members of `taxa` are collected, so other
    // taxa among a group don't break it.
    for (const nodeptr end : {p, p->back}) {
      std::set<int> side;
      VisitBehind(end, [&](nodeptr node) {
        if (taxa.contains(node->number)) side.insert(node->number);
        return false;
      });
      sides.insert(side);
    }
  }
  return std::ranges::all_of(groups, [&](const auto& group) { return sides.contains(group); });
}

}  // namespace tarpan
