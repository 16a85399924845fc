// Streams that charts, road graphs and packages are read through: a whole file, a range of an open one, or memory.
//
// Read answers how many bytes came, which is less than asked only at the end or on an error. Not shared between threads.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "TrUtils/DynArray.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/wire/Crc.h"
#include "TrUtils/wire/MapKey.h"

class jStream {
public:
  jStream() = default;
  jStream(const jStream&) = delete;
  jStream& operator=(const jStream&) = delete;
  virtual ~jStream() = default;

  virtual bool IsSeekable() const { return true; }
  virtual uint32_t Size() const = 0;
  virtual bool Seek(uint32_t position) = 0;  // false past the end
  virtual uint32_t Tell() const = 0;
  virtual size_t Read(void* buffer, size_t size) = 0;

  bool Rewind() { return Seek(0); }
  bool ReadExact(void* buffer, size_t size) { return Read(buffer, size) == size; }
  // The size may come from a damaged file: these two reserve memory only for what really comes.
  // Up to size bytes in the stream's own buffer, valid until the next call.
  virtual std::span<const uint8_t> ReadTemp(size_t size);
  // Reads exactly `size` bytes. On failure the vector is empty.
  bool ReadBytes(std::vector<uint8_t>& bytes, size_t size);

protected:
  std::vector<uint8_t> temp_;

private:
  size_t ReadGrowing(std::vector<uint8_t>& bytes, size_t size);
};

class jFileStream final : public jStream {
public:
  bool Open(std::u16string_view path) { return file_.OpenRead(path); }

  uint32_t Size() const override { return file_.Size(); }
  bool Seek(uint32_t position) override { return file_.Seek(position); }
  uint32_t Tell() const override { return file_.Tell(); }
  size_t Read(void* buffer, size_t size) override { return file_.ReadSome(buffer, size); }

private:
  UtilFile file_;
};

// A range of a file that somebody else keeps open; several windows may share one file, each keeps its own place.
class jWindowStream final : public jStream {
public:
  static constexpr uint32_t kToEnd = 0xFFFFFFFF;
  jWindowStream(UtilFile& file, uint32_t start, uint32_t length = kToEnd);

  uint32_t Size() const override { return length_; }
  bool Seek(uint32_t position) override;
  uint32_t Tell() const override { return position_; }
  size_t Read(void* buffer, size_t size) override;

private:
  UtilFile& file_;
  uint32_t start_;
  uint32_t length_ = 0;
  uint32_t position_ = 0;
};

// Reads bytes that somebody else owns, or that it is given; ReadTemp hands them out in place.
class jMemStream final : public jStream {
public:
  explicit jMemStream(std::span<const uint8_t> bytes) : bytes_(bytes) {}
  explicit jMemStream(std::vector<uint8_t>&& bytes) {
    temp_ = std::move(bytes);
    bytes_ = temp_;
  }

  uint32_t Size() const override { return static_cast<uint32_t>(bytes_.size()); }
  bool Seek(uint32_t position) override;
  uint32_t Tell() const override { return position_; }
  size_t Read(void* buffer, size_t size) override;
  std::span<const uint8_t> ReadTemp(size_t size) override;

private:
  std::span<const uint8_t> bytes_;
  uint32_t position_ = 0;
};

// Where an array lies in a binary file.
struct ArrayRecord {
  uint32_t offset = 0;
  uint32_t count = 0;
};
static_assert(sizeof(ArrayRecord) == 8);

// Reads the array whole, descrambled with the key when there is one. An array that the stream can't hold is refused
// before anything is reserved, and leaves the result empty.
template <class T>
bool ReadArray(jStream& stream, ArrayRecord record, DynArray<T>& out, const MapKey* key = nullptr) {
  out.Reset();
  if (record.count == 0) return true;
  const uint64_t bytes = uint64_t{record.count} * sizeof(T);
  if (uint64_t{record.offset} + bytes > stream.Size() || !stream.Seek(record.offset)) return false;
  if (!out.Extend(record.count) || !stream.ReadExact(out.Data(), bytes)) {
    out.Free();
    return false;
  }
  if (key) XorWithKey32(*key, reinterpret_cast<uint8_t*>(out.Data()), bytes);
  return true;
}

// Writes the array at the file's place and answers where it lies. The running sum grows by its checksum.
template <class T>
bool WriteArray(UtilFile& file, std::span<const T> array, ArrayRecord& record, uint32_t* checksumSum = nullptr) {
  record = {file.Tell(), static_cast<uint32_t>(array.size())};
  if (checksumSum) *checksumSum += Crc32Plain(array.data(), array.size_bytes());
  return file.Write(array.data(), array.size_bytes());
}
