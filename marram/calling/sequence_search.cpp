/*
 * Slides a window as long as the pattern over a text and scores it by the longest common
 * subsequence, so that a wrong or missing letter costs a point rather than the whole match.
 */
#include "marram/calling/sequence_search.hpp"

#include <algorithm>

namespace marram {

int findMatchAction(std::string_view first, std::string_view second) {
  // One row of the table is enough: `diagonal` is the entry above and to the left.
  std::vector<int> row(second.size() + 1);
  for (const char letter : first) {
    int diagonal = 0;
    for (std::size_t j = 0; j < second.size(); ++j) {
      const int above = row[j + 1];
      row[j + 1] = std::max({row[j], above, diagonal + (letter == second[j] ? 1 : 0)});
      diagonal = above;
    }
  }
  return row.back();
}

std::vector<int> findMatch(std::string_view text, std::string_view pattern) {
  std::vector<int> scores;
  // Adding rather than subtracting keeps the unsigned sizes from wrapping when the pattern is
  // longer than the text.
  for (std::size_t i = 0; i + pattern.size() <= text.size(); ++i) {
    scores.push_back(findMatchAction(pattern, text.substr(i, pattern.size())));
  }
  return scores;
}

SequenceMatch findSubSequence(std::string_view sequence, std::string_view pattern) {
  SequenceMatch best;
  for (std::size_t i = 0; i + pattern.size() <= sequence.size(); ++i) {
    const int score = findMatchAction(pattern, sequence.substr(i, pattern.size()));
    // Strictly greater, so the first of equal windows stays. A full score can't be beaten and ends
    // the search.
    if (score > best.score) best = {static_cast<int>(i), score};
    if (best.score == static_cast<int>(pattern.size())) break;
  }
  return best;
}

}  // namespace marram
