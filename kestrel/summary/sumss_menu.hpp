#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/summary/stepping_stone_report.hpp"

namespace kestrel {

// Offers the table with another burn-in and further plots until the user has enough, or the input
// ends. `steps.burnin` follows the answers.
Status AskForMore(const RunSamples& runs, Steps& steps);

}  // namespace kestrel
