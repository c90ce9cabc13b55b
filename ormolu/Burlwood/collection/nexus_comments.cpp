#include "ormolu/Burlwood/collection/nexus_comments.hpp"

namespace ormolu {

std::string WithoutComments(const std::string& text) {
  if (text.find('[') == std::string::npos) return text;
  std::string rest;
  CommentScanner scanner;
  for (const char c : text) {
    if (!scanner.IsInComment(c)) rest += c;
  }
  return rest;
}

CommentFiller::int_type CommentFiller::underflow() {
  const std::streamsize count = source_.sgetn(read_.data(), read_.size());
  if (count <= 0) return traits_type::eof();
  filled_.clear();
  for (std::streamsize i = 0; i < count; ++i) {
    const char c = read_[static_cast<std::size_t>(i)];
    if (scanner_.IsInComment(c) && c == ']' && last_ == '[') filled_ += ' ';
    filled_ += last_ = c;
  }
  setg(filled_.data(), filled_.data(), filled_.data() + filled_.size());
  return traits_type::to_int_type(filled_[0]);
}

}  // namespace ormolu
