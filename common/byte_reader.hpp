#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace common {

// Reads big-endian numbers from a block of bytes. Nothing is ever read beyond its end: such a read
// gives no value and moves nothing.
class ByteReader {
 public:
  explicit ByteReader(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

  std::size_t Position() const { return position_; }
  std::size_t Left() const { return bytes_.size() - position_; }
  [[nodiscard]] bool Seek(std::uint64_t position);

  std::optional<std::uint8_t> U8();
  std::optional<std::uint16_t> U16();
  std::optional<std::uint32_t> U32();
  std::optional<std::span<const std::uint8_t>> Bytes(std::uint64_t count);

 private:
  template <class Number>
  std::optional<Number> Read();

  std::span<const std::uint8_t> bytes_;
  std::size_t position_ = 0;
};

}  // namespace common
