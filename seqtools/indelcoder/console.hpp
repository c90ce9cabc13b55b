#pragma once

#include <string>

namespace indelcoder {

// Ends the program with status 1 and this message on standard output.
[[noreturn]] void Stop(const std::string& message);

// The same after the system's reason for a failure, with `prefix` in front, on standard error.
[[noreturn]] void StopWithReason(const char* prefix);

// Asks on standard output and waits for a word on standard input; "" at its end.
std::string AskForWord(const char* question);

// Answers that begin with 'n' or 'N' are a no.
bool IsNo(const std::string& answer);

}  // namespace indelcoder
