/*
 * Spreads the chains over the processes and moves their states and proposal records between them
 * as packed text. Each process works out from BlockOf who sends next, so all must agree on
 * numGlobalChains and make the same calls in the same order, or they wait for each other. What one
 * process shares with all goes through process 0.
 */
#include "kestrel/mcmc/chain_distribution.hpp"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/chain_packing.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

// Every process gets the text of one of them.
std::string Share(int process, std::string text) {
  if (process != 0) {
    if (process == processes.proc_id) SendTo(0, text);
    if (IsRoot()) text = ReceiveFrom(process);
  }
  Broadcast(text);
  return text;
}

}  // namespace

ChainBlock BlockOf(int process) {
  const int base = chainStates.numGlobalChains / processes.num_procs;
  // The first processes take one chain more each. With 10 chains on 4 processes, base and extra
  // are 2: the blocks start at 0, 3, 6 and 8 and hold 3, 3, 2 and 2 chains.
  const int extra = chainStates.numGlobalChains % processes.num_procs;
  return {process * base + std::min(process, extra), base + (process < extra ? 1 : 0)};
}

void SetChainIds() {
  const ChainBlock block = BlockOf(processes.proc_id);
  chainStates.numLocalChains = block.count;
  chainStates.chainId.resize(block.count);
  std::iota(chainStates.chainId.begin(), chainStates.chainId.end(), block.first);
}

void RedistributeParamVals() {
  if (processes.num_procs == 1) return;
  const ChainBlock block = BlockOf(processes.proc_id);
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    const std::string state = Share(0, IsRoot() ? PackState(chain) : "");
    const int slot = chain - block.first;
    // Process 0 already has these states in place, at slots equal to the chain numbers.
    if (!IsRoot() && slot >= 0 && slot < block.count) UnpackState(state, slot);
  }
}

void ReassembleMoveInfo() {
  if (!IsRoot()) {
    for (const int id : chainStates.chainId) {
      SendTo(0, std::to_string(id));
      SendTo(0, PackMoves(id));
    }
    return;
  }
  for (int process = 1; process < processes.num_procs; ++process) {
    for (int slot = 0; slot < BlockOf(process).count; ++slot) {
      const int id = std::stoi(ReceiveFrom(process));
      UnpackMoves(ReceiveFrom(process), id);
    }
  }
}

void ResetChainIds() {
  std::vector<std::string> states(chainStates.numGlobalChains);  // [chain]
  for (int process = 0; process < processes.num_procs; ++process) {
    const bool isHere = process == processes.proc_id;
    for (int slot = 0; slot < BlockOf(process).count; ++slot) {
      const int id =
          std::stoi(Share(process, isHere ? std::to_string(chainStates.chainId[slot]) : ""));
      states[id] = Share(process, isHere ? PackState(slot) : "");
      UnpackMoves(Share(process, isHere ? PackMoves(id) : ""), id);
    }
  }
  // Unpacking waits until all states are collected, because it overwrites slots. With the chains
  // 2, 0, 1 in slots 0 to 2, putting chain 2 into slot 2 at once would destroy chain 1. Each
  // process needs slots for all chains here.
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    UnpackState(states[chain], chain);
  }
  SetChainIds();
}

}  // namespace kestrel
