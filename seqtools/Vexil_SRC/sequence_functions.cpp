#include "seqtools/Vexil_SRC/sequence_functions.hpp"

#include <algorithm>
#include <string_view>

#include "seqtools/Vexil_SRC/element_edits.hpp"
#include "seqtools/Vexil_SRC/iupac_code.hpp"

namespace vexil {

void SeqCopy(const VexilRecord& source, VexilRecord& destination) {
  CopyRecord(destination, source);
}

void SeqNormal(VexilRecord& record) {
  if (record.seqlen() == 0) return;
  std::string& sequence = record.sequence;
  const std::size_t gaps = std::min(sequence.find_first_not_of('-'), sequence.size());
  sequence.erase(0, gaps);
  record.offset += static_cast<std::int64_t>(gaps);
  sequence.erase(sequence.find_last_not_of(std::string_view("-\0", 2)) + 1);
}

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
  const bool isOneOrTwo = record.strandedness == 1 || record.strandedness == 2;
  record.strandedness = isOneOrTwo ? 3 - record.strandedness : 0;
}

}  // namespace vexil
