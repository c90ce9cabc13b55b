#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Rates of the mixed rate matrix and their grouping.
void Move_Revmat_SplitMerge1(Try& attempt);
void Move_Revmat_SplitMerge2(Try& attempt);
void Move_Revmat_DirMix(Try& attempt);

}  // namespace kestrel
