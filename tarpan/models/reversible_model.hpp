#pragma once

#include <cstdint>
#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Makes the eigen data and the tip vectors from the exchangeabilities and frequencies. `codeSets`
// has the states of each character code. Returns the mean rate of change.
double initGeneric(EigenModel& model, std::span<const std::uint32_t> codeSets);

// Brings one partition's eigen data up to date with its exchangeabilities and frequencies, then
// `fracchange`.
void initReversibleGTR(treeInstance& tr, int model);

// The same for several partitions, shared out among the threads.
void initReversibleGTR(treeInstance& tr, std::span<const int> models);

}  // namespace tarpan
