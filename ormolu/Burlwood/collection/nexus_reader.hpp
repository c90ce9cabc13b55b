#pragma once

#include <functional>
#include <istream>
#include <string>

#include <ncl/nxstaxablock.h>

#include "ormolu/treesblock/trees_block.hpp"

namespace ormolu {

// Fills two blocks from a NEXUS file. False when a block of it is damaged; `log` gets a line then.
bool ReadBlocks(std::istream& f, const std::function<void(const std::string&)>& log,
                TaxaBlock& taxa, TreesBlock& trees);

}  // namespace ormolu
