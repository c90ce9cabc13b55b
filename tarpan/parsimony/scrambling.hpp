#pragma once

#include <random>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Moves so many subtrees to random places that the constraint allows.
void MoveAtRandom(treeInstance& tr, int moves, std::mt19937& random);

// The same until hardly anything is left of the tree. Then moves subtrees to where they save
// changes in a random part of the columns.
void ScrambleTree(treeInstance& tr, std::mt19937& random);

}  // namespace tarpan
