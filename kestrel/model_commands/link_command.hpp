#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The link and unlink commands share their parameters.
Status DoLinkParm(std::string_view parmName, const std::string& tkn);
Status DoLink();
Status DoUnlink();

}  // namespace kestrel
