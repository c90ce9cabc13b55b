/*
 * Cuts a file into commands. Next collects the characters up to a ';' outside brackets, and Word
 * then takes that text apart from the cursor on, skipping blanks and comments.
 */
#include "kestrel/samples/nexus_statements.hpp"

#include <utility>

#include "kestrel/language/tokens.hpp"

namespace kestrel {

NexusStatements::NexusStatements(File file) : file_(std::move(file)) {}

bool NexusStatements::Next() {
  text_.clear();
  cursor_ = 0;
  int depth = 0;  // of brackets
  for (int c = getc_unlocked(file_.get()); c != EOF; c = getc_unlocked(file_.get())) {
    if (c == ';' && depth == 0) return true;
    if (c == '[') ++depth;
    // A stray ']' doesn't take the depth below 0, so the next ';' still ends the command.
    if (c == ']' && depth > 0) --depth;
    text_ += c == '\n' || c == '\r' ? ' ' : static_cast<char>(c);
  }
  isInComment_ = depth > 0;
  return false;
}

void NexusStatements::SkipBlanks() {
  int depth = 0;
  for (; cursor_ < text_.size(); ++cursor_) {
    const char c = text_[cursor_];
    if (c == '[') ++depth;
    // Tested between the two brackets so that both '[' and ']' count as part of the comment.
    if (depth == 0 && IsWhite(c) == 0) return;
    if (c == ']' && depth > 0) --depth;
  }
}

std::string NexusStatements::Word() {
  SkipBlanks();
  const std::size_t start = cursor_;
  while (cursor_ < text_.size() && text_[cursor_] != '[' && IsWhite(text_[cursor_]) == 0) {
    ++cursor_;
  }
  const std::string word = text_.substr(start, cursor_ - start);
  // Skips words such as "#NEXUS" by reading on.
  return word.starts_with('#') ? Word() : word;  // what the file begins with
}

long NexusStatements::Position() const { return std::ftell(file_.get()); }

void NexusStatements::GoTo(long position) { std::fseek(file_.get(), position, SEEK_SET); }

}  // namespace kestrel
