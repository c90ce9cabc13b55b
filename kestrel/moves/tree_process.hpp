#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Clock rate, and the processes that make trees and populations.
void Move_ClockRateM(Try& attempt);
void Move_Speciation(Try& attempt);
void Move_Speciation_M(Try& attempt);
void Move_Extinction(Try& attempt);
void Move_PopSizeM(Try& attempt);
void Move_Growth(Try& attempt);

}  // namespace kestrel
