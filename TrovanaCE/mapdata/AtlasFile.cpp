#include "mapdata/AtlasFile.h"

#include <algorithm>
#include <cstring>

#include "TrUtils/files/Seal.h"
#include "geo/lines/PackedPoints.h"
#include "mapdata/AtlasFormat.h"

namespace {

// One of the tables that charts have parts of. Writers store every part by itself, so all that is taken is never more
// than the table holds: a damaged atlas can't ask for the same long text again and again.
template <class T>
class PartsReader {
public:
  bool Load(jStream& stream, ArrayRecord record) {
    if (!ReadArray(stream, record, table_)) return false;
    left_ = table_.Count();
    return true;
  }

  // As many as counted, or up to a zero.
  template <class Part>
  bool Take(uint32_t offset, uint32_t size, Part& part) {
    if (uint64_t{offset} + size > table_.Count() || size > left_) return false;
    left_ -= size;
    part.assign(table_.begin() + offset, table_.begin() + offset + size);
    return true;
  }
  template <class Part>
  bool TakeToZero(uint32_t offset, Part& part) {
    if (offset >= table_.Count()) return false;
    const T* end = std::find(table_.begin() + offset, table_.end(), T{});
    return end != table_.end() && Take(offset, static_cast<uint32_t>(end - table_.begin()) - offset, part);
  }

private:
  DynArray<T> table_;
  size_t left_ = 0;
};

struct AtlasTables {
  PartsReader<uint8_t> coverage;
  PartsReader<char16_t> names;
  PartsReader<char16_t> texts;
};

bool ReadChart(const AtlasChart& from, AtlasTables& tables, ChartRecord& to) {
  const auto readText = [&tables](uint32_t offset, std::u16string& text) {
    return offset == AtlasChart::kNoText || tables.texts.TakeToZero(offset, text);
  };
  to.version = from.version;
  to.subversion = from.subversion;
  to.rect = from.rect;
  to.maxScale = from.maxScale;
  to.displayScale = from.displayScale;
  to.centre = from.centre;
  to.flags = from.flags & ChartRecord::kAllFlags;
  std::memcpy(&to.fileStamp, from.fileStamp, sizeof to.fileStamp);
  to.mapId = from.mapId;
  to.parent = from.parent;
  to.roadElements = from.roadElements;
  to.value30 = from.value30;
  to.value32 = from.value32;
  to.codePage = from.codePage;
  const bool sound = !(from.flags & AtlasChart::kFreePlace) && tables.names.TakeToZero(from.name, to.path) &&
                     tables.coverage.Take(from.coverage, from.coverageSize, to.coverage) &&
                     readText(from.title, to.title) && readText(from.issueDate, to.issueDate) &&
                     readText(from.copyright, to.copyright) &&
                     (from.country == 0 || readText(from.country, to.country));
  // A chart that couldn't be opened one day may have been away only.
  to.Set(ChartRecord::kDamaged, to.coverage.empty());
  return sound;
}

// The tables of an atlas to be written.
struct AtlasImage {
  std::vector<AtlasChart> charts;
  std::vector<uint8_t> coverage;
  std::vector<char16_t> names;
  std::vector<char16_t> texts = {u'\0'};  // so that no text lies at 0

  void Add(const ChartRecord& from);
  static uint32_t AddText(std::vector<char16_t>& table, const std::u16string& text) {
    const auto offset = static_cast<uint32_t>(table.size());
    table.insert(table.end(), text.c_str(), text.c_str() + text.size() + 1);
    return offset;
  }
};

void AtlasImage::Add(const ChartRecord& from) {
  const auto addText = [this](const std::u16string& text, uint32_t none = AtlasChart::kNoText) {
    return text.empty() ? none : AddText(texts, text);
  };
  AtlasChart& to = charts.emplace_back();
  to.version = from.version;
  to.subversion = from.subversion;
  to.rect = from.rect;
  to.maxScale = from.maxScale;
  to.scale = to.displayScale = from.displayScale;
  to.centre = from.centre;
  to.flags = from.flags;
  to.name = AddText(names, from.path);
  to.title = addText(from.title);
  to.issueDate = addText(from.issueDate);
  to.coverage = static_cast<uint32_t>(coverage.size());
  to.coverageSize = static_cast<uint32_t>(from.coverage.size());
  to.coveragePoints = static_cast<uint32_t>(PackedPoints::Count(from.coverage));
  std::memcpy(to.fileStamp, &from.fileStamp, sizeof to.fileStamp);
  to.mapId = from.mapId;
  to.copyright = addText(from.copyright);
  to.parent = from.parent;
  to.roadElements = from.roadElements;
  to.value30 = from.value30;
  to.value32 = from.value32;
  to.country = addText(from.country, 0);
  to.codePage = from.codePage;
  coverage.insert(coverage.end(), from.coverage.begin(), from.coverage.end());
}

}  // namespace

bool ReadAtlas(jStream& stream, std::vector<ChartRecord>& charts) {
  charts.clear();
  std::vector<uint8_t> whole;
  if (!stream.ReadBytes(whole, stream.Size()) || IsSealBroken(whole) || !stream.Rewind()) return false;
  AtlasHeader header;
  DynArray<AtlasChart> records;
  AtlasTables tables;
  if (!stream.ReadExact(&header, sizeof header) || std::memcmp(header.magic, AtlasHeader::kMagic, 4) != 0 ||
      header.version != AtlasHeader::kVersion || !ReadArray(stream, header.charts, records) ||
      !tables.coverage.Load(stream, header.coverage) || !tables.names.Load(stream, header.names) ||
      !tables.texts.Load(stream, header.texts)) {
    return false;
  }
  std::vector<ChartRecord> read(records.Count());
  for (uint32_t i = 0; i < records.Count(); ++i) {
    const int parent = records[i].parent;
    if (parent < ChartRecord::kDetached || parent >= static_cast<int>(read.size())) return false;
    if (!ReadChart(records[i], tables, read[i])) return false;
  }
  charts = std::move(read);
  return !charts.empty();
}

bool WriteAtlas(std::u16string_view path, const ChartTable& charts) {
  AtlasImage image;
  for (const ChartRecord& chart : charts.Charts()) image.Add(chart);
  AtlasHeader header;
  header.bounds = charts.GetAtlasBounds();
  if (charts.FindNextGeneralMap() != -1) header.flags |= AtlasHeader::kHasGeneralMap;
  if (charts.FindNextTopChart() != -1) header.flags |= AtlasHeader::kHasTopChart;

  std::vector<uint8_t> file(sizeof header);
  const auto add = [&file]<class T>(const std::vector<T>& table) {
    const ArrayRecord record = {static_cast<uint32_t>(file.size()), static_cast<uint32_t>(table.size())};
    AppendBytes<T>(file, table);
    return record;
  };
  header.charts = add(image.charts);
  header.coverage = add(image.coverage);
  header.names = add(image.names);
  header.texts = add(image.texts);
  std::memcpy(file.data(), &header, sizeof header);
  AppendSeal(file);
  return WriteWholeFile(path, file.data(), file.size());
}
