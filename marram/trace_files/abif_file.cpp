/*
 * Reads ABIF trace files into memory and builds new ones there. Opening to read loads the whole
 * file into the handle and decodes its directory into entries; the getters look up an entry and
 * copy its data out of those bytes. Opening to write saves a provisional header, put_abi_tag then
 * appends data to the buffer and collects entries, and close_abi_file adds the sorted directory
 * and saves the result. Buffer, entries and read position all live in the handle. Numbers are
 * big-endian in the file and swapped on the way in and out.
 */
#include "marram/trace_files/abif_file.hpp"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <new>
#include <span>

#include "common/byte_reader.hpp"
#include "common/save_file.hpp"
#include "marram/trace_files/prefixed_file.hpp"

namespace marram {
namespace {

constexpr std::string_view kMagic = "ABIF";
constexpr std::uint16_t kVersion = 101;
constexpr std::uint16_t kDirectoryType = 1023;
// Four bytes of magic, two of version and 12 into the directory's own entry: 4 + 2 + 12 = 18.
constexpr std::size_t kDirectorySizeOffset = 18;  // of the directory's count, size and offset

std::array<std::uint8_t, 4> BigEndian(std::uint32_t value) {
  return {static_cast<std::uint8_t>(value >> 24), static_cast<std::uint8_t>(value >> 16),
          static_cast<std::uint8_t>(value >> 8), static_cast<std::uint8_t>(value)};
}

void Append16(std::vector<std::uint8_t>& bytes, std::uint16_t value) {
  bytes.push_back(static_cast<std::uint8_t>(value >> 8));
  bytes.push_back(static_cast<std::uint8_t>(value));
}

void Append32(std::vector<std::uint8_t>& bytes, std::uint32_t value) {
  const auto word = BigEndian(value);
  bytes.insert(bytes.end(), word.begin(), word.end());
}

// Writes the fields in the order in which ReadEntry takes them, 28 bytes in all, so the two must
// change together.
void AppendEntry(std::vector<std::uint8_t>& bytes, const AbifDirEntry& entry) {
  for (const char letter : AbifNameText(entry.name)) {
    bytes.push_back(static_cast<std::uint8_t>(letter));
  }
  Append32(bytes, entry.number);
  Append16(bytes, entry.elementType);
  Append16(bytes, entry.elementSize);
  Append32(bytes, entry.elementCount);
  Append32(bytes, entry.dataSize);
  Append32(bytes, entry.dataOffset);
  // The handle field goes out as 0, whatever the entry holds.
  Append32(bytes, 0);
}

std::optional<AbifDirEntry> ReadEntry(common::ByteReader& reader) {
  // This one check covers the unchecked reads below, which take 28 bytes together.
  if (reader.Left() < kAbifEntryBytes) return std::nullopt;
  const auto name = *reader.Bytes(4);
  AbifDirEntry entry;
  entry.name = create_tag_name({reinterpret_cast<const char*>(name.data()), name.size()});
  entry.number = *reader.U32();
  entry.elementType = *reader.U16();
  entry.elementSize = *reader.U16();
  entry.elementCount = *reader.U32();
  entry.dataSize = *reader.U32();
  entry.dataOffset = *reader.U32();
  entry.dataHandle = *reader.U32();
  return entry;
}

// Turns big-endian elements into host order, or back.
void SwapElements(std::span<std::uint8_t> data, std::uint16_t type, std::uint16_t elementSize) {
  if constexpr (std::endian::native == std::endian::big) return;
  std::size_t step = 0;
  // Integers of other sizes, and types not named here, keep the byte order of the file.
  if (type == kAbifInteger && (elementSize == 2 || elementSize == 4)) step = elementSize;
  if (type == kAbifFloat || type == kAbifDate) step = 4;
  if (step == 0) return;
  const std::size_t width = type == kAbifDate ? 2 : step;  // of a date, only the year is a number
  // Reversing is its own inverse, which lets Fetch and put_abi_tag share this loop. Bytes behind
  // the last whole element stay as they are.
  for (std::size_t i = 0; i + step <= data.size(); i += step) {
    std::ranges::reverse(data.subspan(i, width));
  }
}

AbifTagInfo Describe(const AbifDirEntry& entry) {
  // A count that the data can't fill is cut down: 6 bytes of 2-byte elements make 3, however many
  // the entry claims. An element size of 0 gives a count of 0 instead of a division by zero.
  const std::uint32_t room = entry.elementSize == 0 ? 0 : entry.dataSize / entry.elementSize;
  return {entry.name, entry.number, entry.elementType, entry.elementSize,
          std::min(entry.elementCount, room)};
}

std::optional<AbifTag> Fetch(const AbifHandle& handle, const AbifDirEntry& entry) {
  AbifTag tag;
  static_cast<AbifTagInfo&>(tag) = Describe(entry);
  if (entry.dataSize <= kAbifInlineBytes) {
    // The offset field was read as a number, so writing it big-endian again restores the bytes as
    // they stood in the file: with a data size of 2, 0x61620000 gives 'a' and 'b'.
    const auto word = BigEndian(entry.dataOffset);
    tag.data.assign(word.begin(), word.begin() + entry.dataSize);
  } else {
    common::ByteReader reader(handle.bytes);
    // Offset and size come from the file and may point past its end. The tag is then given up, not
    // cut short.
    if (!reader.Seek(entry.dataOffset)) return std::nullopt;
    const auto data = reader.Bytes(entry.dataSize);
    if (!data) return std::nullopt;
    tag.data.assign(data->begin(), data->end());
  }
  SwapElements(tag.data, tag.elementType, tag.elementSize);
  return tag;
}

AbifOpenStatus ReadDirectory(AbifHandle& handle) {
  common::ByteReader reader(handle.bytes);
  if (reader.Left() < kAbifHeaderBytes) return kAbifTooShort;
  if (!reader.Seek(kMagic.size())) return kAbifTooShort;
  // Magic, version and entry take 34 of the 128 bytes checked above, so these reads can't come
  // back empty.
  const std::uint16_t version = *reader.U16();
  const AbifDirEntry directory = *ReadEntry(reader);
  // Only the low byte of the version counts: 0x0165 passes, as 0x65 is 101, but 0x0066 doesn't.
  if ((version & 0xff) != kVersion || directory.name != create_tag_name("tdir")) {
    return kAbifWrongHeader;
  }
  // Computed in 64 bits, since 28 times a large count overflows 32.
  const std::uint64_t wanted = std::uint64_t{kAbifEntryBytes} * directory.elementCount;
  const std::uint64_t claimed = std::min<std::uint64_t>(wanted, directory.dataSize);
  handle.directoryOffset = directory.dataOffset;
  if (!reader.Seek(directory.dataOffset)) return kAbifTooShort;
  const bool isShort = reader.Left() < claimed;
  // A reader over the claimed bytes alone ends the loop at the directory's end instead of the
  // file's. Of 60 bytes it yields two entries and ignores the last 4.
  reader = common::ByteReader(*reader.Bytes(std::min<std::uint64_t>(claimed, reader.Left())));
  while (const auto entry = ReadEntry(reader)) handle.entries.push_back(*entry);
  if (handle.entries.empty()) return kAbifTooShort;
  if (isShort) return kAbifShortDirectory;
  return claimed < wanted ? kAbifSmallDirectory : kAbifOpened;
}

AbifOpenStatus OpenForReading(AbifHandle& handle) {
  switch (ReadPrefixedFile(handle.path, kMagic, handle.bytes)) {
    case FileStart::kUnreadable:
      return kAbifNoFile;
    case FileStart::kOther:
      // Here bytes holds only the start of the file, which is enough to tell whether a whole
      // header was there.
      return handle.bytes.size() < kAbifHeaderBytes ? kAbifTooShort : kAbifWrongHeader;
    case FileStart::kMagic:
      break;
  }
  return ReadDirectory(handle);
}

std::string_view AsText(const std::vector<std::uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

AbifOpenStatus OpenForWriting(AbifHandle& handle) {
  handle.bytes.assign(kMagic.begin(), kMagic.end());
  Append16(handle.bytes, kVersion);
  // Count, size and offset stay 0 until WriteDirectory overwrites them in place.
  AbifDirEntry directory;
  directory.name = create_tag_name("tdir");
  directory.number = 1;
  directory.elementType = kDirectoryType;
  directory.elementSize = kAbifEntryBytes;
  AppendEntry(handle.bytes, directory);
  handle.bytes.resize(kAbifHeaderBytes, 0xff);
  // Saving the bare header at once reveals an unwritable path on opening, not only on closing.
  return common::SaveFile(handle.path, AsText(handle.bytes)) ? kAbifOpened : kAbifNoFile;
}

bool WriteDirectory(AbifHandle& handle) {
  // Until now the entries stand in the order they were put. No two share name and number, so the
  // sorted order is unambiguous.
  std::ranges::sort(handle.entries, tag_order);
  const auto count = static_cast<std::uint32_t>(handle.entries.size());
  std::vector<std::uint8_t> sizes;
  Append32(sizes, count);
  Append32(sizes, count * kAbifEntryBytes);
  // The directory goes behind all data, so its offset is the buffer's size before the entries are
  // appended.
  Append32(sizes, static_cast<std::uint32_t>(handle.bytes.size()));
  std::ranges::copy(sizes, handle.bytes.begin() + kDirectorySizeOffset);
  for (const AbifDirEntry& entry : handle.entries) AppendEntry(handle.bytes, entry);
  return common::SaveFile(handle.path, AsText(handle.bytes));
}

}  // namespace

AbifName create_tag_name(std::string_view text) {
  if (text.size() != 4) return 0;
  AbifName name = 0;
  // Going from the last character to the first leaves the first in the lowest byte: "DATA" becomes
  // 0x41544144. The cast stops characters above 0x7f from spreading their sign over the others.
  for (int i = 3; i >= 0; --i) name = name << 8 | static_cast<std::uint8_t>(text[i]);
  return name;
}

std::string AbifNameText(AbifName name) {
  std::string text;
  for (int i = 0; i < 4; ++i) text += static_cast<char>(name >> (8 * i) & 0xff);
  return text;
}

bool tag_order(const AbifDirEntry& first, const AbifDirEntry& second) {
  // Compares the texts because in the packed numbers the last character would weigh most.
  return std::pair(AbifNameText(first.name), first.number) <
         std::pair(AbifNameText(second.name), second.number);
}

std::unique_ptr<AbifHandle> open_abi_file(const std::string& path, std::string_view mode) {
  AbifOpenStatus status = kAbifOpened;
  return open_abi_file_detail(path, mode, status);
}

// A handle may come with a status other than kAbifOpened, as a damaged directory can still yield
// entries. Running out of memory becomes a status too, not an exception.
std::unique_ptr<AbifHandle> open_abi_file_detail(const std::string& path, std::string_view mode,
                                                 AbifOpenStatus& status) try {
  auto handle = std::make_unique<AbifHandle>();
  handle->path = path;
  if (mode == "r") {
    status = OpenForReading(*handle);
  } else if (mode == "w" || mode == "w+") {
    handle->mode = mode == "w" ? AbifMode::kWriteOnly : AbifMode::kReadAndWrite;
    status = OpenForWriting(*handle);
  } else {
    status = kAbifBadMode;
  }
  const bool isOpen =
      status == kAbifOpened || status == kAbifSmallDirectory || status == kAbifShortDirectory;
  return isOpen ? std::move(handle) : nullptr;
} catch (const std::bad_alloc&) {
  status = kAbifNoMemory;
  return nullptr;
}

// If a file repeats a name and number, the first entry wins. With "w+" this also finds tags not
// saved yet, since their data is already in the handle.
std::optional<AbifTag> get_abi_tag(const AbifHandle& handle, AbifName name, std::uint32_t number) {
  if (handle.mode == AbifMode::kWriteOnly) return std::nullopt;
  const auto entry = std::ranges::find_if(handle.entries, [&](const AbifDirEntry& candidate) {
    return candidate.name == name && candidate.number == number;
  });
  return entry == handle.entries.end() ? std::nullopt : Fetch(handle, *entry);
}

std::optional<AbifTag> next_abi_tag(AbifHandle& handle) {
  if (handle.mode == AbifMode::kWriteOnly) return std::nullopt;
  while (handle.nextEntry < handle.entries.size()) {
    // The position moves before the outcome of Fetch is known, so an entry without data isn't
    // tried again.
    if (auto tag = Fetch(handle, handle.entries[handle.nextEntry++])) return tag;
  }
  return std::nullopt;
}

void rewind_abi_file(AbifHandle& handle) { handle.nextEntry = 0; }

std::optional<AbifTagInfo> get_abi_tag_info(const AbifHandle& handle, AbifName name,
                                            std::int32_t number) {
  // 0 asks for 1 or more, -2 for 3 or more. The smallest 32-bit number would overflow without the
  // wider type.
  const std::int64_t least = number > 0 ? number : 1 - std::int64_t{number};
  const auto entry = std::ranges::find_if(handle.entries, [&](const AbifDirEntry& candidate) {
    return candidate.name == name &&
           (number > 0 ? candidate.number == least : candidate.number >= least);
  });
  if (entry == handle.entries.end()) return std::nullopt;
  return Describe(*entry);
}

int put_abi_tag(AbifHandle& handle, const AbifTagInfo& info, std::vector<std::uint8_t> data) {
  const std::uint64_t size = std::uint64_t{info.elementSize} * info.count;
  const bool isKnown = std::ranges::any_of(handle.entries, [&](const AbifDirEntry& entry) {
    return entry.name == info.name && entry.number == info.number;
  });
  // The size limit keeps the offsets of data and directory within their 32-bit fields. A refused
  // call leaves the handle unchanged.
  if (handle.mode == AbifMode::kRead || isKnown || size != data.size() ||
      handle.bytes.size() + size > std::numeric_limits<std::uint32_t>::max()) {
    return -1;
  }
  AbifDirEntry entry{info.name,        info.number, info.elementType,
                     info.elementSize, info.count,  static_cast<std::uint32_t>(size)};
  SwapElements(data, info.elementType, info.elementSize);
  if (size > kAbifInlineBytes) {
    entry.dataOffset = static_cast<std::uint32_t>(handle.bytes.size());
    handle.bytes.insert(handle.bytes.end(), data.begin(), data.end());
  } else if (size > 0) {
    // Pads short data with zeros and reads it as one big-endian number, the reverse of Fetch: 'a',
    // 'b' becomes 0x61620000.
    data.resize(kAbifInlineBytes);
    entry.dataOffset = *common::ByteReader(data).U32();
  }
  handle.entries.push_back(entry);
  return 0;
}

int close_abi_file(std::unique_ptr<AbifHandle>& handle) {
  if (!handle) return -1;
  // Stored tags reach the file only here. The handle is released even if the write fails, so the
  // caller can't try again with it.
  const bool written = handle->mode == AbifMode::kRead || WriteDirectory(*handle);
  handle.reset();
  return written ? 0 : -1;
}

}  // namespace marram
