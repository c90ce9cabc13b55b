#pragma once

#include <span>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Gets the full name of its row and the current token: first the parameter's own name, then each
// token of a type that it admitted through parser.expecting.
using ParamHandler = Status (*)(std::string_view parmName, const std::string& tkn);
using CommandHandler = Status (*)();  // at the command's ';'

struct ParamTableEntry {
  const char* name;           // "Xxxxxxxxxx" stands for any word
  const char* allowedValues;  // each followed by '|'; empty for a free value or a row of priors.hpp
  ParamHandler handler;
};

struct CommandEntry {
  const char* name;
  CommandHandler handler;
  bool takesAllTokens;                // every token goes to the handler of its first parameter
  std::span<const short> paramIndex;  // rows of the parameter table
  int expectAfterName;                // mask of token types
  int useContext;                     // 0 at the prompt, 1 in NEXUS blocks: help lists them apart
  bool shownInHelp;
  const char* description;
};

// Lent by the program at its start.
struct CommandTables {
  std::span<const CommandEntry> commands;  // in alphabetical order
  std::span<const ParamTableEntry> paramTable;
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline CommandTables commandTables;

}  // namespace kestrel
