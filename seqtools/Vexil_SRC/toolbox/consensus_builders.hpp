#pragma once

#include <span>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// All fill `result` as BuildColumns does, with the same answers.

// The nucleotides of a column as one letter, in lower case where the records disagree.
int MakeConsensus(std::span<VexilRecord> records, VexilRecord& result, int group);

// As MakeConsensus, but one letter wins the column when it has at least `percent` of it.
int MajorityCons(std::span<VexilRecord> records, VexilRecord& result, int group, int percent);

// The agreement of a column as a digit from 0 to E, or F where only gaps disturb it.
int MakeScore(std::span<VexilRecord> records, VexilRecord& result, int group);

}  // namespace vexil
