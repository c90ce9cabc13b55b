#pragma once

#include <random>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Moves subtrees so that the groups of a constraint, which the tree keeps, fall apart and come
// together again, maybe in other places. Moves that keep them all the time seldom lead there.
// Counts the changes in a random part of the columns. False if they haven't all come together: then
// the tree is of no use.
bool RegroupTree(treeInstance& tr, std::mt19937& random);

// Moves subtrees to random places that the constraint allows, until hardly anything is left of the
// tree, then to where they save changes.
void ScrambleTree(treeInstance& tr, std::mt19937& random);

}  // namespace tarpan
