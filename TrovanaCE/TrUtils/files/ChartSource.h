// A container file with many members: a chart with its tables and sheets, a package, the skin.
//
// Archives find a member by its name, range files by its place and whether it is packed; readers pass all of it and
// needn't know what they read from. What a damaged container claims is checked: a member arrives whole or not at all.
// Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/files/jStream.h"

struct SourceMember {
  std::string_view name = {};
  uint32_t offset = 0;
  uint32_t size = 0;  // as stored
  bool packed = false;
};

class ChartSource {
public:
  virtual ~ChartSource() = default;

  // Opens a container, after closing the previous one.
  virtual bool Open(std::u16string_view path) = 0;
  virtual void Close() = 0;
  // Returns the path of the last file opened, also after Close.
  virtual const std::u16string& GetPath() const = 0;

  // Opens a member, which is unpacked as it is read, or returns null when it is missing. The stream must not outlive
  // the source. Packed members and those of archives can only be read from start to end. An archive has one stream at a
  // time: opening the next ends the previous one.
  virtual std::unique_ptr<jStream> OpenStream(const SourceMember& member) = 0;

  // A small archive can unpack to gigabytes, so no member is read that is larger than its reader can use. The limits are
  // far above what a text or picture of the skin, or any table that is held in memory, needs.
  static constexpr uint32_t kMaxResource = 32 << 20, kMaxTable = 256 << 20;

  // Reads the whole member into memory. The stream can seek anywhere and may outlive the source.
  std::unique_ptr<jStream> LoadStream(const SourceMember& member);
  // On failure the bytes are left empty.
  bool ReadMember(const SourceMember& member, std::vector<uint8_t>& bytes, uint32_t maxSize = kMaxTable);
  // Writes the member at the file's current position. A member that proves damaged may have been written in part.
  bool ExtractMember(const SourceMember& member, UtilFile& file);
};
