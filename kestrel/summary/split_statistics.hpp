#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/summary/sumt_files.hpp"
#include "kestrel/summary/tree_summary.hpp"

namespace kestrel {

// The splits that reach Minpartfreq in some run, by their number in every table: first the one of
// all taxa, then the tips, then the others by decreasing frequency.
std::vector<int> ListSplits(const TreeSummary& summary);

// "In an unrooted tree, ...", with the list of taxa.
void PrintSplitExplanation(const SampledTrees& trees);

// The key to the splits, the tables of their frequencies and of the values at their nodes, and how
// well the runs agree. The tables appear on the screen and in their files.
void PrintSplitStatistics(const TreeSummary& summary, const std::vector<int>& listed, int treeNo,
                          const SumtFiles& files);

// The sampled branch lengths of all splits that reach Brlensgeq, one column for each. ERROR after a
// message.
Status PrintBrlensToFile(const TreeSummary& summary, const std::vector<int>& listed, int treeNo);

}  // namespace kestrel
