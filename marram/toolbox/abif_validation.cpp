/*
 * Checks the directory of an ABIF file and gives each entry a row with the first fault found,
 * followed by rows for the header and the directory itself. validate_tags lists the rows, then
 * sorts them by data offset to find overlaps, by name to find repeats, and back into directory
 * order. Only entries that are still sound after that have their sizes and values checked, so the
 * earlier faults take precedence.
 */
#include "marram/toolbox/abif_validation.hpp"

#include <algorithm>
#include <chrono>
#include <tuple>

namespace marram {
namespace {

// While overlaps are searched, a row's status is this plus the index of the row that it overlaps.
constexpr int kOverlapBase = 20;
// The directory's row has the lowest index, so a status from here on means an overlap and a lower
// one doesn't.
constexpr int kFirstOverlap = kOverlapBase + kDirectoryRow;

enum CheckedType : std::uint16_t {
  kCharacters = 2,
  kTime = 11,
  kThumbprint = 12,
  kFlag = 13,
  kLengthString = 18,
  kTerminatedString = 19,
};

std::vector<AbifTagCheck> ListRows(const AbifHandle& handle) {
  std::vector<AbifTagCheck> rows;
  for (const AbifDirEntry& entry : handle.entries) {
    AbifTagCheck row{entry.name, entry.number, 0, entry.dataSize};
    row.index = static_cast<int>(rows.size());
    if (entry.dataSize > kAbifInlineBytes) {
      row.dataOffset = entry.dataOffset;
      if (row.dataOffset == 0) row.status = kTagNoOffset;
    }
    rows.push_back(row);
  }
  const auto count = static_cast<std::uint32_t>(handle.entries.size());
  rows.push_back({create_tag_name("hdr "), 0, 0, kAbifHeaderBytes, kTagSound, kHeaderRow});
  rows.push_back({create_tag_name("tlst"), 0, handle.directoryOffset, count * kAbifEntryBytes,
                  kTagSound, kDirectoryRow});
  return rows;
}

// Widened before adding, so that a large offset plus a large size can't wrap round to a small end.
std::uint64_t DataEnd(const AbifTagCheck& row) {
  return std::uint64_t{row.dataOffset} + row.dataSize;
}

// runEnd is the furthest end so far, so a row that starts before it overlaps an earlier one. Rows
// with offset 0, such as values held in their entries, are sorted last and end the loop.
void MarkOverlaps(std::vector<AbifTagCheck>& rows) {
  std::ranges::sort(rows, data_order);
  std::uint64_t runEnd = 0;
  for (std::size_t i = 0; i < rows.size() && rows[i].dataOffset != 0; ++i) {
    if (rows[i].dataOffset < runEnd) {
      for (std::size_t k = i; k-- > 0;) {
        // With data at 128-228, 150-160 and 200-210, the third row passes over the second, which
        // ends too early, and is marked with the first. The search stops at a row without an
        // overlap, since nothing before that one reaches past its start.
        if (DataEnd(rows[k]) > rows[i].dataOffset) rows[i].status = kOverlapBase + rows[k].index;
        if (rows[k].status < kFirstOverlap) break;
      }
    }
    runEnd = std::max(runEnd, DataEnd(rows[i]));
  }
}

void MarkRepeatedNames(std::vector<AbifTagCheck>& rows) {
  std::ranges::sort(rows, name_order);
  for (std::size_t i = 1; i < rows.size(); ++i) {
    // Equal names and numbers are neighbours now, in directory order, so the first of them keeps
    // its status. A row with another fault keeps that one.
    if (rows[i].index >= 0 && rows[i].status == kTagSound && rows[i].name == rows[i - 1].name &&
        rows[i].number == rows[i - 1].number) {
      rows[i].status = kTagRepeated;
    }
  }
}

bool IsDate(const AbifTag& tag) {
  // The year has its low byte first: da 07 is 2010.
  const int year = tag.data[0] | tag.data[1] << 8;
  const std::chrono::year_month_day date{std::chrono::year{year}, std::chrono::month{tag.data[2]},
                                         std::chrono::day{tag.data[3]}};
  return year >= 1970 && year <= 2050 && date.ok();
}

bool IsTime(const AbifTag& tag) {
  return tag.data[0] <= 23 && tag.data[1] <= 59 && tag.data[2] <= 59;
}

AbifTagStatus CheckFourByteValue(const AbifHandle& handle, const AbifDirEntry& entry,
                                 bool (*isSound)(const AbifTag&)) {
  if (entry.elementSize != 4) return kTagElementSize;
  if (entry.elementCount != 1) return kTagElementCount;
  // The tag is read only after the size checks, because isSound looks at up to four bytes of its
  // data.
  const auto tag = get_abi_tag(handle, entry.name, entry.number);
  return tag && isSound(*tag) ? kTagSound : kTagValue;
}

AbifTagStatus CheckLengthString(const AbifHandle& handle, const AbifDirEntry& entry) {
  if (entry.elementSize != 1 && entry.elementCount != 1) return kTagElementSize;
  if (entry.dataSize == 0) return kTagSound;
  const auto tag = get_abi_tag(handle, entry.name, entry.number);
  // The first byte counts the characters after it: six bytes of data must begin with 5.
  return tag && tag->data[0] + 1U == entry.dataSize ? kTagSound : kTagValue;
}

AbifTagStatus CheckType(const AbifHandle& handle, const AbifDirEntry& entry) {
  const auto size = entry.elementSize;
  const auto sound = [](bool isSound, AbifTagStatus fault) { return isSound ? kTagSound : fault; };
  switch (entry.elementType) {
    case kCharacters:
    case kTerminatedString:
      return sound(size == 1 || entry.elementCount == 1, kTagElementSize);
    case kAbifInteger:
      return sound(size == 1 || size == 2 || size == 4, kTagElementSize);
    case kAbifFloat:
      return sound(size == 4, kTagElementSize);
    case kAbifDate:
      return CheckFourByteValue(handle, entry, IsDate);
    case kTime:
      return CheckFourByteValue(handle, entry, IsTime);
    case kThumbprint:
      return sound(entry.elementCount == 1, kTagElementCount);
    case kFlag:
      return sound(size == 1, kTagElementSize);
    case kLengthString:
      return CheckLengthString(handle, entry);
    default:
      return kTagSound;
  }
}

AbifTagStatus CheckEntry(const AbifHandle& handle, std::size_t index) {
  const AbifDirEntry& entry = handle.entries[index];
  if (entry.number == 0) return kTagNumberZero;
  if (index > 0) {
    const AbifDirEntry& previous = handle.entries[index - 1];
    // Names and numbers must rise strictly from entry to entry, so the comparison is with the
    // neighbour in the directory and not with the sorted rows.
    if (std::pair(entry.name, entry.number) <= std::pair(previous.name, previous.number)) {
      return kTagOrder;
    }
  }
  if (std::uint64_t{entry.elementSize} * entry.elementCount != entry.dataSize) {
    return kTagWrongDataSize;
  }
  return CheckType(handle, entry);
}

// Added rows come last, the header's before the directory's.
int AddedRank(const AbifTagCheck& row) { return row.index >= 0 ? 0 : -row.index; }

}  // namespace

std::vector<AbifTagCheck> validate_tags(const AbifHandle& handle) {
  if (handle.mode == AbifMode::kWriteOnly || handle.entries.empty()) return {};
  std::vector<AbifTagCheck> rows = ListRows(handle);
  MarkOverlaps(rows);
  MarkRepeatedNames(rows);
  std::ranges::sort(rows, index_order);
  for (AbifTagCheck& row : rows) {
    // Undoes the coding of MarkOverlaps: status 23 becomes kTagOverlaps with index 3. From here on
    // the index names the row that is overlapped, and the row's own entry is known by its place in
    // the list, so this has to follow the last sort.
    if (row.status >= kFirstOverlap) {
      row.index = row.status - kOverlapBase;
      row.status = kTagOverlaps;
    } else if (row.status == kTagSound && row.index >= 0) {
      row.status = CheckEntry(handle, static_cast<std::size_t>(row.index));
    }
  }
  return rows;
}

// The sizes are swapped between the two sides on purpose: at equal offsets the larger row comes
// first, and the smaller one is marked as overlapping it.
bool data_order(const AbifTagCheck& first, const AbifTagCheck& second) {
  return std::tuple(first.dataOffset == 0, first.dataOffset, second.dataSize) <
         std::tuple(second.dataOffset == 0, second.dataOffset, first.dataSize);
}

bool name_order(const AbifTagCheck& first, const AbifTagCheck& second) {
  return std::tuple(AddedRank(first), AbifNameText(first.name), first.number, first.index) <
         std::tuple(AddedRank(second), AbifNameText(second.name), second.number, second.index);
}

bool index_order(const AbifTagCheck& first, const AbifTagCheck& second) {
  return std::pair(AddedRank(first), first.index) < std::pair(AddedRank(second), second.index);
}

}  // namespace marram
