#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The heat of a chain, by its position in the run: 1 for the cold one.
KesFlt Temperature(int chainId);

}  // namespace kestrel
