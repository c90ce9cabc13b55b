/*
 * Reads seven known bytes to the end, then checks that failed reads and seeks leave the position
 * where it was.
 */
#include "common/byte_reader.hpp"

#include <array>

#include <gtest/gtest.h>

namespace common {
namespace {

constexpr std::array<std::uint8_t, 7> kBytes = {0x01, 0x82, 0x03, 0x84, 0x05, 0x06, 0xff};

TEST(ByteReaderTest, ReadsBigEndianNumbers) {
  ByteReader reader(kBytes);
  EXPECT_EQ(reader.U32(), 0x01820384u);
  EXPECT_EQ(reader.U16(), 0x0506);
  EXPECT_EQ(reader.U8(), 0xff);
  EXPECT_EQ(reader.Left(), 0u);
}

TEST(ByteReaderTest, AReadBeyondTheEndGivesNothingAndMovesNothing) {
  ByteReader reader(kBytes);
  ASSERT_TRUE(reader.Seek(5));
  EXPECT_FALSE(reader.U32());
  EXPECT_FALSE(reader.Bytes(UINT64_MAX));
  EXPECT_FALSE(reader.Seek(8));
  // Still reads from position 5, although three calls have failed since the seek.
  EXPECT_EQ(reader.U16(), 0x06ff);
  EXPECT_FALSE(reader.U8());
  // Position 7, just behind the last byte, is a valid place.
  EXPECT_TRUE(reader.Seek(7));
}

}  // namespace
}  // namespace common
