/*
 * Prints for the user, reads answers and ends failed runs by throwing RunEnd. Exit and
 * Warn_And_Exit leave the message to ReportRunEnd, while Refuse and RefuseInLine show it and wait
 * for a key themselves, then throw only a line break. console.isAttended decides whether anything
 * waits for a person.
 */
#include "sorrel/base/console.hpp"

#include <cstdarg>

#include <poll.h>
#include <unistd.h>

#include "common/format.hpp"

namespace sorrel {
namespace {

// Whether a read from standard input returns soon. The program at the other end of a pipe may have
// been started a moment later.
bool HasInput() {
  constexpr int kPatience = 1000;  // milliseconds
  pollfd input{STDIN_FILENO, POLLIN, 0};
  // Only a timeout gives 0. A closed pipe counts as input, and the read that follows then meets
  // the end of the file.
  return poll(&input, 1, kPatience) != 0;
}

}  // namespace

void Sorrel_Printf(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::vprintf(format, arguments);
  va_end(arguments);
  std::fflush(stdout);
}

void Exit(const std::string& message) { throw RunEnd(RunEnd::Kind::kPlain, message); }

void Warn_And_Exit(const std::string& message) { throw RunEnd(RunEnd::Kind::kWaitForKey, message); }

void Refuse(const std::string& message) {
  Sorrel_Printf("%s", message.c_str());
  WaitForKey();
  Exit("\n");
}

void RefuseInLine(const std::string& message) {
  Sorrel_Printf("%s", message.c_str());
  WaitForKey("");
  Exit("\n");
}

void InternalError(const char* file, int line) {
  const std::string path = file;
  // Without a slash, rfind gives npos, and npos + 1 is 0, so the whole path stays.
  const std::string name = path.substr(path.rfind('/') + 1);
  Sorrel_Printf("\n. Err in file %s at line %d\n", name.c_str(), line);
  Warn_And_Exit("");
}

int ReportRunEnd(const RunEnd& end) {
  if (end.GetKind() == RunEnd::Kind::kWaitForKey) {
    Sorrel_Printf("%s", end.Message().c_str());
    WaitForKey();
    std::fputs("\n", stderr);
  } else {
    // Flushing first keeps earlier screen text ahead of the error message.
    std::fflush(stdout);
    std::fputs(end.Message().c_str(), stderr);
  }
  return 1;
}

std::string Getstring_Stdin() {
  if (!console.isAttended && !HasInput()) Exit("\n. Err: there is no answer\n");
  std::string line;
  int character = std::getchar();
  // Only an end before the first character ends the run. An empty line is a valid answer, and a
  // last line without a break is returned as it is.
  if (character == EOF) Exit("");
  for (; character != EOF && character != '\n'; character = std::getchar()) {
    line += static_cast<char>(character);
  }
  return line;
}

int ReadKey() { return std::getchar(); }

bool WaitForKey(const char* lineEnd) {
  if (!console.isAttended) return false;
  Sorrel_Printf("\n. Type any key to exit.%s", lineEnd);
  return ReadKey() != EOF;
}

}  // namespace sorrel
