#include "overlays/online/AdvDinPoiLayer.h"

#include <algorithm>
#include <set>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "mapdata/MapsDocument.h"
#include "overlays/online/PointPainter.h"

namespace {

constexpr uint32_t kStyleCode = 1;  // All places have the styles of this class.
constexpr uint32_t kFrameColor = 0x808080;
constexpr int kFrameWidth = 2;
constexpr int kCornerRadius = 4;
constexpr int kOpaque = 256;

std::u16string_view ChartTitle(int32_t chart) {
  const MapsDocument* maps = GetCoreContext().maps;
  const ChartRecord* record = maps ? maps->GetChart(chart) : nullptr;
  return record ? std::u16string_view(record->title) : u"";
}

// False when the update says nothing of the record's own fields.
bool SetInfo(AdvPoiRecord& record, const AdvPoiUpdate& update) {
  const bool hasCode = update.code != record.kNoCode;
  if (hasCode) record.codeChanged = std::exchange(record.code, update.code) != update.code;
  record.label = update.label.value_or(record.label);
  record.text = update.text.value_or(record.text);
  record.showFrom = update.showFrom.value_or(record.showFrom);
  record.showTo = update.showTo.value_or(record.showTo);
  record.byteValue = update.byteValue.value_or(record.byteValue);
  return hasCode || update.label || update.text || update.showFrom || update.showTo || update.byteValue;
}

}  // namespace

AdvDinPoiLayer::AdvDinPoiLayer(TrResCatalog* catalog, std::u16string_view cacheFolder)
    : catalog_(catalog), cache_(cacheFolder), cachedIds_(cache_.LoadCodes()) {
  LoadMissingRecords();
}

bool AdvDinPoiLayer::SetPois(WireRecords groups, WireRecords points) {
  if (groups.empty() || points.empty()) {
    points_.Assign({});
    return true;
  }
  MemoryReader groupReader(groups.data(), groups.size()), pointReader(points.data(), points.size());
  std::vector<OnlinePoint> listed;
  for (PlaceGroup group; groupReader.ReadValue(group);) {
    for (int i = 0; i < group.count; ++i) {
      WirePosition position;
      if (!pointReader.ReadValue(position)) return false;
      listed.push_back({static_cast<uint32_t>(group.id), group.number, position.ToGeo()});
    }
  }
  points_.Assign(std::move(listed));
  SyncCodes();
  return true;
}

bool AdvDinPoiLayer::AddPoints(int32_t id, WireRecords points, size_t count, bool replace) {
  if (points.empty()) count = 0;
  if (count && (points.size() % sizeof(GeoPoint) || points.size() / sizeof(GeoPoint) != count)) return false;
  const auto kind = static_cast<uint32_t>(id);
  MemoryReader reader(points.data(), points.size());
  std::vector<OnlinePoint> listed;
  while (listed.size() < count) listed.push_back({.kind = kind, .position = reader.Get<GeoPoint>()});
  points_.AddUngrouped(kind, std::move(listed), replace);
  SyncCodes();
  return true;
}

std::vector<int32_t> AdvDinPoiLayer::ListedIds() const {
  std::set<int32_t> ids;
  for (const OnlinePoint& point : points_.All()) ids.insert(static_cast<int32_t>(point.kind));
  return {ids.begin(), ids.end()};
}

void AdvDinPoiLayer::SyncCodes() {
  std::vector<int32_t> listed = ListedIds();
  if (listed.size() == cachedIds_.size()) {
    // A list of the same length that shares no id with the cached one is accepted only when it comes a second time.
    std::erase_if(cachedIds_, [&](int32_t id) { return !std::ranges::binary_search(listed, id); });
    if (cachedIds_.empty()) return;
  }
  cachedIds_ = std::move(listed);
  LoadMissingRecords();
  static_cast<void>(cache_.SaveCodes(cachedIds_));  // What the cache loses is only fetched again.
}

void AdvDinPoiLayer::LoadMissingRecords() {
  for (const int32_t id : cachedIds_) {
    if (records_.contains(id)) continue;
    if (std::optional<AdvPoiRecord> record = cache_.Load(id)) records_.emplace(id, std::move(*record));
  }
}

void AdvDinPoiLayer::Update(const AdvPoiUpdate& update) {
  AdvPoiRecord& record = records_[update.id];
  if (update.scaleClass >= 0 && update.scaleClass < record.kScaleClasses) SetPicture(record, update);
  if (!update.infoPicture.empty())
    TakePicture(record.infoPicture, update.infoPicture, cache_.InfoPicturePath(update.id));
  const bool hasInfo = SetInfo(record, update);
  const bool hasDetails = !update.details.empty() && record.details.Parse(update.details);
  if ((hasInfo || hasDetails) && record.IsValid()) static_cast<void>(cache_.WriteInfoFile(update.id, record));
}

void AdvDinPoiLayer::SetPicture(AdvPoiRecord& record, const AdvPoiUpdate& update) {
  jBitmap& picture = record.pictures[update.scaleClass];
  if (!update.picture.empty()) TakePicture(picture, update.picture, cache_.PicturePath(update.id, update.scaleClass));
  if (update.mask.empty()) return;
  jBitmap mask;
  TakePicture(mask, update.mask, cache_.MaskPath(update.id, update.scaleClass));
  if (!update.picture.empty() && !picture.IsEmpty()) picture.SetAlphaMask(mask);
}

void AdvDinPoiLayer::TakePicture(jBitmap& picture, WireRecords bmp, const std::u16string& path) {
  picture.LoadFromMemory(bmp);
  picture.name = cache_.Write(path, bmp) ? path : u"";
}

std::vector<AdvPoiCode> AdvDinPoiLayer::GetRequestList() const {
  std::vector<AdvPoiCode> list;
  for (const auto& [id, record] : records_) list.push_back({id, record.code});
  for (const int32_t id : ListedIds()) {
    const AdvPoiRecord* record = FindInfo(id);
    if (!record || record->codeChanged) list.push_back({id, record ? record->code : AdvPoiRecord::kNoCode});
  }
  return list;
}

std::vector<DinPoiHit> AdvDinPoiLayer::FindNear(GeoPoint centre, double radiusKm) const {
  std::vector<DinPoiHit> hits;
  points_.FindNear(centre, radiusKm, hits);
  return hits;
}

const AdvPoiRecord* AdvDinPoiLayer::FindInfo(int32_t id) const {
  const auto found = records_.find(id);
  return found == records_.end() ? nullptr : &found->second;
}

void AdvDinPoiLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                          TrDeclutterGrid&) {
  if (points_.All().empty()) return;
  const TopicLook look(catalog_, u"AdvDinPoi", params.scale);
  TrPresentation::Variant* variant = look.HasStyles() ? look.FindVariant(kStyleCode) : nullptr;
  if (!variant) return;

  PointPainter painter(device, params, camera, &grid_);
  const std::u16string_view chart = ChartTitle(params.currentChart);
  const StyleColors night = look.NightColors();
  const double now = OleNow();
  uint32_t id = 0, drawn = 0;
  points_.ForEachInside(params.visibleMap, [&](const OnlinePoint& point, MapPoint place) {
    if (point.kind != id) stats_.Record(chart, std::exchange(id, point.kind), std::exchange(drawn, 0));
    const AdvPoiRecord* record = FindInfo(static_cast<int32_t>(id));
    if (!record || !record->IsValid() || !record->IsShownAt(now)) return;
    if (painter.MoveTo(place) && !painter.IsPointTaken() && DrawPoint(painter, *variant, *record, night)) ++drawn;
  });
  stats_.Record(chart, id, drawn);
}

// True when the place's picture or name has been drawn.
bool AdvDinPoiLayer::DrawPoint(PointPainter& painter, TrPresentation::Variant& variant, const AdvPoiRecord& record,
                               StyleColors night) {
  const jBitmap& picture = record.pictures[std::clamp(painter.Device().GetIconLevel(), 0, record.kScaleClasses - 1)];
  painter.SetIconSize({picture.GetWidth(), picture.GetHeight()});
  bool isDrawn = false;
  const auto count = [&](bool drawn) { return isDrawn |= drawn, drawn; };
  painter.DrawStyles(variant, [&](TrPresentation::Style& style) {
    if (auto* text = std::get_if<TextStyle>(&style)) return count(DrawName(painter, *text, record.label, night));
    if (auto* symbol = std::get_if<SymbolStyle>(&style)) return painter.DrawSymbol(*symbol, night.background);
    auto* icon = std::get_if<IconStyle>(&style);
    if (!icon) return false;
    if (!picture.IsEmpty()) return count(DrawPicture(painter, *icon, picture));
    // The room of a picture that hasn't come yet is kept free.
    painter.Device().MeasureIcon(painter.At(), *icon);
    painter.Reserve(icon->placed.box);
    return true;
  });
  return isDrawn;
}

bool AdvDinPoiLayer::DrawPicture(PointPainter& painter, IconStyle icon, const jBitmap& picture) {
  const int width = picture.GetWidth(), height = picture.GetHeight(), lift = largestMargin_ + kFrameWidth;
  const ScreenPoint at = painter.At(), shift = {icon.offset.x - width / 2, icon.offset.y - height};
  const int left = at.x + shift.x, top = at.y + shift.y;
  if (!painter.IsFree({left, top, left + width, top + height})) return false;
  icon.placed = {{at.x, at.y - lift}, shift, {left, top - lift, left + width, top + height - lift}};
  icon.opacity = painter.IsNight() ? painter.kFaint : 0;
  painter.Device().DrawImageItem(icon, picture);
  painter.Reserve(icon.placed.box);
  return true;
}

bool AdvDinPoiLayer::DrawName(PointPainter& painter, TextStyle style, std::u16string_view name, StyleColors night) {
  largestMargin_ = std::max(largestMargin_, style.margin);
  if (!painter.PlaceText(style, name)) return false;
  if (painter.IsNight()) style.colors = night;
  painter.Device().DrawRoundFrameAlpha(style.placed.box, kFrameWidth, kCornerRadius, kFrameColor, kOpaque);
  painter.Device().DrawText(style, name);
  return true;
}
