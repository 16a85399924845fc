#include "overlays/online/TextDPoiLayer.h"

#include <set>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreUtils.h"
#include "overlays/online/PointPainter.h"

bool TextDPoiLayer::SetObjects(std::span<const uint8_t> groups, std::span<const uint8_t> records) {
  if (groups.empty() || records.empty()) {
    ReceiveAll({});
    return true;
  }
  MemoryReader groupReader(groups.data(), groups.size()), reader(records.data(), records.size());
  std::vector<OnlinePoint> texts;
  for (ReportGroup group; groupReader.ReadValue(group);) {
    for (int i = 0; i < group.count; ++i) {
      const auto record = reader.Get<ReportRecord>();
      OnlinePoint point = {group.kind, group.number, record.position.ToGeo(), UnixToOle(record.unixTime)};
      if (!reader.ReadText(point.text)) return false;
      texts.push_back(std::move(point));
    }
  }
  if (reader.Left()) return false;
  ReceiveAll(std::move(texts));
  return true;
}

bool TextDPoiLayer::AddObjects(uint32_t kind, std::span<const uint8_t> list, size_t count, bool replace) {
  constexpr uint32_t kVersion = 1;
  MemoryReader reader(list.data(), list.size());
  if (reader.Get<uint32_t>() != kVersion) return false;
  std::vector<OnlinePoint> texts;
  while (texts.size() < count) {
    OnlinePoint point = {.kind = kind, .position = reader.Get<GeoPoint>(), .time = reader.Get<double>()};
    if (!reader.ReadText(point.text)) return false;
    texts.push_back(std::move(point));
  }
  if (reader.Left()) return false;
  ReceiveKind(kind, std::move(texts), replace);
  return true;
}

void TextDPoiLayer::AppendKnownKeys(std::vector<uint8_t>& entries) const {
  std::set<int32_t> groups;
  for (const OnlinePoint& point : Received()) {
    if (point.kind == kUserTexts) groups.insert(static_cast<int32_t>(point.group));
  }
  if (groups.empty()) groups.insert(static_cast<int32_t>(OnlinePoint::kNoGroup));
  MemoryByteStream stream;
  for (const int32_t group : groups) stream.WriteValue(ReportRequest{.group = group});
  entries.insert(entries.end(), stream.Bytes().begin(), stream.Bytes().end());
}

std::vector<DinPoiHit> TextDPoiLayer::FindNear(GeoPoint centre, double radiusKm) const {
  std::vector<DinPoiHit> hits;
  received_.FindNear(centre, radiusKm, hits);
  own_.FindNear(centre, radiusKm, hits);
  return hits;
}

void TextDPoiLayer::SelectHit(const DinPoiHit& hit) {
  if (selection_ == hit.position) {
    selection_.reset();
  } else {
    selection_ = hit.position;
    received_.ToggleLabel(hit.kind, hit.position);
  }
}

bool TextDPoiLayer::DrawObjectText(PointPainter& painter, const OnlinePoint& point, TextStyle style) {
  constexpr int kCornerRadius = 4, kMargin = 4, kOpaque = 256;
  if (!TrDynObjLayer::DrawObjectText(painter, point, style)) return false;
  if (point.text.empty()) return true;
  bubbleText_.assign(point.text, 0, kShownLength);
  if (point.text.size() > kShownLength) bubbleText_ += u"...";

  // The bubble stands above the icon and the age, wherever the style has put that.
  MapOutputDevice& device = painter.Device();
  device.PlaceText(painter.At(), {}, style, bubbleText_, painter.GetIconSize());
  const int top = std::min(style.placed.box.top, painter.At().y - painter.GetIconSize().height);
  style.offset = {0, -kMargin - kBubbleFrameWidth};
  style.placement = kAboveCentre;
  style.margin = kMargin;
  if (painter.IsNight()) style.colors = style.nightColors;
  device.PlaceText({painter.At().x, top}, {}, style, bubbleText_);
  device.FillRoundRectAlpha(style.placed.box, kCornerRadius, kBubbleColor, kBubbleOpacity);
  device.DrawRoundFrameAlpha(style.placed.box, kBubbleFrameWidth, kCornerRadius, kBubbleFrameColor, kOpaque);
  device.DrawText(style, bubbleText_);
  return true;
}

void TextDPoiLayer::DrawWithoutStyles(PointPainter& painter, const OnlinePoint& point) {
  const std::u16string time = FormatDateTime(point.time, true);
  TextStyle style = LabelStyle();
  if (painter.PlaceText(style, time)) painter.Device().DrawText(style, time);
  painter.MarkReserved();
}
