#pragma once

#include "kestrel/model/chain_copies.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Renews what follows from a parameter's values: category rates, omega classes, frequencies of beta
// categories, the frequencies of an amino-acid model, lengths and rates of relaxed clocks. Start
// values, startvals and checkpoints call it after writing values; the run loop calls it after every
// proposal.
void RefreshDerived(const Param& param, EditableState& state);

}  // namespace kestrel
