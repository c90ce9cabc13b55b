/*
 * Trims a record's sequence in place and shifts its offset to match.
 */
#include "seqtools/Vexil_SRC/sequence_functions.hpp"

#include <algorithm>
#include <string_view>

namespace vexil {

void SeqNormal(VexilRecord& record) {
  if (record.seqlen() == 0) return;
  std::string& sequence = record.sequence;
  const std::size_t gaps = std::min(sequence.find_first_not_of('-'), sequence.size());
  sequence.erase(0, gaps);
  record.offset += static_cast<std::int64_t>(gaps);
  // The explicit length 2 makes the NUL part of the set, so trailing NULs go, too.
  sequence.erase(sequence.find_last_not_of(std::string_view("-\0", 2)) + 1);
}

}  // namespace vexil
