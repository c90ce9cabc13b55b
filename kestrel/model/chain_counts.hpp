#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Chains that stay keep their state, new ones get start values.
Status ChangeNumRuns(int from, int to);
Status ChangeNumChains(int from, int to);

}  // namespace kestrel
