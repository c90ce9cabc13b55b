/*
 * Numbers go through Read, which gets its bytes from Bytes; Bytes and Seek check the end before
 * they move the position.
 */
#include "common/byte_reader.hpp"

namespace common {

template <class Number>
std::optional<Number> ByteReader::Read() {
  const auto bytes = Bytes(sizeof(Number));
  if (!bytes) return std::nullopt;
  std::uint32_t value = 0;
  // The first byte ends up highest: 0x01, 0x82 give 0x0182.
  for (const std::uint8_t byte : *bytes) value = value << 8 | byte;
  return static_cast<Number>(value);
}

bool ByteReader::Seek(std::uint64_t position) {
  if (position > bytes_.size()) return false;
  position_ = static_cast<std::size_t>(position);
  return true;
}

std::optional<std::uint8_t> ByteReader::U8() { return Read<std::uint8_t>(); }
std::optional<std::uint16_t> ByteReader::U16() { return Read<std::uint16_t>(); }
std::optional<std::uint32_t> ByteReader::U32() { return Read<std::uint32_t>(); }

std::optional<std::span<const std::uint8_t>> ByteReader::Bytes(std::uint64_t count) {
  // Comparing with what is left avoids position_ + count, which could wrap for a huge count.
  if (count > Left()) return std::nullopt;
  const auto bytes = bytes_.subspan(position_, static_cast<std::size_t>(count));
  position_ += bytes.size();
  return bytes;
}

}  // namespace common
