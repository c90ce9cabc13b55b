/*
 * Slides along a sequence and collects the stretches that pass three checks: known bases, no long
 * pairing with itself and no hairpin. The check tells how far to move on, so starts that would
 * meet the same obstacle are skipped.
 */
#include "seqtools/Vexil_SRC/toolbox/good_oligos.hpp"

#include <algorithm>
#include <cstdio>

#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"
#include "seqtools/Vexil_SRC/toolbox/text_patterns.hpp"

namespace vexil {
namespace {

std::string ReverseComplement(std::string text) {
  Reverse(text);
  Complementary(text, 'D');
  return text;
}

// How far the next candidate starts behind a rejected one; 0 for a good one.
int CheckOligo(const std::string& oligo, int stem) {
  constexpr int kPairingLength = 15;
  const int length = static_cast<int>(oligo.size());
  const int ambiguous = KnownSeq(oligo);
  if (ambiguous >= 0) {
    std::fprintf(stderr, "%s has ambiguous base(s)\n", oligo.c_str());
    // Any start up to the ambiguous base would include it again, so the next one lies right behind
    // it.
    return ambiguous + 1;
  }
  // Oligonucleotides under 15 bases skip this loop, as the signed limit is negative.
  for (int k = 0; k <= length - kPairingLength; ++k) {
    const std::string window = oligo.substr(k, kPairingLength);
    const std::string complement = ReverseComplement(window);
    if (FindPattern(oligo, complement) == 0) continue;
    std::fprintf(stderr, "%s may hybridize with itself: %s vs. %s.\n", oligo.c_str(),
                 window.c_str(), complement.c_str());
    return 1;
  }
  // The stem and its partner must both fit, hence twice the stem length.
  for (int k = 0; k <= length - 2 * stem; ++k) {
    const std::string complement = ReverseComplement(oligo.substr(k, stem));
    if (FindPattern2(oligo, complement, k) == 0) continue;
    std::fprintf(stderr, "%s has 2nd struct %s\n", oligo.c_str(), complement.c_str());
    // The next start leaves out the first base of this stem.
    return k + 1;
  }
  return 0;
}

}  // namespace

std::vector<std::string> GoodOligos(std::string_view sequence, int stem, int minimum, int maximum,
                                    int first, int last) {
  std::vector<std::string> oligos;
  if (minimum < 1 || minimum > maximum || stem < 1) return oligos;
  const std::string text = LowerCaseText(sequence);
  const int textLength = static_cast<int>(text.size());
  int start = std::max(first, 0);
  // The shortest candidate must still fit; a text shorter than that gives a negative limit and no
  // round.
  while (start <= std::min(last, textLength - minimum)) {
    // A good candidate moves the start, too: the next longer one begins a base later.
    int rejected = 0;
    // The limit is worked out anew each round because the start moves. A rejection ends the loop
    // and returns to the minimum length.
    for (int length = minimum; rejected == 0 && length <= std::min(maximum, textLength - start);
         ++length) {
      std::string oligo = text.substr(start, length);
      rejected = CheckOligo(oligo, stem);
      // With a minimum of 18, a good candidate at 0 is followed by one of 19 bases at 1.
      start += std::max(rejected, 1);
      if (rejected == 0) oligos.push_back(std::move(oligo));
    }
  }
  return oligos;
}

}  // namespace vexil
