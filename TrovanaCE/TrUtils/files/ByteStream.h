// Streams that records are written to and read from, field by field and little endian: files, packets, backups.
//
// A stream that failed once stays failed: every later transfer answers false. So a reader may read a whole record and
// ask Good() at its end. Values that couldn't be read are zero. Not shared between threads.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "TrUtils/GeoRect.h"
#include "TrUtils/MapTypes.h"

class ByteStream {
public:
  virtual ~ByteStream() = default;

  virtual bool Write(const void* data, size_t size) = 0;
  virtual bool Read(void* data, size_t size) = 0;
  virtual bool Seek(uint32_t position) = 0;
  virtual uint32_t Tell() const = 0;
  virtual uint32_t Size() const = 0;
  virtual void Flush() {}

  // Reads without moving. A null buffer asks whether that much is left.
  bool Peek(void* data, size_t size);
  uint32_t Left() const { return Size() > Tell() ? Size() - Tell() : 0; }

  // True when the stream is open and no transfer has failed.
  bool Good() const { return !failed_; }
  void Fail() { failed_ = true; }

  template <class T>
  bool WriteValue(const T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    return Write(&value, sizeof value);
  }
  template <class T>
  bool ReadValue(T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    T read;
    const bool ok = Read(&read, sizeof read);
    value = ok ? read : T{};
    return ok;
  }
  template <class T>
  T Get() {
    T value{};
    ReadValue(value);
    return value;
  }

  // Reads a u32 count of items of at least itemSize bytes each. It fails when the rest of the stream can't hold that
  // many.
  bool ReadCount(uint32_t& count, size_t itemSize);

  // Writes a u32 count of UTF-16 units, then the units.
  bool WriteText(std::u16string_view text);
  bool ReadText(std::u16string& text);

protected:
  bool failed_ = false;
};

class FileByteStream final : public ByteStream {
public:
  // The stream doesn't own the file; the caller closes it.
  explicit FileByteStream(std::FILE* file) : file_(file) { failed_ = !file; }

  bool Write(const void* data, size_t size) override;
  bool Read(void* data, size_t size) override;
  bool Seek(uint32_t position) override;
  uint32_t Tell() const override;
  uint32_t Size() const override;
  void Flush() override;

private:
  std::FILE* file_;
};

// The base of both streams over memory. It keeps the position, which may be set past the end.
class MemoryStream : public ByteStream {
public:
  bool Read(void* data, size_t size) override;
  bool Seek(uint32_t position) override {
    position_ = position;
    return true;
  }
  uint32_t Tell() const override { return position_; }

protected:
  virtual const uint8_t* Data() const = 0;

  uint32_t position_ = 0;
};

// Grows as it is written to.
class MemoryByteStream final : public MemoryStream {
public:
  MemoryByteStream() = default;
  explicit MemoryByteStream(std::vector<uint8_t> bytes) : bytes_(std::move(bytes)) {}

  bool Write(const void* data, size_t size) override;
  uint32_t Size() const override { return static_cast<uint32_t>(bytes_.size()); }

  std::vector<uint8_t>& Bytes() { return bytes_; }
  const std::vector<uint8_t>& Bytes() const { return bytes_; }

private:
  const uint8_t* Data() const override { return bytes_.data(); }

  std::vector<uint8_t> bytes_;
};

// Reads bytes that somebody else owns.
class MemoryReader final : public MemoryStream {
public:
  MemoryReader(const void* data, size_t size);

  bool Write(const void*, size_t) override {
    failed_ = true;
    return false;
  }
  uint32_t Size() const override { return size_; }

private:
  const uint8_t* Data() const override { return data_; }

  const uint8_t* data_;
  uint32_t size_;
};
