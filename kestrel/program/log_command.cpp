/*
 * Switches the copy of the screen output to a file on and off. DoLogParm gathers the options in
 * request, and DoLog then moves them to the settings, closes the old log and opens the next one if
 * asked. Only the root process opens a file, though logToFile is set in all of them.
 */
#include "kestrel/program/log_command.hpp"

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"

namespace kestrel {
namespace {

// What the options of the command ask for. Nothing changes before its end: a refused option leaves
// the log as it was.
struct LogRequest {
  bool toFile = NO;
  bool replace = YES;
  std::string fileName;
};
LogRequest request;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

void SwitchLog(bool on) {
  if (request.toFile == on) {
    PrintMessage("Logging to file is already %s\n", on ? "on" : "off");
  }
  request.toFile = on;
}

Status SetFileName(const std::string& token) {
  if (!StepToValue(kWholeWord)) return NO_ERROR;
  if (CheckNameLength(token) != NO_ERROR) return ERROR;
  request.fileName = token;
  return NO_ERROR;
}

}  // namespace

Status DoLogParm(std::string_view parmName, const std::string& tkn) {
  // The first option of a command starts from the current settings, so "log start append;" keeps
  // the file name of the last log.
  if (parser.inValidCommand) {
    request = {settings.logToFile, settings.replaceLogFile, settings.logFileName};
    parser.inValidCommand = NO;
  }
  if (parmName == "Filename") return SetFileName(tkn);
  if (parmName == "Start") SwitchLog(YES);
  if (parmName == "Stop") SwitchLog(NO);
  if (parmName == "Replace") request.replace = YES;
  if (parmName == "Append") request.replace = NO;
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

Status DoLog() {
  settings.replaceLogFile = request.replace;
  settings.logFileName = request.fileName;
  // The old log is closed before the new one is opened, because both may be the same file. This
  // also leaves logging off if the opening fails.
  const Status status = CloseLog();
  if (!request.toFile) {
    PrintMessage("Terminating log output\n");
    return status;
  }
  if (IsRoot()) {
    settings.logFileFp = settings.replaceLogFile ? OpenTextFileW(settings.logFileName)
                                                 : OpenTextFileA(settings.logFileName);
    if (!settings.logFileFp) return ERROR;
  }
  settings.logToFile = YES;
  PrintMessage("Logging screen output to file \"%s\"\n", settings.logFileName.c_str());
  return status;
}

Status CloseLog() {
  settings.logToFile = NO;
  if (!settings.logFileFp || SafeFclose(settings.logFileFp) == 0) return NO_ERROR;
  // Main turns this into a failing exit status, even if later commands succeed.
  settings.hasLostLog = YES;
  return Refuse("Could not write log file \"%s\"\n", settings.logFileName.c_str());
}

}  // namespace kestrel
