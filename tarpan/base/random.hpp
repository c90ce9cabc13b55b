#pragma once

#include <cstdint>

namespace tarpan {

// The next number of a multiplicative generator, from 0 up to but not including 1. A seed of 0
// stays 0, and multiples of 2^30 give one number for ever: the options refuse these.
double randum(std::int64_t& seed);

}  // namespace tarpan
