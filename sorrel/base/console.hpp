#pragma once

#include <cstdio>
#include <exception>
#include <string>

namespace sorrel {

struct ConsoleSettings {
  bool isAttended = true;  // somebody can answer questions
};
inline ConsoleSettings console;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Text for the screen. It is on the screen when the call returns.
[[gnu::format(printf, 1, 2)]] void Sorrel_Printf(const char* format, ...);

// The end of a run that failed. Thrown, so that files get closed on the way out; `main` hands it to
// ReportRunEnd.
class RunEnd : public std::exception {
 public:
  enum class Kind {
    kPlain,       // the message goes to standard error
    kWaitForKey,  // the message goes to the screen, and the user presses a key
  };
  RunEnd(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}

  Kind GetKind() const { return kind_; }
  const std::string& Message() const { return message_; }
  const char* what() const noexcept override { return message_.c_str(); }

 private:
  Kind kind_;
  std::string message_;
};

[[noreturn]] void Exit(const std::string& message);
[[noreturn]] void Warn_And_Exit(const std::string& message);

// Refuses something that the user asked for: prints the message, waits for a key, ends the run.
[[noreturn]] void Refuse(const std::string& message);
[[noreturn]] void RefuseInLine(const std::string& message);  // the cursor stays behind the question

// A broken invariant of the program itself. The message names the place of the call.
[[noreturn]] void InternalError(const char* file = __builtin_FILE(), int line = __builtin_LINE());

// Says what ended the run and returns the exit status.
int ReportRunEnd(const RunEnd& end);

// One line of standard input without its line break. The run ends silently when there is none.
// Without anybody to answer, the line must have been provided beforehand.
std::string Getstring_Stdin();

// One character of standard input, or EOF.
int ReadKey();

// Asks for a key before the run ends, unless nobody can press one. False when none was pressed.
bool WaitForKey(const char* lineEnd = "\n");

}  // namespace sorrel
