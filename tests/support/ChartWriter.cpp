#include "mapdata/ChartWriter.h"

SheetWriter::SheetWriter(const Options& options) : options_(options) {
  info.lon = 30;
  info.lat = info.refLat = 60;
  info.scale = 10000;
  info.unitsPerMetre = 100000;
  info.unitsPerMm = 100;
  info.shift = options.shift;
  info.shortPoints = options.shortPoints;
  info.originX = options.originX;
  info.originY = options.originY;
}

uint32_t SheetWriter::AddGeometry(const Points& points, const std::vector<int16_t>& heights) {
  const uint32_t count = static_cast<uint32_t>(points.size());
  uint32_t start = AddPoint(points.front()), end = AddPoint(points.back());
  if (!heights.empty()) {
    const uint32_t place = static_cast<uint32_t>(geometryAttributes_.size() / 2);
    Append(geometryAttributes_, start);  // a Uint24 and a free byte
    for (const int16_t height : heights) Append(geometryAttributes_, height);
    start = place | SheetGeometryRecord::kHasHeights;
  }
  if (count > 2) {
    start |= SheetGeometryRecord::kHasStream;
    const uint32_t place = static_cast<uint32_t>(streams_.size());
    if (options_.geometryRects) {
      start |= SheetGeometryRecord::kHasRect | (options_.shortRects ? SheetGeometryRecord::kShortRect : 0);
      AppendRect(streams_, BoundsOf(points));
    }
    Append(streams_, Uint24(end));
    if (count - 2 <= 127) {
      streams_.push_back(static_cast<uint8_t>((count - 2) * 2));
    } else {
      Append(streams_, Uint16((count - 2) * 2 + 1));
    }
    for (uint32_t i = 1; i + 1 < count; ++i) {
      AppendStep(StoredX(points[i - 1].x), StoredX(points[i].x));
      AppendStep(StoredY(points[i - 1].y), StoredY(points[i].y));
    }
    end = place;
  }
  geometries_.push_back({Uint24(start), Uint24(end)});
  info.maxPoints = std::max(info.maxPoints, count);
  bounds_.push_back(BoundsOf(points));
  return static_cast<uint32_t>(geometries_.size()) - 1;
}

void SheetWriter::AddText(uint32_t code, std::u16string_view text) {
  AddAttribute(code, SheetValueType::kText, Uint24(static_cast<uint32_t>(texts_.size())));
  for (const char16_t c : text) {
    const auto found = std::find(alphabet_.begin(), alphabet_.end(), c);
    texts_.push_back(static_cast<uint8_t>(found - alphabet_.begin()));
    if (found == alphabet_.end()) alphabet_.push_back(c);
  }
  texts_.push_back(kTextEnd);
  textUnits_ += static_cast<uint32_t>(text.size()) + 1;
}

void SheetWriter::AddPointObject(uint32_t objectClass, PlanePoint point) {
  AddObject(SheetObjectRecord::kPoint, 1, AddPoint(point), objectClass);
}

void SheetWriter::AddLineOrArea(uint8_t kind, uint32_t objectClass,
                                const std::vector<std::pair<uint32_t, uint32_t>>& elements) {
  const uint32_t place = static_cast<uint32_t>(parts_.size() / 3);
  if (options_.objectRects) {
    MapRect rect = kNoBounds;
    for (const auto& [geometry, flags] : elements) {
      rect.Extend(bounds_[geometry].left, bounds_[geometry].top);
      rect.Extend(bounds_[geometry].right, bounds_[geometry].bottom);
    }
    AppendRect(parts_, rect);
    parts_.resize((parts_.size() + 2) / 3 * 3);
    kind |= SheetObjectRecord::kHasRect | (options_.shortRects ? SheetObjectRecord::kShortRect : 0);
  }
  for (const auto& [geometry, flags] : elements) Append(parts_, SheetPart::Make(geometry, flags));
  AddObject(kind, static_cast<uint32_t>(elements.size()), place, objectClass);
}

void SheetWriter::AddTriangles(const Bytes& list) {
  parts_.insert(parts_.end(), list.begin(), list.end());
  parts_.resize((parts_.size() + 2) / 3 * 3);
  info.flags |= SheetInfo::kHasTriangles;
}

void SheetWriter::SetOrder(std::vector<Uint24> order) {
  order_ = std::move(order);
  info.flags |= SheetInfo::kOrderedObjects;
}

void SheetWriter::SetCoarse(uint32_t above, std::vector<Uint24> objects) {
  coarse_ = std::move(objects);
  info.coarseAbove = above;
}

Bytes SheetWriter::Build() const {
  SheetBlockHeader header;
  header.info = info;
  header.info.objectCount = static_cast<uint32_t>(objects_.size());
  header.info.geometryCount = static_cast<uint32_t>(geometries_.size());
  SheetTables tables;
  Bytes block(sizeof header + sizeof tables);
  tables.objects = AppendTable(block, objects_);
  tables.parts = AppendTable(block, parts_);
  tables.parts.count /= 3;
  tables.geometries = AppendTable(block, geometries_);
  tables.streams = AppendTable(block, streams_);
  tables.points = AppendTable(block, points_);
  tables.points.count /= options_.shortPoints ? 4 : 6;
  tables.attributes = AppendTable(block, allAttributes_);
  tables.geometryAttributes = AppendTable(block, geometryAttributes_);
  tables.geometryAttributes.count /= 2;
  tables.alphabet = AppendTable(block, alphabet_);
  tables.texts = AppendTable(block, texts_);
  tables.coarseObjects = AppendTable(block, coarse_);
  tables.objectOrder = AppendTable(block, order_);
  std::memcpy(block.data(), &header, sizeof header);
  std::memcpy(block.data() + sizeof header, &tables, sizeof tables);
  return block;
}

MapRect SheetWriter::BoundsOf(const Points& points) {
  MapRect rect = kNoBounds;
  for (const PlanePoint& point : points) rect.Extend(point.x, point.y);
  return rect;
}

uint32_t SheetWriter::AddPoint(PlanePoint point) {
  const uint32_t x = StoredX(point.x), y = StoredY(point.y);
  const uint32_t size = options_.shortPoints ? 4 : 6;
  const auto [known, isNew] = known_.emplace(uint64_t{x} << 32 | y, points_.size() / size);
  if (isNew && options_.shortPoints) Append(points_, SheetPoint16{Uint16(x), Uint16(y)});
  if (isNew && !options_.shortPoints) Append(points_, SheetPoint24{Uint24(x), Uint24(y)});
  return known->second;
}

void SheetWriter::AppendRect(Bytes& out, const MapRect& rect) const {
  for (const uint32_t side : {StoredX(rect.left), StoredY(rect.top), StoredX(rect.right), StoredY(rect.bottom)}) {
    if (options_.shortRects) {
      Append(out, Uint16(side));
    } else {
      Append(out, Uint24(side));
    }
  }
}

void SheetWriter::AppendStep(uint32_t from, uint32_t to) {
  const int32_t step = static_cast<int32_t>(to - from);
  if (step >= -64 && step < 64) {
    streams_.push_back(step & 0x7F);
  } else if (step >= -8192 && step < 8192) {
    streams_.push_back(static_cast<uint8_t>(0x80 | (step >> 8 & 0x3F)));
    streams_.push_back(static_cast<uint8_t>(step));
  } else {
    streams_.push_back(kFullStep);
    Append(streams_, Uint24(to));
  }
}

void SheetWriter::AddObject(uint8_t kind, uint32_t partCount, uint32_t place, uint32_t objectClass) {
  const uint32_t offset = static_cast<uint32_t>(allAttributes_.size());
  objects_.push_back({kind, Uint16(partCount), Uint24(place), Uint24(offset)});
  Append(allAttributes_, Uint16(objectClass));
  Append(allAttributes_, attributeCount_);
  allAttributes_.insert(allAttributes_.end(), attributes_.begin(), attributes_.end());
  attributes_.clear();
  attributeCount_ = 0;
  info.textUnits = std::max(info.textUnits, textUnits_);
  textUnits_ = 0;
}

ChartWriter::ChartWriter() : values_(kChartValueCount, kNoValue) {
  Set(ChartNumber::kSheetFormat, kSheetFormatA);
  Set(ChartNumber::kCodePage, 65001);
}

void ChartWriter::AddMember(std::string_view name, Bytes bytes, bool packed) {
  ChartSheetRecord sheet;
  sheet.name = AddText(name);
  sheet.rect = {-1000, -1000, 1000, 1000};
  sheet.flags = packed ? ChartSheetRecord::kPacked : 0;
  sheet.size = static_cast<uint32_t>(bytes.size());
  sheets_.push_back(sheet);
  names_.emplace_back(name);
  members_.push_back(std::move(bytes));
}

void ChartWriter::AddSheet(std::string_view name, Bytes bytes, ChartGroup group, uint32_t areaHeight,
                           uint32_t largestScale) {
  group.firstSheet = static_cast<uint16_t>(sheets_.size());
  group.sheetCount = 1;
  groups_.push_back(group);
  AddMember(name, std::move(bytes));
  sheets_.back().rect = group.rect;
  sheets_.back().areaHeight = areaHeight;
  sheets_.back().largestScale = largestScale;
}

Bytes ChartWriter::Build(uint32_t drawnMembers) const {
  ChartFileHeader header;
  Bytes file(sizeof header);
  std::vector<ChartSheetRecord> sheets = sheets_;
  for (size_t i = 0; i < sheets.size(); ++i) sheets[i].offset = AppendTable(file, members_[i]).offset;
  std::vector<uint32_t> order(sheets.size());
  for (uint32_t i = 0; i < order.size(); ++i) order[i] = i;
  std::ranges::sort(order, [this](uint32_t a, uint32_t b) { return StrCmpFold(names_[a], names_[b]) < 0; });

  std::vector<ChartGroup> groups = groups_;
  if (groups.empty()) {
    groups.push_back({.rect = {-1000, -1000, 1000, 1000}, .sheetCount = static_cast<uint16_t>(drawnMembers)});
  }
  ChartLayer layer;
  layer.rect = kNoBounds;
  for (const ChartGroup& group : groups) {
    layer.rect.Extend(group.rect.left, group.rect.top);
    layer.rect.Extend(group.rect.right, group.rect.bottom);
  }
  layer.groupCount = static_cast<uint16_t>(groups.size());
  header.layers = AppendTable(file, std::vector{layer});
  header.groups = AppendTable(file, groups);
  header.sheets = AppendTable(file, sheets);
  header.sheetOrder = AppendTable(file, order);
  header.bytePool = AppendTable(file, bytePool_);
  header.widePool = AppendTable(file, std::vector<char16_t>{u'R', u'\0'});
  header.values = AppendTable(file, values_);
  header.subMaps = AppendTable(file, subMaps_);
  std::memcpy(file.data(), &header, sizeof header);
  return file;
}

uint32_t ChartWriter::AddText(std::string_view text) {
  const uint32_t offset = static_cast<uint32_t>(bytePool_.size());
  bytePool_.insert(bytePool_.end(), text.begin(), text.end());
  bytePool_.push_back(0);
  return offset;
}
