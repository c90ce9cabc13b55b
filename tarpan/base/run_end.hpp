#pragma once

#include <exception>

namespace tarpan {

// The end of the whole run, on its way to `main`: files get closed as it passes.
class RunEnd : public std::exception {
 public:
  explicit RunEnd(int status) : status_(status) {}
  int Status() const { return status_; }
  const char* what() const noexcept override { return "the run has ended"; }

 private:
  int status_;
};

// Ends the run with that status, without a message. A failure is -1.
[[noreturn]] void errorExit(int status);

// Prints the message on the screen, then ends the run as a failure.
[[noreturn, gnu::format(printf, 1, 2)]] void Refuse(const char* format, ...);

}  // namespace tarpan
