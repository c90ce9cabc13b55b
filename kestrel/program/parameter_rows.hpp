#pragma once

#include <span>

#include "kestrel/language/command_tables.hpp"

namespace kestrel {

// The parameters of all commands. The command table names them by row.
std::span<const ParamTableEntry> ParameterRows();

}  // namespace kestrel
