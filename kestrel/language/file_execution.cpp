/*
 * Runs the commands of a file line by line, also when one file executes another. The caller's
 * execution record, parser and message prefix are saved, the file gets fresh ones, and the old
 * ones come back once it ends, whether it succeeded or not. Each line that isn't empty is checked
 * for characters and then parsed, and an unfinished command stays in the parser until the next
 * line. The processes compare their results after each of these steps, so that they stop at the
 * same point.
 */
#include "kestrel/language/file_execution.hpp"

#include <array>
#include <cstdio>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/character_check.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

constexpr int kUsualLineSize = 99899;
constexpr int kMostOpenFiles = 100;

// An error on one process is an error on all of them.
Status Agree(Status status) {
  // All processes must get here in the same order, since their counts are added up. An error on
  // one outranks a request to quit on another.
  std::array<int, 2> counts = {status == ERROR ? 1 : 0, status == QUIT_REQUESTED ? 1 : 0};
  SumToAll(counts);
  if (counts[0] > 0) return Refuse("There was an error on at least one processor\n");
  return counts[1] > 0 ? QUIT_REQUESTED : NO_ERROR;
}

File OpenCommandFile(const std::string& name) {
  File file = OpenBinaryFileR(name);
  if (!file) return file;
  // Indexed by the result of LineTermType, so the order must match its values.
  static constexpr std::array<const char*, 3> kSystems = {"UNIX", "Macintosh", "DOS"};
  PrintMessage("%s line termination\n", kSystems[LineTermType(file.get())]);
  std::fseek(file.get(), 0, SEEK_END);
  execution.mostEntries = std::ftell(file.get());
  const int longest = LongestLine(file.get());
  PrintMessage("Longest line length = %d\n", longest);
  const int size = longest + 50;
  if (size > kUsualLineSize) {
    PrintMessage("The longest line of the file %s\n", name.c_str());
    PrintMessage("contains at least one line with %d characters.\n", size);
  }
  return file;
}

// Reads up to a LF, a CR or the end of the file and returns that character. So a CR LF ends two
// lines, the second one empty.
int ReadUpToLineEnd(std::FILE* file, std::string& line) {
  line.clear();
  int c = getc_unlocked(file);
  // A last line without a line end isn't lost: its text is in `line` when EOF is returned, and
  // ExecuteLines runs it before its loop stops.
  for (; c != '\n' && c != '\r' && c != EOF; c = getc_unlocked(file)) line += static_cast<char>(c);
  return c;
}

// What the last lines of a file may leave open.
Status EndFile(std::FILE* file, const std::string& name) {
  PrintMessage("Reached end of file\n");
  // A failed read also returns EOF, so it must be ruled out before the text is taken for complete.
  if (std::ferror(file) != 0) return Refuse("Could not read file \"%s\"\n", name.c_str());
  // ExecuteAndReport prints the message for this case.
  if (parser.inComment) return ERROR;
  if (parser.atFileStart && execution.hasUnknownText) {
    return Refuse("No command could be read: the file must be plain text (ASCII or UTF-8)\n");
  }
  if (execution.inForeignBlock) {
    PrintMessage("The last block was skipped up to the end of the file\n");
    return NO_ERROR;
  }
  if (parser.expecting == Expecting(TOKEN_COMMAND)) return NO_ERROR;
  // Nothing but the ';' can follow, as after "end".
  if (parser.expecting == Expecting(TOKEN_SEMICOLON)) return ParseCommand(";");
  return Refuse("The file ends in the middle of command \"%s\"\n", parser.commandPtr->name);
}

Status ExecuteLine(const std::string& line) {
  parser.foundNewLine = YES;
  // The whole line is checked first, so a bad character near its end keeps the commands before it
  // on that line from running.
  const Status status = Agree(CheckStringValidity(line));
  return status == NO_ERROR ? Agree(ParseCommand(line)) : status;
}

Status ExecuteLines(std::FILE* file, const std::string& name, int& lineNumber) {
  PrintMessage("Parsing file\n");
  std::string line;
  for (int end = 0; end != EOF;) {
    end = ReadUpToLineEnd(file, line);
    ++lineNumber;
    if (line.empty()) continue;
    const Status status = ExecuteLine(line);
    if (status != NO_ERROR) return status;
  }
  return Agree(EndFile(file, name));
}

Status ExecuteAndReport(const std::string& name) {
  File file = OpenCommandFile(name);
  // A file that opens on some processes only is an error for all of them, before a line is read.
  if (Agree(file ? NO_ERROR : ERROR) != NO_ERROR) return ERROR;
  int lineNumber = 0;
  const Status status = ExecuteLines(file.get(), name, lineNumber);
  if (status != ERROR) return status;
  if (parser.inComment) PrintMessage("ERROR: Reached end of file while in comment.\n");
  // This needs the file's own parser, which ExecuteFile replaces with the caller's after the
  // return.
  PrintMessage("The error occurred when reading char. %d on line %d\n", parser.position,
               lineNumber);
  return Refuse("   in the file '%s'\n", name.c_str());
}

}  // namespace

Status DoExecuteParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (CheckNameLength(tkn) != NO_ERROR) return ERROR;
  execution.nextFileName = tkn;
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  return NO_ERROR;
}

Status DoExecute() {
  // ExecuteFile takes the name by reference and resets `execution`, so the field itself would be
  // emptied while still in use.
  const std::string name = execution.nextFileName;  // the file has a record of its own
  return ExecuteFile(name);
}

Status ExecuteFile(const std::string& name) {
  const Execution caller = execution;
  const Parser callersParser = parser;
  const char* const callersSpacer = settings.spacer;
  const bool isNested = caller.numOpenExeFiles > 0;
  // This comes before any state is changed, so the early return has nothing to restore.
  if (caller.numOpenExeFiles == kMostOpenFiles) {
    return Refuse("Too many files execute each other, the last one \"%s\"\n", name.c_str());
  }
  if (isNested) {
    KestrelPrint("\n%s   Executing file \"%s\"...\n\n", settings.spacer, name.c_str());
  } else {
    PrintMessage("Executing file \"%s\"\n", name.c_str());
  }

  settings.spacer = "";
  execution = {};
  execution.inputFileName = name;
  execution.numOpenExeFiles = caller.numOpenExeFiles + 1;
  parser = {};
  parser.commandPtr = callersParser.commandPtr;
  parser.atFileStart = YES;
  const Status status = ExecuteAndReport(name);

  // The flag belongs to the file's own record and must be read before the caller's record returns.
  if (execution.inTreesBlock) ResetTranslateTable();
  settings.spacer = callersSpacer;
  parser = callersParser;
  execution = caller;
  if (!isNested) {
    // The restored record has the name from before this file. After an outermost file its own name
    // is kept, because output files are named after it.
    execution.inputFileName = name;
  } else if (status != QUIT_REQUESTED) {
    KestrelPrint("\n   Returning execution to calling file ...\n\n");
  }
  return status;
}

}  // namespace kestrel
