#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace marram {

// Some programs put a MacBinary header in front of a file. All offsets of the file count from its
// end.
inline constexpr std::size_t kMacBinaryBytes = 128;

// The length of that header, 0 or 128, judged by the file's first bytes.
std::size_t FindPrefixLength(std::span<const std::uint8_t> start, std::string_view magic);

bool StartsWith(std::span<const std::uint8_t> bytes, std::string_view text);

enum class FileStart { kMagic, kOther, kUnreadable };

// Reads a file whole, without its prefix. Of a file that doesn't begin with `magic` only the start
// is read: it may be anything, of any size.
FileStart ReadPrefixedFile(const std::string& path, std::string_view magic,
                           std::vector<std::uint8_t>& bytes);

}  // namespace marram
