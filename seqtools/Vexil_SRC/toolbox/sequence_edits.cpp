/*
 * Copies, reverses and complements whole records, leaving the access to single elements to shared
 * functions. SeqRev and SeqComp change the sequence in place and negate the direction along with
 * it.
 */
#include "seqtools/Vexil_SRC/toolbox/sequence_edits.hpp"

#include <algorithm>

#include "seqtools/Vexil_SRC/sequence_functions.hpp"
#include "seqtools/Vexil_SRC/toolbox/element_edits.hpp"
#include "seqtools/Vexil_SRC/toolbox/iupac_code.hpp"

namespace vexil {

void SeqCopy(const VexilRecord& source, VexilRecord& destination) {
  CopyRecord(destination, source);
}

// Swaps from both ends inwards, so a middle element stays. When first is not below last nothing is
// swapped, but the direction is still negated.
void SeqRev(VexilRecord& record, std::int64_t first, std::int64_t last) {
  for (; first < last; ++first, --last) {
    const char element = GetElem(record, first);
    ReplaceElem(record, first, GetElem(record, last));
    ReplaceElem(record, last, element);
  }
  record.direction = -record.direction;
  SeqNormal(record);
}

void SeqComp(VexilRecord& record) {
  std::ranges::transform(record.sequence, record.sequence.begin(), ComplementOf);
  record.direction = -record.direction;
  // 3 - strandedness swaps 1 and 2; another value becomes 0.
  const bool isOneOrTwo = record.strandedness == 1 || record.strandedness == 2;
  record.strandedness = isOneOrTwo ? 3 - record.strandedness : 0;
}

}  // namespace vexil
