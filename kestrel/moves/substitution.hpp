#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Parameters of the substitution model, and of rates over sites, divisions and genes.
void Move_Tratio_Dir(Try& attempt);
void Move_Revmat_Dir(Try& attempt);
void Move_Revmat_Slider(Try& attempt);
void Move_Statefreqs(Try& attempt);
void Move_Statefreqs_Slider(Try& attempt);
void Move_StatefreqsSymDirMultistate(Try& attempt);
void Move_Beta(Try& attempt);
void Move_GammaShape_M(Try& attempt);
void Move_Pinvar(Try& attempt);
void Move_Adgamma(Try& attempt);
void Move_SwitchRate(Try& attempt);
void Move_SwitchRate_M(Try& attempt);
void Move_RateMult_Dir(Try& attempt);
void Move_RateMult_Slider(Try& attempt);
void Move_GeneRate_Dir(Try& attempt);
void Move_Aamodel(Try& attempt);

}  // namespace kestrel
