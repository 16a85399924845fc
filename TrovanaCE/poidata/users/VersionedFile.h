// The frame of the online client's binary files: a few fixed words, then records. Core thread only.
#pragma once

#include <span>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/UserFile.h"

// Calls `read(stream)` behind the fixed words. False when the file is missing, begins otherwise or ends behind them.
template <class Read>
bool LoadVersionedFile(std::u16string_view path, std::span<const uint32_t> words, UserFile& file, Read read) {
  MemoryByteStream stream;
  if (!file.Load(path, stream.Bytes())) return false;
  bool isKnown = true;
  for (const uint32_t word : words) isKnown &= stream.Get<uint32_t>() == word;
  isKnown &= stream.Left() >= sizeof(uint32_t);
  if (isKnown) read(stream);
  if (!isKnown || !stream.Good()) file.Refuse();
  return isKnown;
}

template <class Write>
[[nodiscard]] bool SaveVersionedFile(std::u16string_view path, std::span<const uint32_t> words, UserFile& file,
                                     Write write) {
  MemoryByteStream stream;
  stream.Write(words.data(), words.size_bytes());
  write(stream);
  return file.Save(path, stream.Bytes().data(), stream.Size());
}

// Reads a count, and so many records with `read(stream)`. It stops at the first one that is cut, which is dropped.
template <class List, class Read>
List ReadCounted(ByteStream& stream, Read read) {
  List records;
  for (auto left = stream.Get<uint32_t>(); left > 0; --left) {
    auto record = read(stream);
    if (!stream.Good()) break;
    records.push_back(std::move(record));
  }
  return records;
}

template <class List, class Write>
void WriteCounted(ByteStream& stream, const List& records, Write write) {
  stream.WriteValue(static_cast<uint32_t>(records.size()));
  for (const auto& record : records) write(stream, record);
}
