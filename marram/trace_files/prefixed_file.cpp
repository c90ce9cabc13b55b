/*
 * Loads a file into memory and drops a MacBinary header in front of it, if there seems to be one.
 * ReadPrefixedFile first reads just enough to find the prefix and the magic, and goes on to the
 * rest only when the magic matches.
 */
#include "marram/trace_files/prefixed_file.hpp"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>

namespace marram {
namespace {

// Appends up to `most` bytes.
void ReadMore(std::ifstream& file, std::size_t most, std::vector<std::uint8_t>& bytes) {
  constexpr std::size_t kBlockBytes = std::size_t{1} << 16;
  // Growing block by block keeps memory near the file's real size, even when `most` is the
  // vector's maximum. A short read sets the stream's fail state, which ends the loop.
  while (most > 0 && file) {
    const std::size_t before = bytes.size();
    const std::size_t wanted = std::min(most, kBlockBytes);
    bytes.resize(before + wanted);
    file.read(reinterpret_cast<char*>(bytes.data() + before), static_cast<std::streamsize>(wanted));
    const auto count = static_cast<std::size_t>(file.gcount());
    bytes.resize(before + count);
    most -= count;
  }
}

}  // namespace

std::size_t FindPrefixLength(std::span<const std::uint8_t> start, std::string_view magic) {
  constexpr std::array<std::size_t, 3> kZeroBytes{0, 74, 82};
  // Magic at the very start rules out a prefix, whatever the later bytes are.
  if (StartsWith(start, magic) || start.size() < kMacBinaryBytes) return 0;
  return std::ranges::all_of(kZeroBytes, [&](std::size_t i) { return start[i] == 0; })
             ? kMacBinaryBytes
             : 0;
}

bool StartsWith(std::span<const std::uint8_t> bytes, std::string_view text) {
  return bytes.size() >= text.size() &&
         std::equal(text.begin(), text.end(), bytes.begin(), [](char letter, std::uint8_t byte) {
           return letter == static_cast<char>(byte);
         });
}

FileStart ReadPrefixedFile(const std::string& path, std::string_view magic,
                           std::vector<std::uint8_t>& bytes) {
  bytes.clear();
  std::error_code error;
  std::ifstream file(path, std::ios::binary);
  if (!file || std::filesystem::is_directory(path, error)) return FileStart::kUnreadable;
  // 256 bytes hold a prefix and 128 bytes after it, so a caller given kOther can still tell
  // whether a full header was there.
  ReadMore(file, 2 * kMacBinaryBytes, bytes);
  const std::size_t prefix = FindPrefixLength(bytes, magic);
  bytes.erase(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(prefix));
  if (!StartsWith(bytes, magic)) return FileStart::kOther;
  ReadMore(file, bytes.max_size(), bytes);
  return FileStart::kMagic;
}

}  // namespace marram
