#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kestrel {

// A line of the parameter and proposal displays: the label, then the text from column 25 on.
// Without a label the line belongs to the one above.
std::string Line(const std::string& label, const std::string& text);

// A chain that a display describes, and what to call it: "[run 2, chain 1]", or nothing.
struct ShownChain {
  int chain = 0;  // counted over all runs
  std::string name;
};

// Whether two chains agree in what is shown.
using SameChains = std::function<bool(int, int)>;

enum class Merging { kRunsAndChains, kRuns, kNothing };

// Runs and chains that agree are shown once, as far as they are merged at all.
std::vector<ShownChain> ChainsToShow(const SameChains& same,
                                     Merging merging = Merging::kRunsAndChains);

}  // namespace kestrel
