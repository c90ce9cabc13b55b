#pragma once

#include <cstdint>
#include <span>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// A state is written with `step` characters.
void Copy_One_State(const char* from, char* to, int step);
bool Compare_Two_States(const char* a, const char* b, int step);

// Whether all taxa can share a state in a pattern.
bool Is_Invar(int pattern, Alphabet_Code alphabet, const Compressed_Align& data);

// The first state whose entry is positive, or -1. The entries of the states start at `offset`.
int Get_State_From_P_Lk(std::span<const double> vector, int offset, const Phylo_Tree& tree);

// Draws a state by its probability.
int Pick_State(std::span<const double> probabilities);

// The letter of a state. Numbers beyond the last state start again with the first.
char Reciproc_Assign_State(int code, Alphabet_Code alphabet);

// The state of a set that holds one state; the run ends for any other.
int Get_State_From_Ui(std::int32_t bits, Alphabet_Code alphabet);

}  // namespace sorrel
