#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The #NEXUS line and the begin and end commands.
Status DoNexusParm(std::string_view parmName, const std::string& tkn);
Status DoBeginParm(std::string_view parmName, const std::string& tkn);
Status DoEndBlock();

}  // namespace kestrel
