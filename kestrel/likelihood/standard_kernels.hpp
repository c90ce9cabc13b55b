#pragma once

#include <memory>

#include "kestrel/likelihood/division_engine.hpp"

namespace kestrel {

// Standard characters, each with its own number of states. None after a message.
std::unique_ptr<DivisionEngine> MakeStandardEngine(int division);

}  // namespace kestrel
