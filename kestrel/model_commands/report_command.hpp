#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The report command.
Status DoReportParm(std::string_view parmName, const std::string& tkn);
Status DoReport();

}  // namespace kestrel
