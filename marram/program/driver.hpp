#pragma once

#include <string>
#include <vector>

namespace marram {

// Does what the arguments ask for; the first one is the program's own name. The result is the exit
// status: 0, or 1 when anything that was asked for could not be done.
int RunMarram(const std::vector<std::string>& arguments);

}  // namespace marram
