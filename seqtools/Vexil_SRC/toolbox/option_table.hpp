#pragma once

#include <span>
#include <string>

namespace vexil {

struct VexilOption {
  std::string description;
  char optional = 'T';  // 'T', or 'F' for an option that must have a value
  char letter = ' ';
  std::string value;  // the default, replaced by the value on the command line
};

// Takes the options "-LETTERvalue" of a command line. The result is 0 after a message or the list
// of options on standard error, else 1.
int GetArgs(std::span<VexilOption> table, int argc, const char* const* argv);

}  // namespace vexil
