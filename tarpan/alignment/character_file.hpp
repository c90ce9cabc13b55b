#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tarpan/base/files.hpp"

namespace tarpan {

// Blank, newline, tab or carriage return.
constexpr bool whitechar(int character) {
  return character == ' ' || character == '\n' || character == '\t' || character == '\r';
}

// A file that is read once from start to end, a block at a time: it can be far larger than what is
// kept of it.
class CharacterFile {
 public:
  // Ends the run with a message when the file can't be opened. A byte order mark isn't read.
  explicit CharacterFile(const std::string& path);

  // Size of a regular file; the largest number for a pipe, whose size nobody knows.
  std::uint64_t Size() const { return size_; }

  // The next characters. None at the end of the file only: a file that can't be read ends the run
  // with a message.
  std::string_view Buffered();
  void Skip(std::size_t count) { used_ += count; }

  int Peek();  // the next character, or EOF
  void SkipWhite();
  void SkipLine();  // up to the newline or carriage return that ends it

  // The next characters up to white ones or the end, but at most `most`.
  std::string Word(std::size_t most);

 private:
  std::string path_;
  File file_;
  std::uint64_t size_;
  std::vector<char> block_;
  std::size_t used_ = 0, filled_ = 0;
};

// The whole text of a file. Ends the run with a message when the file can't be opened.
std::string WholeText(const std::string& path);

}  // namespace tarpan
