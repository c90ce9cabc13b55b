#include "sorrel/base/console.hpp"

#include <cstdarg>

#include "common/format.hpp"

namespace sorrel {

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
  Sorrel_Printf("%s\n. Type any key to exit.\n", message.c_str());
  ReadKey();
  Exit("\n");
}

void RefuseInLine(const std::string& message) {
  Sorrel_Printf("%s\n. Type any key to exit.", message.c_str());
  ReadKey();
  Exit("\n");
}

void InternalError(const char* unit, int line) {
  Sorrel_Printf("\n. Err in file %s at line %d\n", unit, line);
  Warn_And_Exit("");
}

int ReportRunEnd(const RunEnd& end) {
  if (end.GetKind() == RunEnd::Kind::kWaitForKey) {
    Sorrel_Printf("%s", end.Message().c_str());
    Sorrel_Printf("\n. Type any key to exit.\n");
    ReadKey();
    std::fputs("\n", stderr);
  } else {
    std::fflush(stdout);
    std::fputs(end.Message().c_str(), stderr);
  }
  return 1;
}

std::string Getstring_Stdin() {
  std::string line;
  int character = std::getchar();
  if (character == EOF) Exit("");
  for (; character != EOF && character != '\n'; character = std::getchar()) {
    line += static_cast<char>(character);
  }
  return line;
}

int ReadKey() { return std::getchar(); }

}  // namespace sorrel
