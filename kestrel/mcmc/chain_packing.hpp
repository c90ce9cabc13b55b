#pragma once

#include <string>
#include <string_view>

namespace kestrel {

// A chain on its way to another process that runs the same analysis. It travels whole and exact.

std::string PackState(int slot);                      // the current copy of the slot's state
void UnpackState(std::string_view packed, int slot);  // into copy 0, which becomes the current one
std::string PackMoves(int chainId);                   // statistics and tuning of the proposals
void UnpackMoves(std::string_view packed, int chainId);

}  // namespace kestrel
