// The frame of the online client's binary files: a few fixed words, then records. A file that could not be read to its end
// is kept under another name when it is next saved. Core thread only.
#pragma once

#include <span>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/UtilFile.h"

// Calls `read(stream)` behind the fixed words. False when the file is missing, begins otherwise or holds no word behind them.
template <class Read>
bool LoadVersionedFile(std::u16string_view path, std::span<const uint32_t> words, bool& isDamaged, Read read) {
  MemoryByteStream stream;
  if (!ReadWholeFile(path, stream.Bytes())) return false;
  isDamaged = true;
  for (const uint32_t word : words) {
    if (stream.Get<uint32_t>() != word) return false;
  }
  if (stream.Left() < sizeof(uint32_t)) return false;
  read(stream);
  isDamaged = !stream.Good();
  return true;
}

template <class Write>
[[nodiscard]] bool SaveVersionedFile(std::u16string_view path, std::span<const uint32_t> words, bool& isDamaged,
                                     Write write) {
  MemoryByteStream stream;
  stream.Write(words.data(), words.size_bytes());
  write(stream);
  return WriteKeepingDamaged(path, stream.Bytes().data(), stream.Size(), isDamaged);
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
