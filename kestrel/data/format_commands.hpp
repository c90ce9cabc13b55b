#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What prepares a matrix: dimensions, format and taxlabels.
Status DoDimensionsParm(std::string_view parmName, const std::string& tkn);
Status DoDimensions();
Status DoFormatParm(std::string_view parmName, const std::string& tkn);
Status DoFormat();
Status DoTaxlabelsParm(std::string_view parmName, const std::string& tkn);
Status DoTaxlabels();

}  // namespace kestrel
