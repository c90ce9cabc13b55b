#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The pairs and databreaks commands.
Status DoPairsParm(std::string_view parmName, const std::string& tkn);
Status DoPairs();
Status DoBreaksParm(std::string_view parmName, const std::string& tkn);
Status DoBreaks();

}  // namespace kestrel
