#pragma once

#include <istream>
#include <ostream>

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Parses what stands up to the next ';'. The result is that of Tree::Parse.
int Read(Tree& tree, std::istream& f);

// Writes Newick text with inner labels in quotes and without the length of the root.
void Write(const Tree& tree, std::ostream& f);

}  // namespace ormolu
