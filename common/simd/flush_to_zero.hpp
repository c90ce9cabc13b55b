#pragma once

#ifdef __SSE2__
#include <xmmintrin.h>
#endif

namespace common {

// From now on, results of the calling thread that are too small for a normal number become 0, which
// is much faster than computing with them. Threads that it starts do the same.
inline void FlushTinyNumbersToZero() {
#ifdef __SSE2__
  _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON);
#endif
}

}  // namespace common
