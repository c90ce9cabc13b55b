#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The heat of a chain, by its position in the run: 1 for the cold one.
KesFlt Temperature(int chainId);

// Whether the heats fit the chains. ERROR after a message.
Status CheckTemperature();

}  // namespace kestrel
