#pragma once

#include "kestrel/records/params.hpp"

namespace kestrel {

// Renews what follows from a parameter's values: category rates, omega classes, frequencies of beta
// categories, the frequencies of an amino-acid model, rates and lengths of relaxed clocks. Whoever
// writes values calls it: start values, startvals, checkpoints, proposals.
void RefreshDerived(const Param& param, int chain, int state);

}  // namespace kestrel
