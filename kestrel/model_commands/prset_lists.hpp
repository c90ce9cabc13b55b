#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Reads a token of an option's value, from the '=' on, as TakeToken does.
using ValueReader = Status (*)(const std::string& tkn);

// The reader of a prset option with a grammar of its own, null when it has none.
ValueReader FindPriorReader(std::string_view name);

// Two of them.
Status TakeTopologyToken(const std::string& tkn);
Status TakeBranchLengthToken(const std::string& tkn);

}  // namespace kestrel
