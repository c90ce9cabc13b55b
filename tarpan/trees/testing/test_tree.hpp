#pragma once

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

}  // namespace tarpan
