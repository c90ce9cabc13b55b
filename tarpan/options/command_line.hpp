#pragma once

#include <span>
#include <string>

#include "tarpan/records/settings.hpp"

namespace tarpan {

// Reads the options into both records and into `runFiles`, and refuses all that can be found wrong
// before a file is read. `arguments` come after the program's name. `threaded`: whether the program
// is the one that heeds -T.
void get_args(std::span<const std::string> arguments, bool threaded, analysisDef& adef,
              treeOptions& options);

}  // namespace tarpan
