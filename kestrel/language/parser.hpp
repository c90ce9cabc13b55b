#pragma once

#include <span>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/language/tokens.hpp"

namespace kestrel {

// Where the parser stands. Handlers set `expecting` to the mask of the token types that may follow.
struct Parser {
  int expecting = Expecting(TOKEN_COMMAND);
  const CommandEntry* commandPtr = nullptr;   // of the command being parsed, or the last one
  const ParamTableEntry* paramPtr = nullptr;  // of its current parameter
  bool inValidCommand = NO;                   // YES until the first parameter's handler has seen it

  bool readWord = NO;     // the next token is one whole word, or a text between double quotes
  bool readComment = NO;  // the handler wants to see '[' and ']'
  bool inComment = NO;
  int numComments = 0;  // depth of nested comments

  // First tokens: the parser clears foundFirst and sets isFirstMatrixRead when a command starts
  // whose tokens all go to one handler. foundNewLine is set before each line of a file.
  bool foundFirst = NO;
  bool isFirstMatrixRead = YES;
  bool foundNewLine = NO;

  bool atFileStart = NO;  // no command of the file has been found
  int position = 0;       // of the last token in its line, from 1
};
inline Parser parser;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Parses a line or several; a command may go on in the next call. A handler may call it again.
Status ParseCommand(const std::string& text);

// The one row whose name starts so; `matches` says how many do. They set commandPtr and paramPtr.
Status FindValidCommand(std::string_view word, int& matches);
Status FindValidParam(std::string_view word, int& matches);

enum SameResult { kDifferent = 0, kEqual = 1, kPrefix = 2 };
SameResult IsSame(std::string_view a, std::string_view b);  // ignoring case

// The full value of which `value` is the only beginning, from a list separated by '|': the current
// parameter's, unless another is given. ERROR with a message when there is none.
Status IsArgValid(std::string_view value, std::string& validValue);
Status IsArgValid(std::string_view value, std::string_view allowedValues, std::string& validValue);

// Place of a name in a list, ignoring case. ERROR, and -1, when it isn't there.
Status CheckString(std::span<const std::string> list, std::string_view name, int& index);

std::string WhatVariableExp(int mask);  // names the token types of a mask

}  // namespace kestrel
