#include <gtest/gtest.h>
#include <liblzf/lzf.h>

#include <cstring>
#include <fstream>
#include <random>

#include "TrUtils/files/PackedReader.h"
#include "TrUtils/files/RangeFileSource.h"
#include "TrUtils/files/ZipArchive.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes SomeText(size_t size) {
  std::minstd_rand random(5);
  Bytes bytes(size);
  for (uint8_t& byte : bytes) byte = static_cast<uint8_t>('a' + random() % 4);
  return bytes;
}

void AddValue(Bytes& out, uint32_t value) {
  for (int shift = 0; shift < 32; shift += 8) out.push_back(static_cast<uint8_t>(value >> shift));
}

void AddHeader(Bytes& out, uint32_t second, uint32_t third) {
  out.insert(out.end(), {'r', 'T', 'P', 'Z'});
  AddValue(out, second);
  AddValue(out, third);
}

// Every third block is stored as it is.
Bytes Pack(const Bytes& plain, size_t blockSize) {
  Bytes out;
  AddHeader(out, static_cast<uint32_t>(plain.size()), 0x00010000);
  for (size_t at = 0, number = 0; at < plain.size(); at += blockSize, ++number) {
    const uint32_t size = static_cast<uint32_t>(std::min(blockSize, plain.size() - at));
    Bytes packed(size);
    const uint32_t packedSize = number % 3 == 2 ? 0 : lzf_compress(plain.data() + at, size, packed.data(), size - 1);
    AddHeader(out, size, packedSize);
    const uint8_t* data = packedSize ? packed.data() : plain.data() + at;
    out.insert(out.end(), data, data + (packedSize ? packedSize : size));
  }
  return out;
}

bool Unpack(const Bytes& packed, Bytes& plain) {
  const auto reader = PackedReader::Open(std::make_unique<jMemStream>(std::span<const uint8_t>(packed)));
  return reader && reader->ReadBytes(plain, reader->Size());
}

void WriteFile(const std::string& path, const Bytes& bytes) {
  std::filesystem::remove(path);  // some file systems wait for the disk when a file is written over
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

Bytes ReadFile(const std::string& path) {
  std::ifstream in(path, std::ios::binary);
  return Bytes(std::istreambuf_iterator<char>(in), {});
}

}  // namespace

TEST(PackedReader, UnpacksInAnyPiecesAndStartsOver) {
  const Bytes plain = SomeText(10000);
  const auto reader = PackedReader::Open(std::make_unique<jMemStream>(Pack(plain, 999)));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->Size(), 10000u);
  for (const size_t piece : {1, 998, 5000, 20000}) {
    Bytes read;
    for (;;) {
      const std::span<const uint8_t> part = reader->ReadTemp(piece);
      if (part.empty()) break;
      read.insert(read.end(), part.begin(), part.end());
    }
    EXPECT_EQ(read, plain) << "in pieces of " << piece;
    EXPECT_TRUE(reader->Rewind());
  }
  Bytes nothing;
  EXPECT_TRUE(Unpack(Pack({}, 1), nothing));
}

TEST(PackedReader, RefusesEveryCutAndChangedCount) {
  const Bytes plain = SomeText(600);
  const Bytes packed = Pack(plain, 200);
  Bytes out;
  for (size_t length = 0; length < packed.size(); ++length) {
    EXPECT_FALSE(Unpack(Bytes(packed.begin(), packed.begin() + length), out)) << "cut at " << length;
    EXPECT_TRUE(out.empty());
  }
  // The sizes in the headers of the item, the first block and its packed data.
  for (const size_t place : {4, 16, 20}) {
    for (const uint32_t size : {1u, 199u, 201u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
      Bytes changed = packed;
      std::memcpy(&changed[place], &size, 4);
      EXPECT_FALSE(Unpack(changed, out)) << size << " at " << place;
    }
  }
}

TEST(RangeFileSource, ReadsStoredAndPackedMembers) {
  TempDevice device;
  const Bytes plain = SomeText(3000);
  const Bytes packed = Pack(plain, 1000);
  Bytes file = plain;
  file.insert(file.end(), packed.begin(), packed.end());
  WriteFile(device.Root() + "/chart", file);

  RangeFileSource source;
  ASSERT_TRUE(source.Open(u"\\chart"));
  const SourceMember stored{.offset = 100, .size = 500};
  const SourceMember squeezed{.offset = 3000, .size = static_cast<uint32_t>(packed.size()), .packed = true};
  Bytes read;
  EXPECT_TRUE(source.ReadMember(stored, read));
  EXPECT_EQ(read, Bytes(plain.begin() + 100, plain.begin() + 600));
  EXPECT_TRUE(source.ReadMember(squeezed, read));
  EXPECT_EQ(read, plain);
  EXPECT_TRUE(source.OpenStream(stored)->IsSeekable());
  EXPECT_FALSE(source.OpenStream(squeezed)->IsSeekable());

  const auto loaded = source.LoadStream(squeezed);
  source.Close();
  ASSERT_TRUE(loaded && loaded->Seek(2999));
  EXPECT_EQ(loaded->ReadTemp(9)[0], plain[2999]);
  EXPECT_FALSE(source.ReadMember(stored, read));

  ASSERT_TRUE(source.Open(source.GetPath()));
  EXPECT_FALSE(source.ReadMember({.offset = 0, .size = 0xFFFFFFFF}, read));
  EXPECT_FALSE(source.ReadMember({.offset = 100, .size = 500, .packed = true}, read));
}

TEST(ZipArchive, FindsAndReadsMembers) {
  TempDevice device;
  const Bytes text = SomeText(1'500'000);
  const std::string big(text.begin(), text.end());
  ASSERT_TRUE(WriteTestZip(device.Root() + "/pack.rsr",
                           {{"Main.xml", "first"}, {"day/", ""}, {"day/Big.bmp", big}, {"MAIN.XML", "second"}},
                           0x5A217C44));
  ZipArchive archive;
  ASSERT_TRUE(archive.Open(u"\\pack.rsr"));
  ASSERT_EQ(archive.Entries().size(), 4u);
  EXPECT_EQ(archive.Entries()[1].name, "day/");

  Bytes read;
  ASSERT_TRUE(archive.ReadMember({"main.XML"}, read));
  EXPECT_EQ(std::string(read.begin(), read.end()), "first");
  EXPECT_EQ(archive.FindEntry("main.xml")->dosTime, 0x5A217C44u);
  EXPECT_EQ(archive.FindEntry("main.xml")->crc, crc32(0, reinterpret_cast<const Bytef*>("first"), 5));
  EXPECT_TRUE(archive.ReadMember({"day/"}, read));
  EXPECT_EQ(archive.FindEntry("main"), nullptr);
  EXPECT_FALSE(archive.ReadMember({"main.xml2"}, read));

  UtilFile out(u"\\big.bmp");
  ASSERT_TRUE(out.OpenWrite());
  EXPECT_TRUE(archive.ExtractMember({"day/big.bmp"}, out));
  ASSERT_TRUE(out.Close());
  EXPECT_EQ(ReadFile(device.Root() + "/big.bmp"), text);

  const auto first = archive.OpenStream({"day/big.bmp"});
  const auto second = archive.OpenStream({"main.xml"});
  EXPECT_TRUE(first->ReadTemp(10).empty()) << "one stream at a time";
  EXPECT_EQ(second->ReadTemp(10).size(), 5u);
}

TEST(ZipArchive, RefusesWhatIsDamaged) {
  TempDevice device;
  const std::string path = device.Root() + "/pack.rsr";
  const Bytes text = SomeText(300);
  ASSERT_TRUE(WriteTestZip(path, {{"a", "first"}, {"b", std::string(text.begin(), text.end())}}));
  const Bytes whole = ReadFile(path);
  for (size_t length = 0; length < whole.size(); ++length) {
    WriteFile(path, Bytes(whole.begin(), whole.begin() + length));
    EXPECT_FALSE(ZipArchive().Open(u"\\pack.rsr")) << "cut at " << length;
  }
  // Any single changed byte: every member that still arrives is the right one.
  for (size_t at = 0; at < whole.size(); ++at) {
    Bytes changed = whole;
    changed[at] ^= 0xFF;
    WriteFile(path, changed);
    ZipArchive archive;
    Bytes read;
    const bool arrived = archive.Open(u"\\pack.rsr") && archive.ReadMember({"b"}, read);
    EXPECT_TRUE(!arrived || read == text) << "changed at " << at;
  }
}

TEST(ZipArchive, OpensItsFileAgainAfterADeviceError) {
  TempDevice device;
  const std::string path = device.Root() + "/pack.rsr";
  const Bytes text = SomeText(100000);
  ASSERT_TRUE(WriteTestZip(path, {{"a", std::string(text.begin(), text.end())}}, 0, false));
  const Bytes whole = ReadFile(path);
  ZipArchive archive;
  ASSERT_TRUE(archive.Open(u"\\pack.rsr"));
  std::filesystem::resize_file(path, 50);
  Bytes read;
  EXPECT_FALSE(archive.ReadMember({"a"}, read));
  EXPECT_FALSE(archive.ReadMember({"a"}, read));
  WriteFile(path, whole);
  EXPECT_TRUE(archive.ReadMember({"a"}, read));
  EXPECT_EQ(read, text);
}
