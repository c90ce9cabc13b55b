/*
 * Splits command text into tokens and drives the command and parameter tables with them. A command
 * name selects a table row, parameter names and values go to parameter handlers, and a ';' calls
 * the handler of the command itself. The mask parser.expecting steers this: it holds the kinds of
 * token that may come next, and a handler such as DoExecuteParm sets it for the token after its
 * own. This state is global, so a command may be spread over several calls of ParseCommand.
 */
#include "kestrel/language/parser.hpp"

#include <algorithm>
#include <array>
#include <new>
#include <stdexcept>
#include <utility>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/file_execution.hpp"

namespace kestrel {
namespace {

constexpr std::string_view kAnyWord = "Xxxxxxxxxx";

Status OutOfMemory() {
  ReportOutOfMemory();
  // The other processes may be waiting for this one in the middle of the command.
  if (processes.num_procs > 1) throw FatalError("A process has run out of memory\n");
  return ERROR;
}

// The try block covers the whole function, so a failed allocation or an impossible container size
// in a handler becomes a status. Other exceptions pass through, as does the FatalError that
// OutOfMemory throws when there are several processes.
template <class Handler, class... Arguments>
Status Call(Handler handler, const Arguments&... arguments) try {
  return handler(arguments...);
} catch (const std::bad_alloc&) {
  return OutOfMemory();
} catch (const std::length_error&) {
  return OutOfMemory();
}

// Hands the token to the current parameter. `step` is 1 for the parameter's name, 2 for what
// follows it.
Status SetParameter(const std::string& token, int step) {
  const ParamTableEntry& parameter = *parser.paramPtr;
  const Status status = Call(parameter.handler, parameter.name, token);
  // kAnyWord is a string_view, so this compares the text and not the pointers. Errors of such a
  // row get no message here, since its name is only a placeholder.
  if (status == ERROR && parameter.name != kAnyWord) {
    PrintMessage("Error when setting parameter \"%s\" (%d)\n", parameter.name, step);
  }
  return status;
}

Status StartParameter(const std::string& token) {
  // Set before the handler runs, which can then replace it with what may follow the name.
  parser.expecting = Expecting(TOKEN_PARAMETER);
  int matches = 0;
  if (FindValidParam(token, matches) == NO_ERROR) return SetParameter(token, 1);
  return matches == 0 ? Refuse("Could not find parameter \"%s\"\n", token.c_str())
                      : Refuse("Ambiguous parameter \"%s\"\n", token.c_str());
}

Status StartCommand(const std::string& token) {
  int matches = 0;
  if (FindValidCommand(token, matches) != NO_ERROR) {
    return matches == 0 ? Refuse("Could not find command \"%s\"\n", token.c_str())
                        : Refuse("Ambiguous command \"%s\"\n", token.c_str());
  }
  const CommandEntry& command = *parser.commandPtr;
  parser.expecting = command.expectAfterName;
  // From now on CheckStringValidity treats unknown characters as errors.
  parser.atFileStart = NO;
  if (command.takesAllTokens) {
    parser.isFirstMatrixRead = YES;
    parser.foundFirst = NO;
    // No parameter name is typed for such a command, so its first row is selected here and
    // HandleToken passes the expected tokens straight to it. The command therefore needs at least
    // one entry in paramIndex.
    parser.paramPtr = &commandTables.paramTable[command.paramIndex[0]];
  }
  if (command.handler == DoExecute) parser.readWord = YES;
  return NO_ERROR;
}

Status EndCommand() {
  if (parser.expecting == Expecting(TOKEN_COMMAND)) return NO_ERROR;  // an empty command
  if ((parser.expecting & Expecting(TOKEN_SEMICOLON)) == 0) {
    return Refuse("Expecting %s\n", WhatVariableExp(parser.expecting).c_str());
  }
  // Kept in local copies because a handler such as DoExecute runs other commands, which move these
  // pointers.
  const CommandEntry* const command = parser.commandPtr;
  const ParamTableEntry* const parameter = parser.paramPtr;
  const Status status = command->handler == nullptr ? NO_ERROR : Call(command->handler);
  if (status == ERROR) PrintMessage("Error in command \"%s\"\n", command->name);
  // The handler may have parsed other text.
  parser.commandPtr = command;
  parser.paramPtr = parameter;
  // Set after an error too, so the next token starts a new command.
  parser.expecting = Expecting(TOKEN_COMMAND);
  return status;
}

Status RefuseToken(const std::string& token, int position) {
  // Drops the blank that WhatVariableExp puts in front.
  const std::string expected = WhatVariableExp(parser.expecting).erase(0, 1);
  PrintMessage("Expecting '%s'\n", expected.c_str());
  const char* const command = parser.commandPtr->name;
  // Inside a file the position is left out, as ExecuteAndReport prints it together with the line.
  if (execution.numOpenExeFiles > 0) {
    return Refuse("Instead found '%s' in command '%s'\n", token.c_str(), command);
  }
  return Refuse("Instead found '%s' in command '%s' at position %d\n", token.c_str(), command,
                position);
}

Status HandleToken(const std::string& token, int tokenType, int position) {
  // Goes first because a ';' may come at any time; EndCommand decides whether it is allowed.
  if (tokenType == TOKEN_SEMICOLON) return EndCommand();
  if (parser.expecting == Expecting(TOKEN_COMMAND)) return StartCommand(token);
  if ((parser.expecting & Expecting(tokenType)) != 0) {
    // Narrowed to the one type that came, so the handler can see which of the admitted kinds it
    // got.
    parser.expecting = Expecting(tokenType);
    return SetParameter(token, 2);
  }
  // Comes after the test for expected types: where both a value and a parameter are possible, the
  // token counts as a value of the current parameter.
  if ((parser.expecting & Expecting(TOKEN_PARAMETER)) != 0) return StartParameter(token);
  return RefuseToken(token, position);
}

// Follows comments and skipped blocks, and handles what stands outside them. `next` is the
// character behind the token: comments of trees that are to be read start with '&'.
Status TakeToken(const std::string& token, int tokenType, int position, char next) {
  // Only an outermost comment can qualify; one inside a skipped comment is skipped with it.
  const bool isRead = parser.readComment && !parser.inComment && next == '&';
  if (tokenType == TOKEN_LEFTCOMMENT && !isRead) {
    parser.inComment = YES;
    ++parser.numComments;
    return NO_ERROR;
  }
  if (parser.inComment) {
    if (tokenType == TOKEN_RIGHTCOMMENT) --parser.numComments;
    // Comments nest: "[a [b] c]" takes numComments through 1, 2, 1 and 0, and only the last ']'
    // ends the skipping.
    parser.inComment = parser.numComments > 0;
    return NO_ERROR;
  }
  if (execution.inForeignBlock) {
    // Comments have been dealt with above, so an "end" inside one doesn't close the block. Only
    // the full word does, as a shortened one gives kPrefix.
    if (IsSame(token, "end") == kEqual || IsSame(token, "endblock") == kEqual) {
      execution.inForeignBlock = NO;
      settings.spacer = "";
    }
    return NO_ERROR;
  }
  // Worked out before HandleToken, because a handler may change readComment.
  const bool isStray = tokenType == TOKEN_RIGHTCOMMENT && !parser.readComment;
  const Status status = HandleToken(token, tokenType, position);
  return isStray ? Refuse("Found \"]\", without having previously found \"[\"\n") : status;
}

}  // namespace

Status ParseCommand(const std::string& text) {
  const char* cursor = text.c_str();
  const char* const end = cursor + text.size();
  std::string token;
  Status status = NO_ERROR;
  while (status == NO_ERROR) {
    while (IsWhite(*cursor) != 0) ++cursor;
    const int position = static_cast<int>(cursor - text.c_str()) + 1;
    int tokenType = 0;
    status = GetToken(token, tokenType, cursor);
    if (status == NO_ERROR && token.empty() && tokenType != TOKEN_WORD) {
      // A character that isn't known ends the command, but no comment and no skipped block.
      const bool isSkipped = parser.inComment || execution.inForeignBlock;
      // Leaving the loop here keeps NO_ERROR, so a command that isn't finished can go on in the
      // next call.
      if (cursor == end || !isSkipped) break;
      ++cursor;
    } else if (status == NO_ERROR) {
      status = TakeToken(token, tokenType, position, *cursor);
    }
    // Stored after the token was handled, since its handler may have parsed other text and moved
    // the position. It counts from 1 and marks the token's start.
    parser.position = position;
  }
  // Otherwise the request to read comments would outlive the command that failed.
  if (status == ERROR) parser.readComment = NO;
  return status;
}

Status FindValidCommand(std::string_view word, int& matches) {
  matches = 0;
  parser.commandPtr = nullptr;
  for (const CommandEntry& command : commandTables.commands) {
    if (!IsConsistentWith(word, command.name)) continue;
    ++matches;
    parser.commandPtr = &command;
    // A full name ends the search, so it wins only if no longer name that starts with it came
    // earlier. The alphabetical order of the table ensures this: "Abc" stands before "Abcd". On an
    // ambiguous word commandPtr is left at the last match, and on an unknown one it is null.
    if (word.size() == std::string_view(command.name).size()) break;
  }
  parser.inValidCommand = matches == 1;
  return matches == 1 ? NO_ERROR : ERROR;
}

Status FindValidParam(std::string_view word, int& matches) {
  matches = 0;
  if (parser.commandPtr == nullptr) return Refuse("Command pointer is NULL\n");
  for (const short row : parser.commandPtr->paramIndex) {
    const ParamTableEntry& parameter = commandTables.paramTable[row];
    const bool isAnyWord = parameter.name == kAnyWord;
    // The row for any word matches everything, so it must stand behind the named rows. A full name
    // then stops the search before reaching it, while a shortened name counts both rows and is
    // ambiguous.
    if (!isAnyWord && !IsConsistentWith(word, parameter.name)) continue;
    ++matches;
    parser.paramPtr = &parameter;
    if (!isAnyWord && word.size() == std::string_view(parameter.name).size()) break;
  }
  return matches == 1 ? NO_ERROR : ERROR;
}

SameResult IsSame(std::string_view a, std::string_view b) {
  // Tested both ways, so the shorter word may be on either side: "Sum" and "Sumt" give kPrefix.
  if (!IsConsistentWith(a, b) && !IsConsistentWith(b, a)) return kDifferent;
  return a.size() == b.size() ? kEqual : kPrefix;
}

Status IsArgValid(std::string_view value, std::string& validValue) {
  return IsArgValid(value, parser.paramPtr->allowedValues, validValue);
}

Status IsArgValid(std::string_view value, std::string_view allowedValues, std::string& validValue) {
  int matches = 0;
  while (!allowedValues.empty()) {
    const std::string_view allowed = allowedValues.substr(0, allowedValues.find('|'));
    // The minimum covers a last entry without a '|', where one character more than is left would
    // be removed.
    allowedValues.remove_prefix(std::min(allowed.size() + 1, allowedValues.size()));
    if (!IsConsistentWith(value, allowed)) continue;
    ++matches;
    // The caller gets the full spelling: with "Yes|No|", the value "Y" gives "Yes". A full match
    // doesn't end the search, so no allowed value should be the beginning of another in its list.
    validValue = allowed;
  }
  if (matches == 1) return NO_ERROR;
  const std::string text(value);
  return matches == 0 ? Refuse("No valid match for argument \"%s\"\n", text.c_str())
                      : Refuse("Argument \"%s\" is ambiguous\n", text.c_str());
}

Status CheckString(std::span<const std::string> list, std::string_view name, int& index) {
  // Names must agree in full apart from case, and the first of several equal ones is taken. No
  // message is printed, so reporting a missing name is left to the caller.
  const auto found = std::ranges::find_if(
      list, [name](const std::string& entry) { return StrCmpCaseInsensitive(entry, name) == 0; });
  index = found == list.end() ? -1 : static_cast<int>(found - list.begin());
  return index < 0 ? ERROR : NO_ERROR;
}

std::string WhatVariableExp(int mask) {
  static constexpr auto kWords = std::to_array<std::pair<int, std::string_view>>({
      {TOKEN_COMMAND, " command"}, {TOKEN_PARAMETER, " parameter"}, {TOKEN_EQUALS, " ="},
      {TOKEN_COLON, " :"},         {TOKEN_SEMICOLON, " ;"},         {TOKEN_COMMA, " ,"},
      {TOKEN_POUND, " #"},         {TOKEN_QUESTION, " ?"},          {TOKEN_DASH, " -"},
      {TOKEN_LEFTPAREN, " ("},     {TOKEN_RIGHTPAREN, " )"},        {TOKEN_LEFTCOMMENT, " ["},
      {TOKEN_RIGHTCOMMENT, " ]"},  {TOKEN_WORD, " <name>"},         {TOKEN_NUMBER, " <number>"},
      {TOKEN_NEWLINE, " return"},  {TOKEN_ASTERISK, " *"},          {TOKEN_BACKSLASH, " / or \\"},
      {TOKEN_EXCLAMATION, " !"},   {TOKEN_PERCENT, " %"},           {TOKEN_LEFTCURL, " {"},
      {TOKEN_RIGHTCURL, " }"},     {TOKEN_OTHER, " <whatever>"},    {TOKEN_UNKNOWN, " no clue"},
  });
  if (mask == 0) return " nothing";
  std::string text;
  for (const auto& [type, words] : kWords) {
    // The words follow the order of kWords: a mask of parameter and semicolon gives " parameter or
    // ;", with a blank in front.
    if ((mask & Expecting(type)) == 0) continue;
    if (!text.empty()) text += " or";
    text += words;
  }
  return text;
}

}  // namespace kestrel
