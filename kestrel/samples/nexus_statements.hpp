#pragma once

#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Reads a NEXUS file command by command. A command ends with a ';' outside comments.
class NexusStatements {
 public:
  NexusStatements() = default;
  explicit NexusStatements(File file);

  [[nodiscard]] bool Next();                         // NO when no further command ends in the file
  const std::string& Text() const { return text_; }  // with its comments, without the ';'
  std::string Word();                                // the next one outside comments, "" at the end
  std::string Rest() const { return text_.substr(cursor_); }
  bool EndsInComment() const { return isInComment_; }

  long Position() const;  // of the next command
  void GoTo(long position);

 private:
  void SkipBlanks();  // and comments

  File file_;
  std::string text_;  // a line end counts as a blank
  std::size_t cursor_ = 0;
  bool isInComment_ = NO;
};

}  // namespace kestrel
