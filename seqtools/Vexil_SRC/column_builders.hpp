#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <span>
#include <string>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// What stands for a column, from the elements of the records that cover it and the number of all
// records.
using ElementOf = std::function<char(const std::string& elements, std::size_t recordCount)>;

// Fills `result` column by column from the aligned records of a group; group 0 is all records. The
// records lose the gaps at their ends. The result is 1, or 0 when there is no record or, after a
// message on standard error, when the records lie too far apart.
int BuildColumns(std::span<VexilRecord> records, VexilRecord& result, int group,
                 const ElementOf& elementOf);

using AllowedCharacters = std::array<bool, 128>;

// As BuildColumns: '1' for a column where every record has an allowed character, else '0'. The file
// ".phylomask" gets the number of both.
int MakePhyloMask(std::span<VexilRecord> records, VexilRecord& result, int group,
                  const AllowedCharacters& allowed);

}  // namespace vexil
