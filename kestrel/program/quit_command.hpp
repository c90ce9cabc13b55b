#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The quit command.
Status DoQuit();

}  // namespace kestrel
