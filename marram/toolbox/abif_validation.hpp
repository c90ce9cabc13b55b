#pragma once

#include <cstdint>
#include <vector>

#include "marram/trace_files/abif_file.hpp"

namespace marram {

enum AbifTagStatus {
  kTagSound = 0,
  kTagNoOffset = 1,
  kTagOverlaps = 2,  // with the entry that `index` names
  kTagWrongDataSize = 4,
  kTagElementSize = 5,
  kTagElementCount = 6,
  kTagValue = 7,
  kTagOrder = 8,
  kTagRepeated = 9,
  kTagNumberZero = 10,
};

// The rows of the file's header and of its directory, which follow those of the entries.
inline constexpr int kHeaderRow = -1;
inline constexpr int kDirectoryRow = -2;

struct AbifTagCheck {
  AbifName name = 0;
  std::uint32_t number = 0;
  std::uint32_t dataOffset = 0;  // 0 for data held in the entry
  std::uint32_t dataSize = 0;
  int status = kTagSound;
  int index = 0;
};

// A row for each entry, in the order of the directory, then the two added ones. None for a handle
// that only writes or has no entries.
std::vector<AbifTagCheck> validate_tags(const AbifHandle& handle);

// Sort orders: true when the first argument comes first.
bool data_order(const AbifTagCheck& first, const AbifTagCheck& second);
bool name_order(const AbifTagCheck& first, const AbifTagCheck& second);
bool index_order(const AbifTagCheck& first, const AbifTagCheck& second);

}  // namespace marram
