#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Trees blocks: translate and tree. The usertree command is refused.
Status DoTranslateParm(std::string_view parmName, const std::string& tkn);
Status DoTranslate();
Status DoTreeParm(std::string_view parmName, const std::string& tkn);
Status DoTree();
Status DoUserTreeParm(std::string_view parmName, const std::string& tkn);
Status DoUserTree();
Status DoShowUserTrees();

}  // namespace kestrel
