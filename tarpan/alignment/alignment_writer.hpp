#pragma once

#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// An alignment made of parts of another one.
struct AlignmentExtract {
  std::span<const std::vector<std::uint8_t>> rows;  // state codes of each taxon, from 1
  std::vector<int> taxa;
  std::vector<int> places;              // in a row, in the order in which they are written
  std::vector<std::uint8_t> dataTypes;  // of each of these places
};

// These columns of the alignment as it was read, of all taxa.
AlignmentExtract TakeColumns(const treeInstance& tr, std::vector<int> columns);

// Prints a line for each taxon below a header.
void PrintAlignment(std::FILE* file, const treeInstance& tr, const AlignmentExtract& extract);

// The partition file for an alignment that has only these columns.
std::string PartitionLines(const treeInstance& tr, std::span<const int> columns);

// The secondary structure of an alignment that has only these columns. A column whose partner is
// gone isn't paired any more.
std::string StructureLine(const treeInstance& tr, std::span<const int> columns);

// `start` + `path`, or, where that lies in a folder that doesn't exist, `start` + the last part of
// the path.
std::string JoinedName(const std::string& start, const std::string& path);

}  // namespace tarpan
