#pragma once

namespace kestrel {

// Chains lie in blocks of consecutive numbers, one block on each process. Their slots stay there
// during a run, while swaps exchange the chains that they stand for.
struct ChainBlock {
  int first = 0;
  int count = 0;
};
ChainBlock BlockOf(int process);

// Each local slot stands for its own chain.
void SetChainIds();

// All processes call these at the same time.
void RedistributeParamVals();  // chains start where process 0 has them
void ReassembleMoveInfo();     // process 0 learns how all chains use the proposals
// After a run: every process has the states of all chains, by chain number and in copy 0.
void ResetChainIds();

}  // namespace kestrel
