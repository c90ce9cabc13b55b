#pragma once

#include <memory>

#include "kestrel/likelihood/division_engine.hpp"

namespace kestrel {

// Has the BEAGLE library compute a division. None after a message when it can't: the program's own
// kernels then do.
std::unique_ptr<DivisionEngine> MakeBeagleEngine(int division);

}  // namespace kestrel
