#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Omegas of codon models and the frequencies of their classes.
void Move_Omega(Try& attempt);
void Move_Omega_M(Try& attempt);
void Move_OmegaPur(Try& attempt);
void Move_OmegaPos(Try& attempt);
void Move_OmegaM3(Try& attempt);
void Move_OmegaCat(Try& attempt);
void Move_OmegaBeta_M(Try& attempt);
void Move_OmegaGamma_M(Try& attempt);

}  // namespace kestrel
