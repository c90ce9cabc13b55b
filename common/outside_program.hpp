#pragma once

#include <string>
#include <vector>

namespace common {

struct ProgramEnd {
  bool started = false;
  int status = -1;     // the exit status, or 128 + the signal that ended the program
  std::string output;  // what it printed, when that was kept

  bool Succeeded() const { return started && status == 0; }
};

enum class ProgramOutput { kShown, kDropped, kKept };

// Runs a program, found on the PATH unless its name has a '/', and waits for its end. No shell is
// involved: every argument reaches the program as it stands. It runs in `folder` when one is given.
ProgramEnd RunProgram(const std::vector<std::string>& command,
                      ProgramOutput output = ProgramOutput::kShown, const std::string& folder = "");

}  // namespace common
