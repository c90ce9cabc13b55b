#pragma once

#include <string_view>
#include <vector>

namespace marram {

// A window of the sequence, as long as the pattern, and the number of letters that match in order.
struct SequenceMatch {
  int start = 0;
  int score = 0;
};

// The length of the longest common subsequence.
int findMatchAction(std::string_view first, std::string_view second);

// The scores of all windows of the text; none when the pattern is longer.
std::vector<int> findMatch(std::string_view text, std::string_view pattern);

// The first of the best windows; 0 with score 0 when the pattern is empty or longer than the
// sequence.
SequenceMatch findSubSequence(std::string_view sequence, std::string_view pattern);

}  // namespace marram
