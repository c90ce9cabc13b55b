#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace marram {

// Four characters, the first in the lowest byte.
using AbifName = std::uint32_t;

inline constexpr std::uint32_t kAbifEntryBytes = 28;
inline constexpr std::uint32_t kAbifHeaderBytes = 128;
// Data of up to this size stands in the entry's offset field.
inline constexpr std::uint32_t kAbifInlineBytes = 4;

// The element types whose data the module turns into host order.
enum AbifElementType : std::uint16_t {
  kAbifInteger = 4,
  kAbifFloat = 7,
  kAbifDate = 10,
  kAbifPascalText = 18,  // a byte with its length, then its characters
};

struct AbifDirEntry {
  AbifName name = 0;
  std::uint32_t number = 0;
  std::uint16_t elementType = 0;
  std::uint16_t elementSize = 0;
  std::uint32_t elementCount = 0;
  std::uint32_t dataSize = 0;
  std::uint32_t dataOffset = 0;
  std::uint32_t dataHandle = 0;
};

enum class AbifMode { kWriteOnly = -1, kRead = 0, kReadAndWrite = 1 };

struct AbifHandle {
  AbifMode mode = AbifMode::kRead;
  std::string path;
  std::vector<std::uint8_t> bytes;  // the file from its header on
  std::vector<AbifDirEntry> entries;
  std::uint32_t directoryOffset = 0;
  std::size_t nextEntry = 0;  // read position of next_abi_tag
};

struct AbifTagInfo {
  AbifName name = 0;
  std::uint32_t number = 0;
  std::uint16_t elementType = 0;
  std::uint16_t elementSize = 0;
  std::uint32_t count = 0;  // elements that the data really holds
};

struct AbifTag : AbifTagInfo {
  std::vector<std::uint8_t> data;  // elements in host order; texts have no terminator

  std::string_view Text() const {
    return {reinterpret_cast<const char*>(data.data()), data.size()};
  }
};

enum AbifOpenStatus {
  kAbifOpened = 0,
  kAbifNoMemory = 1,
  kAbifBadMode = 2,
  kAbifNoFile = 3,
  kAbifTooShort = 4,
  kAbifWrongHeader = 5,
  kAbifSmallDirectory = 6,  // opened: the directory's size has no room for all its entries
  kAbifShortDirectory = 7,  // opened: the file ends within the directory
};

// 0 for a text that hasn't four characters.
AbifName create_tag_name(std::string_view text);
std::string AbifNameText(AbifName name);

// The order of a written directory: by name, then by number.
bool tag_order(const AbifDirEntry& first, const AbifDirEntry& second);

// Mode "r" reads; "w" and "w+" create or empty the file, "w+" allows reading too.
std::unique_ptr<AbifHandle> open_abi_file(const std::string& path, std::string_view mode);
std::unique_ptr<AbifHandle> open_abi_file_detail(const std::string& path, std::string_view mode,
                                                 AbifOpenStatus& status);

// Nothing when there is no such entry, or when its data isn't in the file.
std::optional<AbifTag> get_abi_tag(const AbifHandle& handle, AbifName name, std::uint32_t number);

// The entry at the read position, which moves on; entries whose data is missing are passed over.
std::optional<AbifTag> next_abi_tag(AbifHandle& handle);
void rewind_abi_file(AbifHandle& handle);

// A number n above 0 finds exactly that entry, any other the first one numbered 1 - n or more.
std::optional<AbifTagInfo> get_abi_tag_info(const AbifHandle& handle, AbifName name,
                                            std::int32_t number);

// Stores `data`, elements in host order. 0, or -1 when the entry exists, the handle only reads or
// the data isn't info.elementSize x info.count bytes long.
int put_abi_tag(AbifHandle& handle, const AbifTagInfo& info, std::vector<std::uint8_t> data);

// Writes what was stored. 0, or -1 for no handle or a failed write; leaves the caller's pointer
// null.
int close_abi_file(std::unique_ptr<AbifHandle>& handle);

}  // namespace marram
