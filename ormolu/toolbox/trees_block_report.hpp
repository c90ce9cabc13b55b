#pragma once

#include <ostream>
#include <string>

#include "ormolu/treesblock/trees_block.hpp"

namespace ormolu {

// Puts an underscore for every blank, and returns the text.
std::string& blanks_to_underscores(std::string& s);

// The description with quoted names in place of the numbers of its leaves.
std::string GetTranslatedTreeDescription(const TreesBlock& block, int i);

// Lists the trees of the block.
void Report(const TreesBlock& block, std::ostream& out);

}  // namespace ormolu
