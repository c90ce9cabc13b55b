#pragma once

#include <string>
#include <vector>

#include "kestrel/records/params.hpp"

namespace kestrel {

// What showparams says about the prior of a parameter, line by line.
std::vector<std::string> PriorLines(const Param& param);

}  // namespace kestrel
