#pragma once

#include <array>
#include <streambuf>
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

// Passes a NEXUS file on with a blank in each empty comment: the NEXUS library ends the program
// when it finds "[]" in a tree.
class CommentFiller : public std::streambuf {
 public:
  explicit CommentFiller(std::streambuf& source) : source_(source) {}

 protected:
  int_type underflow() override;

 private:
  std::streambuf& source_;
  CommentScanner scanner_;
  char last_ = '\0';
  std::array<char, 65536> read_{};
  std::string filled_;
};

}  // namespace ormolu
