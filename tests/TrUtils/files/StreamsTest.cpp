#include <gtest/gtest.h>

#include <cstring>
#include <numeric>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/jStream.h"
#include "TrUtils/wire/MapKey.h"
#include "support/TempDevice.h"

namespace {

std::vector<uint8_t> Counting(size_t size) {
  std::vector<uint8_t> bytes(size);
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

void WriteRecord(ByteStream& stream) {
  stream.WriteValue(uint16_t{7});
  stream.WriteText(u"Zürich");
  stream.WriteValue(GeoPoint{47.5, 8.5});
  stream.Flush();
}

void ExpectRecord(ByteStream& stream) {
  std::u16string text;
  EXPECT_EQ(stream.Get<uint16_t>(), 7);
  EXPECT_TRUE(stream.ReadText(text));
  EXPECT_EQ(text, u"Zürich");
  EXPECT_FALSE(stream.Peek(nullptr, 17));
  EXPECT_EQ(stream.Get<GeoPoint>(), (GeoPoint{47.5, 8.5}));
  EXPECT_TRUE(stream.Good());

  EXPECT_EQ(stream.Get<uint32_t>(), 0u);
  EXPECT_FALSE(stream.Good());
  stream.Seek(0);
  EXPECT_EQ(stream.Get<uint16_t>(), 0) << "failed once, failed for good";
}

}  // namespace

TEST(ByteStream, RecordsReadBackFromFileAndMemory) {
  TempDevice device;
  {
    const platform::File file(platform::OpenFile(u"\\record", "wb+"));
    FileByteStream stream(file.get());
    WriteRecord(stream);
    EXPECT_EQ(stream.Size(), 2u + 4 + 12 + 16);
    stream.Seek(0);
    ExpectRecord(stream);
  }
  MemoryByteStream memory;
  WriteRecord(memory);
  MemoryReader reader(memory.Bytes().data(), memory.Bytes().size());
  ExpectRecord(reader);
  memory.Seek(0);
  ExpectRecord(memory);
}

TEST(ByteStream, CountsThatTheRestCantHoldAreRefused) {
  for (const uint32_t count : {4u, 0x40000001u, 0xFFFFFFFFu}) {
    MemoryByteStream stream;
    stream.WriteValue(count);
    stream.WriteValue(uint64_t{0});
    stream.Seek(0);
    uint32_t read;
    EXPECT_FALSE(stream.ReadCount(read, 4));
    EXPECT_EQ(read, 0u);
    EXPECT_FALSE(stream.Good());
  }
}

TEST(jStream, WindowsOfOneFileKeepTheirOwnPlaces) {
  TempDevice device;
  const std::vector<uint8_t> bytes = Counting(250);
  ASSERT_TRUE(WriteWholeFile(u"\\data", bytes.data(), bytes.size()));
  UtilFile file;
  ASSERT_TRUE(file.OpenRead(u"\\data"));
  jWindowStream first(file, 10, 100);
  jWindowStream rest(file, 200);
  jWindowStream outside(file, 300, 5);
  EXPECT_EQ(rest.Size(), 50u);
  EXPECT_EQ(outside.Size(), 0u);

  uint8_t buffer[200];
  EXPECT_EQ(first.Read(buffer, 60), 60u);
  EXPECT_EQ(rest.ReadTemp(100).size(), 50u);
  EXPECT_EQ(first.Read(buffer, 60), 40u);
  EXPECT_EQ(buffer[0], 70);
  EXPECT_EQ(first.Read(buffer, 60), 0u);
  EXPECT_TRUE(first.Seek(100));
  EXPECT_FALSE(first.Seek(101));
}

TEST(jStream, ArraysReadBackOrAreRefused) {
  TempDevice device;
  MapKey key;
  std::iota(key.begin(), key.end(), 1);
  std::vector<uint32_t> numbers(1000);
  std::iota(numbers.begin(), numbers.end(), 0);
  ArrayRecord record;
  UtilFile file(u"\\table");
  ASSERT_TRUE(file.OpenWrite());
  file.Write("head", 4);
  ASSERT_TRUE(WriteArray(file, std::span<const uint32_t>(numbers), record));
  ASSERT_TRUE(file.Close());

  std::vector<uint8_t> bytes;
  ASSERT_TRUE(ReadWholeFile(u"\\table", bytes));
  XorWithKey32(key, bytes.data() + record.offset, bytes.size() - record.offset);
  jMemStream stream(bytes);
  DynArray<uint32_t> read;
  ASSERT_TRUE(ReadArray(stream, record, read, &key));
  EXPECT_TRUE(std::equal(numbers.begin(), numbers.end(), read.begin(), read.end()));

  for (const ArrayRecord bad :
       {ArrayRecord{4, 1001}, ArrayRecord{5, 1000}, ArrayRecord{4, 0x40000000}, ArrayRecord{0xFFFFFFFF, 1}}) {
    EXPECT_FALSE(ReadArray(stream, bad, read));
    EXPECT_TRUE(read.Empty());
  }
}

TEST(MapKey, CyclesAndMixes) {
  MapKey key;
  std::iota(key.begin(), key.end(), 100);
  std::vector<uint8_t> zeroes(100);
  XorWithKey32(key, zeroes.data(), 100);
  EXPECT_EQ(zeroes[35], key[3]);
  XorWithKey32(key, zeroes.data(), 100);
  XorWithKey31(key, zeroes.data(), 100);
  EXPECT_EQ(zeroes[64], key[2]);

  MapKey mixed = {};
  ScrambleKeyMix(mixed, 0x04030201);
  EXPECT_EQ(mixed[6], 3);
  const uint8_t bytes[] = {1, 2, 3};
  ScrambleKeyMixBytes(mixed, bytes, 3);
  EXPECT_EQ(mixed[31], 4 ^ 2);
}
