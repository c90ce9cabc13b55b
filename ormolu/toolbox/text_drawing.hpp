#pragma once

#include <ostream>

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Draws the tree with the characters + - |. Its weights are current.
void Draw(const Tree& tree, std::ostream& f);

}  // namespace ormolu
