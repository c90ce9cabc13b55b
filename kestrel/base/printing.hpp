#pragma once

#include <cstdio>
#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Prints on the screen and into the log file, on process 0 only. The text is flushed, so build
// whole lines before printing them.
[[gnu::format(printf, 1, 2)]] void KestrelPrint(const char* format, ...);

// A message in the program's usual form: the spacer and three blanks, then the text.
[[gnu::format(printf, 1, 2)]] void PrintMessage(const char* format, ...);

// Prints the message and answers ERROR: `return Refuse("Invalid argument for Hpd\n");`
[[gnu::format(printf, 1, 2)]] Status Refuse(const char* format, ...);

// Writes to an open file, on process 0 only, and flushes it. A failed write shows in std::ferror
// and in the result of SafeFclose.
[[gnu::format(printf, 2, 3)]] void KestrelPrintf(std::FILE* stream, const char* format, ...);

// The number as the user wants to see it: settings.precision digits, with or without exponent.
std::string KsPrintNum(double x);

bool IsAtTerminal();  // whether somebody types the input

// Asks for the return key. It isn't waited for when a script is the input: its next line is a
// command.
void WaitForReturn();

// Asks a yes-or-no question at the terminal; whatever can't be understood is a no. Process 0 only.
bool WantTo(const char* question);

}  // namespace kestrel
