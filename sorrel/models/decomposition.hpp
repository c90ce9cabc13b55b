#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Decomposes `qmat`, which is reversible for the model's frequencies.
void DecomposeQmat(Subst_Model& model);

// The same for the family of models in which only the two kinds of transition differ from the
// transversions. `qmat` isn't needed.
void DecomposeTN93(Subst_Model& model);

}  // namespace sorrel
