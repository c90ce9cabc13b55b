#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Exclude and include characters, delete and restore taxa.
Status DoExcludeParm(std::string_view parmName, const std::string& tkn);
Status DoExclude();
Status DoIncludeParm(std::string_view parmName, const std::string& tkn);
Status DoInclude();
Status DoDeleteParm(std::string_view parmName, const std::string& tkn);
Status DoDelete();
Status DoRestoreParm(std::string_view parmName, const std::string& tkn);
Status DoRestore();

}  // namespace kestrel
