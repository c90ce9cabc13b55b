#pragma once

#include <cstdio>
#include <optional>
#include <vector>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// The next alignment of the sequence file, or nothing at its end. An alignment that can't be
// analysed ends the run.
std::optional<std::vector<Seq_Record>> Get_Seq(Run_Options& options);

// Says so when there is more behind the last alignment that is read: often sequences that the first
// line doesn't count.
void WarnOfMoreText(std::FILE* file);

}  // namespace sorrel
