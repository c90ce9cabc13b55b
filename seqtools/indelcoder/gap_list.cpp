/*
 * Looks up and prints gaps and the sequences that share them, all by index. Unknown indices are
 * answered with false or -1 instead of an invalid access, so callers can walk the list until a
 * lookup fails.
 */
#include "seqtools/indelcoder/gap_list.hpp"

#include <cstdio>

#include "seqtools/indelcoder/console.hpp"

namespace indelcoder {

long StrandList::GetSeq_Num(long index) const {
  return index >= 0 && index < ReturnCount() ? sequences_[index] : -1;
}

void StrandList::Display() const {
  std::fputs("StrandList Display Function.", stdout);
  for (const long sequence : sequences_) std::printf("Seq_Num: %ld\n", sequence);
}

bool GapList::GetPosition(long index, long& first, long& last) const {
  // first and last keep their values on a miss, so the result must be tested before they are used.
  if (!Has(index)) return false;
  first = gaps_[index].first;
  last = gaps_[index].last;
  return true;
}

long GapList::GetStrandCount(long index) const {
  return Has(index) ? gaps_[index].strands.ReturnCount() : -1;
}

long GapList::GetStrandNum(long index, long k) const {
  return Has(index) ? gaps_[index].strands.GetSeq_Num(k) : -1;
}

void GapList::Display() const {
  std::fputs("GapList Display Function.", stdout);
  if (gaps_.empty()) std::fputs("The List is empty.", stdout);
  for (const Gap& gap : gaps_) {
    std::printf("GapStart: %ld, GapEnd: %ld\n", gap.first, gap.last);
    gap.strands.Display();
    AskForWord("Hit Enter to continue.");
  }
}

}  // namespace indelcoder
