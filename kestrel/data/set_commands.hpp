#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The charset and taxset commands.
Status DoCharsetParm(std::string_view parmName, const std::string& tkn);
Status DoCharset();
Status DoTaxasetParm(std::string_view parmName, const std::string& tkn);
Status DoTaxaset();

}  // namespace kestrel
