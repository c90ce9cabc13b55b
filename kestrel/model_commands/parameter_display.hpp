#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The showparams and showmcmctrees commands.
Status DoShowParams();
Status DoShowMcmcTrees();
void ShowParameters(bool showStartVals, bool showMoves, bool showNotUsed);

}  // namespace kestrel
