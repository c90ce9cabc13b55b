/*
 * Formats lines of a display and picks the chains to describe, leaving out those that agree with
 * one already shown.
 */
#include "kestrel/model_commands/display_lines.hpp"

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

using common::Format;

std::string Line(const std::string& label, const std::string& text) {
  return Format("%s%-25s%s\n", settings.spacer, label.c_str(), text.c_str());
}

std::vector<ShownChain> ChainsToShow(const SameChains& same, Merging merging) {
  const int numRuns = chainParams.numRuns;
  const int numChains = chainParams.numChains;
  bool runsAgree = YES;
  // Later runs are compared with the first, chain by chain: with 4 chains, chain 6 against chain
  // 2.
  for (int chain = numChains; chain < numRuns * numChains; ++chain) {
    runsAgree = runsAgree && same(chain, chain % numChains);
  }
  std::vector<ShownChain> shown;
  for (int run = 0; run < numRuns; ++run) {
    if (run > 0 && runsAgree && merging != Merging::kNothing) break;
    const int first = run * numChains;
    // Starts as false where chains must stay apart, which the loop below can't undo; a single
    // chain has nothing to differ from and needs no name.
    bool chainsAgree = numChains == 1 || merging == Merging::kRunsAndChains;
    for (int c = 1; c < numChains; ++c) chainsAgree = chainsAgree && same(first + c, first);
    for (int c = 0; c < (chainsAgree ? 1 : numChains); ++c) {
      std::string name;
      if (!runsAgree) name = Format("run %d", run + 1);
      if (!chainsAgree) name += Format("%schain %d", runsAgree ? "" : ", ", c + 1);
      shown.push_back({first + c, name.empty() ? "" : "[" + name + "]"});
    }
  }
  return shown;
}

}  // namespace kestrel
