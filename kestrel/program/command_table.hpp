#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

void SetUpParms();  // lends the command tables to the parser

}  // namespace kestrel
