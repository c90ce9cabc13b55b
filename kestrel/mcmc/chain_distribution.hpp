#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Chains lie in blocks of consecutive numbers, one block on each process. Their slots stay there
// during a run, while swaps exchange the chains that they play.
struct ChainBlock {
  int first = 0;
  int count = 0;
};
ChainBlock BlockOf(int process);

// Each local slot plays its own chain.
void SetChainIds();

// Every chain's state is that of the slot with its number again, in copy 0.
void ResetChainIds();

}  // namespace kestrel
