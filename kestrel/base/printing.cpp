/*
 * Turns printf-style calls into text on the screen and in the log, and asks the user questions.
 * Messages are formatted first and then pass through Print, which decides by process and settings
 * where they go; KestrelPrintf goes around it to the caller's stream. The questions are printed
 * the same way, and their answers come from standard input.
 */
#include "kestrel/base/printing.hpp"

#include <cstdarg>
#include <optional>

#include <unistd.h>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"

namespace kestrel {
namespace {

void Write(std::FILE* stream, std::string_view text) {
  std::fwrite(text.data(), 1, text.size(), stream);
  std::fflush(stream);
}

void Print(std::string_view text) {
  if (!IsRoot()) return;
  if (settings.echoKS) Write(stdout, text);
  if (!settings.logToFile) return;
  if (settings.logFileFp) {
    Write(settings.logFileFp.get(), text);
  } else {
    // Goes to the screen even when echoKS is off. It calls Write directly, as PrintMessage would
    // come back to this branch without end.
    Write(stdout, common::Format("%s   Could not print log output to file\n", settings.spacer));
  }
}

[[gnu::format(printf, 1, 0)]] void PrintIndented(const char* format, std::va_list arguments) {
  Print(settings.spacer + ("   " + common::FormatList(format, arguments)));
}

// Yes, no, or nothing for any other answer.
std::optional<bool> Understand(std::string_view answer) {
  if (IsConsistentWith(answer, "yes")) return YES;
  if (IsConsistentWith(answer, "no")) return NO;
  return std::nullopt;
}

}  // namespace

void KestrelPrint(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Print(common::FormatList(format, arguments));
  va_end(arguments);
}

void PrintMessage(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  PrintIndented(format, arguments);
  va_end(arguments);
}

Status Refuse(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  PrintIndented(format, arguments);
  va_end(arguments);
  return ERROR;
}

void KestrelPrintf(std::FILE* stream, const char* format, ...) {
  // The other processes return before anything is formatted, so their stream is left alone.
  if (!IsRoot()) return;
  std::va_list arguments;
  va_start(arguments, format);
  Write(stream, common::FormatList(format, arguments));
  va_end(arguments);
}

std::string KsPrintNum(double x) {
  return settings.scientific ? common::Format("%.*e", settings.precision, x)
                             : common::Format("%.*f", settings.precision, x);
}

bool IsAtTerminal() { return isatty(STDIN_FILENO) != 0; }

void WaitForReturn() {
  PrintMessage("Hit return key to continue  ");
  std::string answer;
  // A user's return key ends the line on the screen. When nobody types, or the input has ended,
  // process 0 ends the line itself; the others neither read nor print.
  if (IsRoot() && !(IsAtTerminal() && ReadLine(stdin, answer))) KestrelPrint("\n");
}

bool WantTo(const char* question) {
  PrintMessage("%s? (yes/no): ", question);
  constexpr int kMostAnswers = 10;
  for (int answers = 1; answers <= kMostAnswers; ++answers) {
    std::string answer;
    if (!ReadLine(stdin, answer)) {
      PrintMessage("Failed to retrieve answer; will take that as a no\n");
      return NO;
    }
    if (const std::optional<bool> wanted = Understand(answer)) return *wanted;
    // After the tenth answer there is no further prompt, as the loop ends and the answer is no.
    if (answers < kMostAnswers) PrintMessage("Enter yes or no: ");
  }
  PrintMessage("Kestrel does not understand; will take that as a no\n");
  return NO;
}

}  // namespace kestrel
