#pragma once

#include <string>

namespace ormolu {

// Tells the comments of a NEXUS text from the rest. Brackets in quotes belong to a name.
class CommentScanner {
 public:
  // Whether the next character belongs to a comment, its brackets included.
  bool IsInComment(char c) {
    if (c == '\'' && depth_ == 0) quoted_ = !quoted_;
    if (quoted_) return false;
    if (c == '[') ++depth_;
    const bool inside = depth_ > 0;
    if (c == ']' && inside) --depth_;
    return inside;
  }

 private:
  int depth_ = 0;
  bool quoted_ = false;
};

std::string WithoutComments(const std::string& text);

}  // namespace ormolu
