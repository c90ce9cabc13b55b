#include "kestrel/mcmc/chain_distribution.hpp"

#include <algorithm>
#include <numeric>
#include <vector>

#include "kestrel/base/processes.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

// Calls `action` with every table that has rows for the chains.
template <class Action>
void ForEachTable(Action action) {
  action(chainStates.paramValues);
  action(chainStates.intValues);
  action(chainStates.stdStateFreqs);
  action(chainStates.mcmcTree);
  action(chainStates.cppEvents);
}

}  // namespace

ChainBlock BlockOf(int process) {
  const int base = chainStates.numGlobalChains / processes.num_procs;
  const int extra = chainStates.numGlobalChains % processes.num_procs;
  return {process * base + std::min(process, extra), base + (process < extra ? 1 : 0)};
}

void SetChainIds() {
  const ChainBlock block = BlockOf(processes.proc_id);
  chainStates.numLocalChains = block.count;
  chainStates.chainId.resize(block.count);
  std::iota(chainStates.chainId.begin(), chainStates.chainId.end(), block.first);
}

void ResetChainIds() {
  std::vector<int> slots(chainStates.chainId.size());  // [chain]
  for (int slot = 0; slot < static_cast<int>(slots.size()); ++slot) {
    slots[chainStates.chainId[slot]] = slot;
  }
  const std::vector<int> states = chainStates.state;
  ForEachTable([&](auto& table) { table.Rearrange(slots); });
  for (int chain = 0; chain < static_cast<int>(slots.size()); ++chain) {
    if (states[slots[chain]] == 0) continue;
    ForEachTable(
        [&](auto& table) { std::ranges::swap_ranges(table.Row(chain, 0), table.Row(chain, 1)); });
  }
  std::ranges::fill(chainStates.state, 0);
  SetChainIds();
}

}  // namespace kestrel
