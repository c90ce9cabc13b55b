#pragma once

#include <memory>

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_engine.hpp"

namespace kestrel {

// Says which divisions a report keeps from the fastest kernels. ERROR after a message when there
// are none for a division at all.
Status SetLikeFunctions();

// Makes the engines of all divisions. ERROR after a message.
Status InitChainCondLikes();

}  // namespace kestrel
