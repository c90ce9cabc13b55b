#pragma once

#include <string>
#include <vector>

namespace kestrel {

// What an analysis is made of, as "name: value": everything that decides which distribution its
// samples come from. Settings without effect don't show. Checkpoints keep these notes, so that no
// run is continued with other settings.
std::vector<std::string> DescribeAnalysis();

// The note that summaries of a stepping-stone run look for.
inline constexpr const char* kFirstStepNote =
    "number of generations before the first step (ngen, burninss)";

}  // namespace kestrel
