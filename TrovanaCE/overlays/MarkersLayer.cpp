#include "overlays/MarkersLayer.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/ValueChecks.h"
#include "TrUtils/files/FieldLines.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kMarkerColor = 0xFF00FF, kWhite = 0xFFFFFF;

bool IsPlace(GeoPoint point) { return IsValidCoordinate(point.lat) && IsValidCoordinate(point.lon); }

// The fields are counted from the right, so a title may hold the separator.
std::optional<MarkerItem> ReadMarker(std::string_view line, uint32_t codePage) {
  const std::vector<std::string_view> fields = SplitFields(line);
  if (fields.size() < 4) return std::nullopt;
  const std::string_view detail = fields[fields.size() - 3];
  const std::string_view title(line.data(), detail.data() - 1);
  const std::optional<double> lat = NumberOf(fields[fields.size() - 2]), lon = NumberOf(fields.back());
  if (!lat || !lon) return std::nullopt;
  return MarkerItem{{*lat, *lon}, ReadFirstField(title, codePage), MbToWcs(detail, codePage)};
}

void DrawLabel(jGraphics& graphics, ScreenPoint at, std::u16string_view text, double size) {
  constexpr size_t kMaxLength = 127;
  const FontStyle style = {.bold = true, .underline = true, .halo = true};
  if (!SetFont(graphics, u"Tahoma", style, size)) return;
  SetTextAlign(graphics, kAlignBottom);
  DrawTextHalo(graphics, at.x, at.y, GetSkinResources().Peek(text).substr(0, kMaxLength), kMarkerColor, kWhite, style);
}

}  // namespace

bool TrMarkersLayer::Add(MarkerItem marker) {
  if (!IsPlace(marker.point)) return false;
  items_.push_back(std::move(marker));
  return true;
}

bool TrMarkersLayer::AddRecent(MarkerItem marker) {
  if (!IsPlace(marker.point)) return false;
  const auto same = std::ranges::find_if(items_, [&marker](const MarkerItem& item) {
    return SameWord(item.title, marker.title) && SameWord(item.detail, marker.detail);
  });
  if (same != items_.end()) items_.erase(same);
  items_.insert(items_.begin(), std::move(marker));
  items_.resize(std::min(items_.size(), kMaxRecent));
  return true;
}

bool TrMarkersLayer::Load() {
  items_.clear();
  const std::optional<std::string> text = file_.LoadText(path_);
  return !text || file_.Take(Read(*text));
}

std::optional<uint32_t> TrMarkersLayer::Read(std::string_view text) {
  std::vector<std::string_view> header = SplitFields(TakeLine(text));
  std::erase(header, "");
  if (header.size() < 3 || NumberOf(header[0]) != 1 || !NumberOf(header[2])) return std::nullopt;
  const auto codePage = SaturateCast<uint32_t>(*NumberOf(header[2]));
  uint32_t lostLines = 0;
  while (!text.empty()) {
    const std::string_view line = TakeLine(text);
    if (line.empty() || line.starts_with('#') || line.starts_with('|'))
      continue;  // a comment, or a place without title
    std::optional<MarkerItem> marker = ReadMarker(line, codePage);
    if (!marker || !Add(std::move(*marker))) ++lostLines;
  }
  return lostLines;
}

bool TrMarkersLayer::Save() {
  if (path_.empty()) return false;
  std::string text = "1|" + TextField(name_, u"|") + "|" + std::to_string(kCpUtf8) + "\n";
  for (const MarkerItem& item : items_) {
    text += FirstField(item.title, {}) + "|" + TextField(item.detail, u"|") + PositionFields(item.point);
  }
  return file_.Save(path_, text.data(), text.size());
}

void TrMarkersLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                          TrDeclutterGrid&) {
  constexpr double kRadiusMm = 2, kUprightStemMm = 15, kLabelSize = 40;
  constexpr int kLineWidth = 2;
  const int radius = SaturateCast<int>(device.MmToPixels(kRadiusMm));
  const int stem = SaturateCast<int>(device.MmToPixels(kUprightStemMm) * camera.GetState().pitchDeg / 90);
  const MapRect& view = params.viewRect;
  jGraphics& graphics = device.Graphics();
  for (const MarkerItem& item : items_) {
    ScreenPoint at;
    if (!camera.GeoToScreenEx(item.point, at) || (params.tilted && at.y < camera.Perspective().HorizonY())) continue;
    if (at.x <= view.left - radius || at.x >= view.right + radius) continue;
    if (at.y <= view.top - radius || at.y >= view.bottom + radius) continue;

    const std::u16string& label = item.title.empty() ? item.detail : item.title;
    const bool hasStem = params.tilted && stem != 0 && !label.empty();
    const ScreenPoint anchor =
        hasStem ? ScreenPoint{at.x + stem / 2, at.y - stem} : ScreenPoint{at.x + radius + 2, at.y};
    if (hasStem) graphics.DrawLine(at.x + radius / 2, at.y - radius / 2, anchor.x, anchor.y, kLineWidth, kMarkerColor);
    device.FillCircle(at, radius, kMarkerColor);
    device.FillCircle(at, radius - kLineWidth, kWhite);
    if (!label.empty()) DrawLabel(graphics, anchor, label, std::trunc(params.sizes.texts * kLabelSize));
  }
}
