#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Make the states of a model those of its covarion extension, one for each hidden class and
// observable state, and back. Frequencies follow; the rate matrix is the caller's.
void Switch_From_Mod_To_M4mod(Subst_Model& model);
void Switch_From_M4mod_To_Mod(Subst_Model& model);

// Puts the parameters of a nucleotide model back to where they start.
void Reset_Model_Parameters(Subst_Model& model);

}  // namespace sorrel
