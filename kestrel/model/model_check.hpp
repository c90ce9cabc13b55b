#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// What must be right before a run: calibrations, clock rates and species trees that fit together.
// ERROR after a message, or when the user doesn't want to go on after a warning.
Status CheckModel();

}  // namespace kestrel
