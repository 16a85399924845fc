#include <gtest/gtest.h>

#include <vector>

#include "TrUtils/wire/Crc.h"
#include "TrUtils/wire/Digest.h"

namespace {

ByteSpan Bytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

TEST(Checksum, KnownValues) {
  EXPECT_EQ(Crc32("123456789", 9), 0xCBF43926u);
  EXPECT_EQ(Crc32(nullptr, 0), 0u);
  EXPECT_EQ(Crc32Plain("abc", 3), 0x5AEB2AAEu);
}

// Caches and charts on the devices were summed bit by bit.
TEST(Checksum, FilesAreSummedByTheBitwiseRule) {
  std::vector<uint8_t> data(200);
  for (size_t i = 0; i < data.size(); ++i) data[i] = static_cast<uint8_t>(i * i + 7 * i);
  uint32_t expected = 0x1234567;
  for (size_t size = 0; size <= data.size(); ++size) {
    ASSERT_EQ(Crc32Update(0x1234567, data.data(), size), expected) << size;
    if (size == data.size()) break;
    expected ^= data[size];
    for (int bit = 0; bit < 8; ++bit) expected = expected & 1 ? expected >> 1 ^ 0xEDB88321 : expected >> 1;
  }
  const uint32_t half = Crc32Update(0x1234567, data.data(), 77);
  EXPECT_EQ(Crc32Update(half, data.data() + 77, data.size() - 77), expected);
}

TEST(Digest, PiecesCountAsOneText) {
  const Digest initial = {0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF,
                          0xFE, 0xDC, 0xBA, 0x98, 0x76, 0x54, 0x32, 0x10};
  EXPECT_EQ(DigestBytes({}), initial);

  std::string text(65, 'x');
  const ByteSpan pieces[] = {Bytes(text).first(1), {}, Bytes(text).subspan(1, 63), Bytes(text).last(1)};
  EXPECT_EQ(DigestPieces(pieces), DigestBytes(Bytes(text)));
  // The last block is filled up with 0 to 62.
  std::string padded = text;
  for (char c = 0; c < 63; ++c) padded += c;
  EXPECT_EQ(DigestBytes(Bytes(padded)), DigestBytes(Bytes(text)));
  EXPECT_NE(DigestBytes(Bytes(text).first(64)), DigestBytes(Bytes(text)));
}

// A request as the servers expect it, worked out apart from this code: length in sixteenths, checksum, scrambled body.
TEST(Digest, RequestFrame) {
  std::vector<uint8_t> body = {7, 0, 0, 0, 0, 0, 0x00, 0x10, 0, 0, 0, 0, 0, 0, 0, 0};
  const std::vector<uint8_t> plain = body;
  const uint32_t checksum = DigestCrc32(body);
  EXPECT_EQ(checksum, 0x344B99F0u);
  ScrambleBuffer(checksum, body);
  const std::vector<uint8_t> sent = {0x6E, 0x65, 0x0D, 0x6E, 0xB4, 0x8A, 0x63, 0x30,
                                     0x3C, 0x75, 0x90, 0x65, 0x27, 0x00, 0x25, 0x85};
  EXPECT_EQ(body, sent);
  ScrambleBuffer(checksum, body);
  EXPECT_EQ(body, plain);
}

}  // namespace
