#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The plot command.
Status DoPlotParm(std::string_view parmName, const std::string& tkn);
Status DoPlot();

}  // namespace kestrel
