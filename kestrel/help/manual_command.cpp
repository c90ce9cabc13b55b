/*
 * Writes the command reference by running the ordinary help printing while its output is
 * redirected into a file. DoManualParm stores the file name in settings, and DoManual then lets
 * the root process write the file. WriteManual opens it and creates a Redirection, which puts it
 * in the place of the log file until End; in between, PrintManual prints the title, the command
 * listing and the help pages.
 */
#include "kestrel/help/manual_command.hpp"

#include <utility>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/help/help_command.hpp"
#include "kestrel/help/page_layout.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"

namespace kestrel {
namespace {

// While it lives, everything printed goes into the file alone.
class Redirection {
 public:
  // The manual's file stands in as the log, with logging on and the screen off. The former log
  // file and flag are kept for End.
  explicit Redirection(File file) : wasLogging_(std::exchange(settings.logToFile, YES)) {
    settings.echoKS = NO;
    logFile_ = std::exchange(settings.logFileFp, std::move(file));
  }
  ~Redirection() { (void)End(); }
  Redirection(const Redirection&) = delete;
  Redirection& operator=(const Redirection&) = delete;

  // ERROR when not everything could be written.
  Status End() {
    if (hasEnded_) return NO_ERROR;
    hasEnded_ = true;
    // The file must be closed before the old log returns, because both use settings.logFileFp.
    const bool failed = SafeFclose(settings.logFileFp) != 0;
    settings.logFileFp = std::move(logFile_);
    settings.logToFile = wasLogging_;
    settings.echoKS = YES;
    return failed ? ERROR : NO_ERROR;
  }

 private:
  bool wasLogging_;
  File logFile_;
  bool hasEnded_ = false;
};

void PrintBanner(const char* title) {
  const std::string stars(75, '*');
  // 1 + 73 + 1 makes 75 columns, as do the stars and the title line with 3 + 71 + 1.
  const std::string empty = '*' + std::string(73, ' ') + '*';
  PrintBlankLine();
  PrintTextLine(stars);
  PrintTextLine(empty);
  PrintTextLine(common::Format("*  %-71s*", title));
  PrintTextLine(empty);
  PrintTextLine(stars);
  PrintBlankLine();
}

Status PrintPages(int useContext) {
  for (const CommandEntry& row : commandTables.commands.subspan(1)) {
    if (row.useContext != useContext || !row.shownInHelp) continue;
    if (GetUserHelp(row.name) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

Status PrintManual() {
  for (int i = 0; i < 4; ++i) PrintBlankLine();
  PrintCentredTitle(std::string("Command Reference for Kestrel ver. ") + kVersion);
  for (int i = 0; i < 2; ++i) PrintBlankLine();
  PrintBanner("1. Command summary");
  PrintCommandListing();
  PrintBanner("2. Kestrel commands");
  if (PrintPages(0) != NO_ERROR) return ERROR;
  PrintBanner("3. 'Data' or 'tree' block commands (in #NEXUS file)");
  return PrintPages(1);
}

Status WriteManual() {
  const char* const name = settings.manFileName.c_str();
  // Opening for reading only tests whether the name is taken, before OpenTextFileW could touch the
  // file.
  if (OpenTextFileRQuait(settings.manFileName) != nullptr) {
    return Refuse("File \"%s\" already exists \n", name);
  }
  File file = OpenTextFileW(settings.manFileName);
  if (file == nullptr) return ERROR;
  PrintMessage("Producing command reference file \"%s\"\n", name);
  // If PrintManual fails, the destructor restores the output on the way out.
  Redirection redirection(std::move(file));
  if (PrintManual() != NO_ERROR) return ERROR;
  // End comes before both messages, so that they are not sent to the manual.
  if (redirection.End() != NO_ERROR) return Refuse("Could not write to file \"%s\"\n", name);
  PrintMessage("Successfully produced command reference file \"%s\"\n", name);
  return NO_ERROR;
}

}  // namespace

Status DoManualParm(std::string_view parmName, const std::string& tkn) {
  if (parmName != "Filename") return Refuse("Unknown parameter in Manual\n");
  // Without a value the stored file name stays as it is.
  if (!StepToValue(kWholeWord)) return NO_ERROR;
  if (CheckNameLength(tkn) != NO_ERROR) return ERROR;
  settings.manFileName = tkn;
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  return NO_ERROR;
}

// IsRoot is tested inside the argument, so the other processes call AnyFailed too, with false.
Status DoManual() { return AnyFailed(IsRoot() && WriteManual() != NO_ERROR) ? ERROR : NO_ERROR; }

}  // namespace kestrel
