#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The showmoves command.
Status DoShowmovesParm(std::string_view parmName, const std::string& tkn);
Status DoShowMoves();

}  // namespace kestrel
