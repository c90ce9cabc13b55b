#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The showmodel command.
Status DoShowModel();
void ShowModel();  // the mcmc command prints it too

}  // namespace kestrel
