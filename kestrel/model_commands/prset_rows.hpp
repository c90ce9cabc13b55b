#pragma once

#include <string_view>

#include "kestrel/model_commands/option_walk.hpp"

namespace kestrel {

// The option of prset with this name whose value is a keyword, with or without numbers. Null for
// those with a grammar of their own.
const ModelOption* FindPriorOption(std::string_view name);

}  // namespace kestrel
