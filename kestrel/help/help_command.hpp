#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The help command.
Status DoHelpParm(std::string_view parmName, const std::string& tkn);
Status DoHelp();

// The listing of all commands, and the page of one: ERROR when there is none of that name.
void PrintCommandListing();
Status GetUserHelp(std::string_view name);

}  // namespace kestrel
