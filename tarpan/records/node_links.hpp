#pragma once

#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

inline bool isTip(int number, int mxtips) { return number <= mxtips; }

// Joins two records by a branch with these values.
void hookup(nodeptr p, nodeptr q, std::span<const double> z);
void hookupDefault(nodeptr p, nodeptr q, int numBranches);

// Turns the vector of an inner node towards p: only the flag, nothing is computed.
void getxnode(nodeptr p);
void getxsnode(nodeptr p, int model);

}  // namespace tarpan
