#pragma once

#include <set>
#include <string>
#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A tree instance without data, for taxa of these names.
struct TestTree {
  explicit TestTree(const std::vector<std::string>& names);
  explicit TestTree(int taxonCount);  // t1, t2 ...

  void Read(const std::string& newick);
  void MakeRandom(int seed);
  std::string Text() const;  // names only, from `start`

  OneThread threads;
  treeInstance tr{threads};
  analysisDef adef;
};

// Whether each group is one side of a branch when the tree is reduced to these taxa.
bool KeepsGroups(const treeInstance& tr, const std::set<int>& taxa,
                 const std::vector<std::set<int>>& groups);

}  // namespace tarpan
