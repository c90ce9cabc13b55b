#include "kestrel/program/prompt_loop.hpp"

#include <cstdio>
#include <string>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/character_check.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/program/log_command.hpp"

namespace kestrel {
namespace {

void SetMode(int mode) {
  const bool isBatch = mode == NONINTERACTIVE;
  settings.mode = mode;
  settings.autoClose = isBatch;
  settings.autoOverwrite = YES;
  settings.noWarn = isBatch;
  settings.quitOnError = isBatch;
}

// The name reaches the execute command whole, whatever characters it has.
Status RunFile(const std::string& name) {
  KestrelPrint("\n");
  parser.expecting = Expecting(TOKEN_COMMAND);
  Status status = ParseCommand("execute");
  parser.readWord = NO;
  if (status == NO_ERROR) status = DoExecuteParm("Filename", name);
  return status == NO_ERROR ? ParseCommand(";") : status;
}

// Asks until a line isn't empty. NO at the end of the input.
bool ReadCommand(std::string& line) {
  bool hasLine = true;
  if (IsRoot()) {
    do {
      KestrelPrint("Kestrel > ");
      hasLine = ReadLine(stdin, line);
      if (hasLine) KestrelPrint("\n");
    } while (hasLine && line.empty());
  }
  Broadcast(line);
  return !AnyFailed(!hasLine);
}

Status RunLine(const std::string& line) {
  // A comment may stand in the middle of a command and go over several lines.
  if (!parser.inComment) parser.expecting = Expecting(TOKEN_COMMAND);
  if (CheckStringValidity(line) != NO_ERROR) {
    KestrelPrint("   Unknown character in command string\n");
    return ERROR;
  }
  const Status status = ParseCommand(line);
  if (parser.inComment) PrintMessage("The comment goes on until a \"]\" ends it\n");
  return status == NO_ERROR ? ParseCommand(";") : status;
}

// Ends the program; nothing that is still open may swallow the quit command. NO when the input ends
// inside a comment.
bool EndInput() {
  PrintMessage(std::ferror(stdin) == 0 ? "End of File encountered on stdin; quitting\n"
                                       : "Could not read command from stdin; quitting\n");
  const bool isWhole = !parser.inComment;
  if (!isWhole) PrintMessage("ERROR: Reached end of file while in comment.\n");
  KestrelPrint("\n");
  parser = {};
  execution = {};
  return ParseCommand("quit;") == QUIT_REQUESTED && isWhole;
}

void AnnounceErrorExit() {
  PrintMessage("Will exit with signal 1 (error) because quitonerror is set to yes\n");
  PrintMessage("If you want control to be returned to the command line on error,\n");
  PrintMessage("use 'ks -i <filename>' (i is for interactive) or use 'set quitonerror=no'\n\n");
}

void AnnounceBatchEnd() {
  PrintMessage("Tasks completed, exiting program because mode is noninteractive\n");
  PrintMessage("To return control to the command line after completion of file processing, \n");
  PrintMessage("set mode to interactive with 'ks -i <filename>' (i is for interactive)\n");
  PrintMessage("or use 'set mode=interactive'\n\n");
}

// An error that nobody sees on the screen has to show in the exit status.
bool IsUnattended() { return IsRoot() && (settings.mode == NONINTERACTIVE || !IsAtTerminal()); }

}  // namespace

int CommandLine(int argc, char** argv) {
  int next = 1;
  SetMode(argc > 1 ? NONINTERACTIVE : INTERACTIVE);
  if (argc > 1 && IsSame(argv[1], "-i") == kEqual) {
    SetMode(INTERACTIVE);
    KestrelPrint("\n");
    ++next;
  }
  bool failed = false;
  while (next < argc || settings.mode == INTERACTIVE) {
    Status status = NO_ERROR;
    if (next < argc) {
      status = RunFile(argv[next++]);
    } else {
      std::string line;
      if (!ReadCommand(line)) return EndInput() && !failed ? 0 : 1;
      status = RunLine(line);
    }
    // Some things, such as opening a log file, only process 0 can fail at.
    if (AnyFailed(status == ERROR)) status = ERROR;
    if (status == QUIT_REQUESTED) return failed ? 1 : 0;
    if (status == ERROR && settings.quitOnError) {
      AnnounceErrorExit();
      return 1;
    }
    failed = failed || (status == ERROR && IsUnattended());
    WaitForAll();
    KestrelPrint("\n");
  }
  AnnounceBatchEnd();
  return CloseLog() == NO_ERROR && !failed ? 0 : 1;
}

}  // namespace kestrel
