#pragma once

#include <string>

#include "kestrel/moves/running_chain.hpp"

namespace kestrel {

// What is wrong after a try, "" for nothing: whether the kept prior and likelihood are those of the
// state computed from nothing, whether trees are whole and consistent, and whether both copies of
// the state are equal but for what the try noted.
std::string CheckBooks(const RunningChain& chain, Outcome outcome);

}  // namespace kestrel
