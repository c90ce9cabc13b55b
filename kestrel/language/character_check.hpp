#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// ERROR when a character outside comments and skipped blocks isn't allowed in commands. Tells which
// one, unless no command was ever read.
Status CheckStringValidity(std::string_view text);

}  // namespace kestrel
