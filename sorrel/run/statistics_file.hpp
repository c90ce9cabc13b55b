#pragma once

#include <cstdio>
#include <ctime>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Appends the report on one start to the statistics file. Data sets count from 1, starts and the
// user's trees from 0.
void Print_Fp_Out(std::FILE* stream, std::time_t t_beg, std::time_t t_end, Phylo_Tree& tree,
                  int data_set, int start, int user_tree);

// Appends the line of one bootstrap replicate, which count from 1; the first one has the header
// before it.
void Print_Fp_Out_Lines(std::FILE* stream, const Phylo_Tree& tree, int replicate);

}  // namespace sorrel
