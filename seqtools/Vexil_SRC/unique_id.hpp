#pragma once

#include <string>

namespace vexil {

// A new identifier of at most 31 characters: the end of the host's name, a counter and the time.
std::string uniqueID();

}  // namespace vexil
