#pragma once

#include <istream>
#include <vector>

namespace codoncov {

inline constexpr int PAIRLISTSIZE = 20000;  // comparisons
inline constexpr int CODONLISTSIZE = 400;   // codons of a comparison

// The synonymous and the non-synonymous part of something.
struct Split {
  double synonymous = 0;
  double nonsynonymous = 0;
};

struct CodonPair {
  Split potential;   // sites
  Split difference;  // observed differences
};

struct Comparison {
  int first = 0;  // the numbers of the two sequences
  int second = 0;
  std::vector<CodonPair> codons;
};

// Reads the comparisons of a table. What is wrong with it is thrown as the message that ends the
// program.
std::vector<Comparison> ReadComparisons(std::istream& table);

}  // namespace codoncov
