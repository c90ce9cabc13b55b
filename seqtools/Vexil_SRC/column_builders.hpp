#pragma once

#include <array>
#include <span>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Each builder fills `result` column by column from the aligned records of a group; group 0 is all
// records. The records lose the gaps at their ends. The result is 1, or 0 when there is no record
// or, after a message on standard error, when the records lie too far apart.

// The nucleotides of a column as one letter, in lower case where the records disagree.
int MakeConsensus(std::span<VexilRecord> records, VexilRecord& result, int group);

// As MakeConsensus, but one letter wins the column when it has at least `percent` of it.
int MajorityCons(std::span<VexilRecord> records, VexilRecord& result, int group, int percent);

// The agreement of a column as a digit from 0 to E, or F where only gaps disturb it.
int MakeScore(std::span<VexilRecord> records, VexilRecord& result, int group);

using AllowedCharacters = std::array<bool, 128>;

// '1' for a column where every record has an allowed character, else '0'. The file ".phylomask"
// gets the number of both.
int MakePhyloMask(std::span<VexilRecord> records, VexilRecord& result, int group,
                  const AllowedCharacters& allowed);

}  // namespace vexil
