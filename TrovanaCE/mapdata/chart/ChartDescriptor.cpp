#include "mapdata/chart/ChartDescriptor.h"

#include <algorithm>
#include <array>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/RangeFileSource.h"
#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "mapdata/chart/SheetDecoderA.h"
#include "mapdata/chart/SheetDecoderB.h"

namespace {

bool HasExtension(std::u16string_view path, std::u16string_view extension) {
  return WcsICmp(PathExtension(path), extension) == 0;
}

// An object set's version and its size, which tell which of two is the newer one.
struct ObjectSetAge {
  std::array<uint16_t, 3> version = {};
  uint32_t size = 0;

  bool operator==(const ObjectSetAge&) const = default;
};

bool ReadAge(jStream& stream, ObjectSetAge& age) {
  constexpr size_t kHeaderSize = 224;
  std::array<uint16_t, kHeaderSize / 2> header;
  if (!stream.ReadExact(header.data(), kHeaderSize) || !stream.Rewind()) return false;
  age = {{header[3], header[4], header[5]}, stream.Size()};
  return true;
}

}  // namespace

bool ChartDescriptor::Open(std::u16string_view path) { return HasExtension(path, u".trmap") && Load(path); }

bool ChartDescriptor::Load(std::u16string_view path) {
  *this = {};
  if (HasExtension(path, u".trmap")) {
    source_ = std::make_unique<RangeFileSource>();
    binary_ = source_->Open(path) && header_.Read(*source_);
    loaded_.resize(header_.Sheets().size());
    return binary_;
  }
  if (!HasExtension(path, u".dcm")) return false;
  source_ = std::make_unique<ZipArchive>();
  std::vector<uint8_t> text;
  return source_->Open(path) && source_->ReadMember({.name = "Catalog"}, text) &&
         header_.Parse({reinterpret_cast<const char*>(text.data()), text.size()}, path);
}

bool ChartDescriptor::FindSheet(std::string_view name, SourceMember& member) const {
  if (!binary_) {
    member = {.name = name};
    return source_ && !name.empty() && source_->OpenStream(member);
  }
  const ChartSheetRecord* sheet = header_.FindSheet(name);
  if (sheet) member = MemberOf(*sheet);
  return sheet && member.size != 0;
}

SourceMember ChartDescriptor::MemberOf(const ChartSheetRecord& sheet) const {
  return {header_.NameOf(sheet), sheet.offset, sheet.size, (sheet.flags & ChartSheetRecord::kPacked) != 0};
}

bool ChartDescriptor::ReadSheet(std::string_view name, std::vector<uint8_t>& bytes) const {
  SourceMember member;
  return FindSheet(name, member) && source_->ReadMember(member, bytes);
}

bool ChartDescriptor::ExtractSheetToFile(std::string_view name, std::u16string_view path) const {
  SourceMember member;
  UtilFile file;
  return FindSheet(name, member) && file.OpenWrite(path) && source_->ExtractMember(member, file) && file.Close();
}

std::shared_ptr<const SheetDecoder> ChartDescriptor::OpenSheetDecoder(ChartText name) {
  const auto known = std::ranges::find(named_, name, &NamedDecoder::name);
  if (known != named_.end()) return known->decoder;
  const ChartSheetRecord* sheet = header_.FindSheet(header_.GetText(name));
  const auto decoder = sheet ? LoadSheet(header_.IndexOf(*sheet)) : nullptr;
  named_.push_back({name, decoder});
  return decoder;
}

std::shared_ptr<const SheetDecoder> ChartDescriptor::LoadSheet(uint32_t sheet) const {
  const std::optional<uint32_t> format = header_.GetValue(ChartNumber::kSheetFormat);
  if (sheet >= loaded_.size() || !format) return nullptr;
  std::shared_ptr<const SheetDecoder> known = loaded_[sheet].lock();
  if (known) return known;
  std::shared_ptr<SheetDecoder> decoder;
  if (*format == kSheetFormatA) {
    decoder = std::make_shared<SheetDecoderA>();
  } else {
    decoder = std::make_shared<SheetDecoderB>();
  }
  if (!decoder->Open(*source_, MemberOf(header_.Sheets()[sheet]))) return nullptr;
  loaded_[sheet] = decoder;
  return decoder;
}

std::unique_ptr<jStream> ChartDescriptor::OpenObjectStream(std::u16string_view folder, ChartText key, bool seekable,
                                                           bool compareWithCopy) const {
  const std::string_view name = header_.GetText(key);
  if (name.empty()) return nullptr;
  SourceMember member;
  std::unique_ptr<jStream> stream;
  if (FindSheet(name, member)) {
    stream = source_->OpenStream(member);
    if (stream && seekable && !stream->IsSeekable()) stream = source_->LoadStream(member);
    if (!stream || !compareWithCopy) return stream;
  }

  const std::u16string copyPath = ResolveBelow(folder, MbToWcs(name, kCpCyrillic));
  auto copy = std::make_unique<jFileStream>();
  if (copyPath.empty() || !copy->Open(copyPath)) return stream;
  ObjectSetAge own, copied;
  if (!stream) return copy;
  if (!ReadAge(*stream, own)) return nullptr;
  const bool newer = ReadAge(*copy, copied) && (copied.version > own.version || copied == own);
  if (newer) return copy;
  return stream;
}
