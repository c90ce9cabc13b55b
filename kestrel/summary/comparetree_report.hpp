#pragma once

#include <array>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/summary/sampled_trees.hpp"

namespace kestrel {

// A sampled tree as the list of its splits, by their numbers in the table, with the lengths of the
// branches that make them.
struct TreeBranch {
  int split;
  KesFlt length;
};
using TreeBranches = std::vector<TreeBranch>;  // by increasing number

// The trees of two files.
struct ComparedTrees {
  SampledTrees trees;
  SplitTable table{2};
  std::array<std::vector<TreeBranches>, 2> samples;
  int burnin = 0;  // of the second file

  void Add(const PolyTree& tree, int file);
  int NumSampled(int file) const { return static_cast<int>(samples[file].size()); }
};

struct TreeDistances {
  KesFlt rf = 0.0;        // splits that only one of the trees has
  KesFlt rfBrlens = 0.0;  // differences of branch lengths, summed over all splits
  KesFlt rfScaled = 0.0;  // the same with lengths as shares of the tree length
};
TreeDistances CalculateTreeToTreeDistance(const TreeBranches& tree1, const TreeBranches& tree2);

// Print their part of the report; the first and the third give the text for the output file.
std::string PrintSplitPairs(const ComparedTrees& compared);
void PrintBivariatePlot(const ComparedTrees& compared);
std::string PrintTreeDistances(const ComparedTrees& compared);
void PrintMeanDistances(const ComparedTrees& compared);

}  // namespace kestrel
