#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Rearrangements around one interior branch of an unrooted tree.
void Move_NNI(Try& attempt);
void Move_NNI_Hetero(Try& attempt);
void Move_Local(Try& attempt);

}  // namespace kestrel
