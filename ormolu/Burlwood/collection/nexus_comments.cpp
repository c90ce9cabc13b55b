/*
 * Drops bracketed comments; one scanner must see the characters in order, since its depth and
 * quotes carry over.
 */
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

}  // namespace ormolu
