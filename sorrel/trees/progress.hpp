#pragma once

#include <cstdio>
#include <ctime>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

inline constexpr const char* kVersion = "v3.0";
inline constexpr const char* kTitle = "Maximum-likelihood phylogenies of DNA and protein sequences";
inline constexpr const char* kMakers = "The makers of the Quillon workbench";

// Progress lines with the seconds since the analysis of the tree began.
void Print_Lk(Phylo_Tree& tree, const char* label);
void Print_Pars(Phylo_Tree& tree);
void Print_Lk_And_Pars(Phylo_Tree& tree);

void Print_Banner(std::FILE* stream);
void Print_Banner_Small(std::FILE* stream);
void Print_Data_Set_Number(const Run_Options& options, std::FILE* stream);

void Print_Time_Info(std::time_t t_beg, std::time_t t_end);

// Says how much memory the analysis needs, and asks whether it may be very much.
void Check_Memory_Amount(const Phylo_Tree& tree);

}  // namespace sorrel
