/*
 * Handles the program's prompts and turns fatal conditions into exceptions that carry the message.
 */
#include "seqtools/indelcoder/console.hpp"

#include <cstdio>
#include <iostream>
#include <stdexcept>

namespace indelcoder {

void Stop(const std::string& message) { throw std::runtime_error(message); }

void StopWithReason(const char* prefix) {
  std::perror(prefix);
  Stop("");
}

std::string AskForWord(const char* question) {
  std::fputs(question, stdout);
  // A question without a line end could otherwise stay in the buffer during the wait.
  std::fflush(stdout);
  std::string word;
  std::cin >> word;
  return word;
}

bool IsNo(const std::string& answer) { return answer.starts_with('n') || answer.starts_with('N'); }

}  // namespace indelcoder
