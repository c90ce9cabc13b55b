#pragma once

#include <string>

namespace kestrel {

// Names of the BEAGLE flags that are set, four in a line.
std::string BeagleFlagNames(long flags);

}  // namespace kestrel
