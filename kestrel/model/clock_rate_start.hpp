#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Brings the clock rate of a chain (copy 0) into the range that its calibrated trees allow, then
// the trees into line with it. A positive rate is one that the user asks for, 0 keeps the present
// one, and a negative one also leaves the trees alone unless the rate has to change. ERROR after a
// message.
Status UpdateClockRate(int chain, KesFlt requestedRate);

// After a run, which has changed depths and clock rate, the calibrated trees of a chain (copy 0)
// get their ages: UpdateClockRate keeps these.
void RenewAges(int chain);

// Whether a rate lies between two others, or as good as that.
bool IsRateWithin(KesFlt rate, KesFlt minRate, KesFlt maxRate);

}  // namespace kestrel
