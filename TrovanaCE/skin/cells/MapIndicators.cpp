#include "skin/cells/MapIndicators.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/UiDefaults.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/Strings.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreUtils.h"
#include "core/TrApp.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "skin/cells/LayoutStyles.h"

namespace {

constexpr int kCentred = kAlignCenter | kAlignMiddle;
constexpr double kNoReceiverData = -2;

struct Indicator {
  jGraphics& g;
  const MapRect& rect;
  const CellStyle& style;

  int Width() const { return rect.right - rect.left; }
  int Height() const { return rect.bottom - rect.top; }
  ScreenPoint Centre() const { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
  int Radius() const { return std::min(Width(), Height()) / 2; }

  // If the font refuses a size, the one chosen here stays, rather than that of whatever was drawn before.
  void SelectFont(std::u16string_view face, FontStyle font = {}, double angleDeg = 0) const {
    SetFont(g, face, font, 12, angleDeg, style.textColor);
    SetFontSize(g, FontPixels(style.fontSize));
  }
};

void DrawScale(const Indicator& at) {
  const TrApp& app = GetApp();
  if (app.GetScaleView() == ScaleView::kNone) return;
  const uint32_t color = app.GetScaleColorFlag() ? at.style.bgColor : at.style.bgColor2;
  const bool bar = app.GetScaleView() != ScaleView::kNumber;
  std::u16string label;
  if (bar) {
    const auto [left, top, right, bottom] = at.rect;
    at.g.DrawLineEx(left - 1, bottom, right + 1, bottom, 3, color);
    at.g.DrawLineEx(left, bottom, left, bottom - 5, 2, color);
    at.g.DrawLineEx(right, bottom, right, bottom - 5, 2, color);
    const int middle = left + at.Width() / 2;
    label = FormatScaleLength(app.GetScreenDistance({middle, bottom - 3}, {middle + at.Width(), bottom - 3}));
  } else {
    label = FormatScaleNumber(app.GetScaleDenominator());
  }
  at.SelectFont(DefaultOwnerName);
  DrawTextWrapped(at.g, at.rect, label, bar ? kCentred : at.style.alignFlags, color, at.style.haloColor, at.style.font);
}

void DrawSatellites(const Indicator& at, std::u16string_view imageFile, int count) {
  const ImageSlot image = GetImageContainer().GetFileImage(imageFile);
  DrawBitmap(at.g, at.rect.left, at.rect.top, *image);
  SetFontSize(at.g, FontPixels(at.style.fontSize));
  SetTextAngle(at.g, 0);
  SetTextAlign(at.g, kAlignLeft | kAlignTop);
  DrawTextHalo(at.g, at.rect.left + image->GetWidth() + 2, at.rect.top - 2, FormatWide(u"%d", count), 0,
               at.style.haloColor, at.style.font);
}

void DrawSatellitesGp(const Indicator& at) { DrawSatellites(at, u"satellites/us.bmp", GetApp().GetSatellitesGp()); }
void DrawSatellitesGl(const Indicator& at) { DrawSatellites(at, u"satellites/ru.bmp", GetApp().GetSatellitesGl()); }

// A smaller copy inside the mark makes it bolder.
void DrawCompassMark(const Indicator& at, ScreenPoint place, double angleDeg, uint32_t color, FontStyle font) {
  at.SelectFont(DefaultOwnerName, font, (RoundCast<int>(angleDeg) % 360 + 360) % 360);
  SetTextAlign(at.g, kCentred);
  DrawTextHalo(at.g, place.x, place.y, u"^", color, at.style.haloColor, font);
  if (at.style.fontSize <= 2) return;
  SetFontSize(at.g, FontPixels(at.style.fontSize - 2));
  DrawTextHalo(at.g, place.x, place.y, u"^", color, at.style.haloColor, font);
}

void DrawCompass(const Indicator& at) {
  const double rotationDeg = GetApp().GetRotation();
  const double angle = (90 - rotationDeg) * kRadPerDeg;
  const int dx = SaturateCast<int>(std::cos(angle) * at.Radius()),
            dy = SaturateCast<int>(std::sin(angle) * at.Radius());
  const auto [x, y] = at.Centre();
  DrawCompassMark(at, {x - dx, y - dy}, rotationDeg, at.style.bgColor, {.bold = true});
  const bool halo = at.style.font.halo;
  DrawCompassMark(at, {x + dx, y + dy}, rotationDeg + 180, at.style.bgColor2, {.bold = !halo, .halo = halo});
  SetTextAngle(at.g, 0);
}

void DrawNoReceiver(const Indicator& at) {
  const struct {
    std::u16string_view glyph;
    uint32_t color;
    double size;
  } layers[] = {
      {u",", at.style.haloColor, 1.6}, {u"4", at.style.textColor, 16.0 / 33}, {u"!", at.style.bgColor, 8.0 / 15}};
  at.SelectFont(u"S52-C");
  SetTextAlign(at.g, kAlignLeft | kAlignMiddle);
  for (const auto& [glyph, color, size] : layers) {
    SetFontSize(at.g, ScaleToScreen(at.style.fontSize) * size);
    SetTextColor(at.g, color);
    DrawText(at.g, at.Centre().x, at.Centre().y, glyph);
  }
}

void DrawHdop(const Indicator& at) {
  constexpr int kBars = 5;
  const double hdop = GetApp().GetGpsState();
  const GpsStatus status = GetApp().GetGpsStatus();
  if (hdop < kNoReceiverData) return;
  if (status == GpsStatus::kNoReceiver) return DrawNoReceiver(at);

  // Bars are counted from the tallest, on the right. Each two units of dilution leave one more of them hollow.
  const int unit = at.Width() / kBars, lift = std::max(3 - unit / 2, 0);
  const auto bar = [&](int i) {
    const int left = at.Centre().x - unit - i * (unit + 1);
    return MapRect{left, at.rect.bottom - (kBars - i) * unit / 2 - lift, left + unit - 1, at.rect.bottom};
  };
  const bool hasFix = status == GpsStatus::kFix;
  const int hollow = hasFix ? std::clamp(SaturateCast<int>(hdop / 2), 0, kBars) : kBars;
  const uint32_t color = hasFix ? at.style.bgColor2 : at.style.bgColor;
  for (int i = 0; i < kBars; ++i) {
    const auto [left, top, right, bottom] = bar(i);
    at.g.FillRect({left - 1, top - 1, right + 1, bottom + 1}, at.style.haloColor);
  }
  for (int i = 0; i < hollow; ++i) at.g.DrawRect(bar(i), color);
  for (int i = hollow; i < kBars; ++i) at.g.FillRect(bar(i), color);
}

void DrawInetState(const Indicator& at) {
  const int state = GetApp().GetInetState();
  if (state < 1 || state > 6) return;
  const auto dimmed = [&](int shift) {
    return (at.style.bgColor >> shift & 0xFF) * 3 / static_cast<uint32_t>(state + 2) << shift;
  };
  const uint32_t color = state == 6   ? at.style.bgColor2
                         : state == 5 ? at.style.textColor
                                      : dimmed(0) | dimmed(8) | dimmed(16);
  at.g.FillCircle(at.Centre().x, at.Centre().y, at.Radius(), at.style.borderColor);
  at.g.FillCircle(at.Centre().x, at.Centre().y, at.Radius() - at.style.borderWidth, color);
}

void DrawProgress(const Indicator& at) {
  const int half = at.Height() / 2;
  if (half <= 0) return;
  const int blocks = (at.Width() / half + 1) / 2;
  int x = at.rect.left + (at.Width() - (2 * blocks - 1) * half) / 2;
  const int end = x + std::clamp(GetApp().GetWaitProgress(), 0, 100) * at.Width() / 100;
  for (int i = 0; i < blocks && x + half * 3 / 2 <= end; ++i, x += 2 * half) {
    at.style.DrawBackground({x, at.rect.top, x + half * 3 / 2, at.rect.bottom}, at.g);
  }
}

// The letters name pictures of the font "PhoneUI".
void DrawDeviceGlyph(const Indicator& at, char16_t glyph, bool halo = false) {
  at.SelectFont(u"PhoneUI");
  SetTextAlign(at.g, kCentred);
  DrawTextHalo(at.g, at.Centre().x, at.Centre().y, {&glyph, 1}, at.style.textColor, at.style.haloColor, {.halo = halo});
}

void DrawPower(const Indicator& at) {
  DrawDeviceGlyph(at, u"xwvut"[std::clamp(GetApp().GetBatteryLevel() / 20, 0, 4)]);
  if (GetApp().IsCharging()) DrawDeviceGlyph(at, u'z', true);
}

void DrawPhone(const Indicator& at) {
  constexpr int kLevels[] = {1, 21, 40, 60, 80};
  const int level = GetApp().GetPhoneLine();
  if (level != -1) DrawDeviceGlyph(at, u"bcdefg"[std::ranges::upper_bound(kLevels, level) - kLevels]);
}

void DrawSound(const Indicator& at) {
  const ImageSlot image = GetImageContainer().GetImage(GetApp().IsSoundOn() ? u"@sound_on" : u"@sound_off");
  if (image) DrawBitmap(at.g, at.rect.left, at.rect.top, *image);
}

constexpr struct {
  std::u16string_view name;
  void (*draw)(const Indicator&);
} kIndicators[] = {{u"scale", DrawScale},
                   {u"satellitesgp", DrawSatellitesGp},
                   {u"satellitesgl", DrawSatellitesGl},
                   {u"compass", DrawCompass},
                   {u"HDOP", DrawHdop},
                   {u"InetState", DrawInetState},
                   {u"ProgressBar", DrawProgress},
                   {u"PowerState", DrawPower},
                   {u"PhoneState", DrawPhone},
                   {u"SoundState", DrawSound}};

}  // namespace

std::u16string FormatScaleNumber(uint32_t denominator) {
  std::u16string digits = UIntToWcs(denominator);
  for (size_t end = digits.size(); end > 3; end -= 3) digits.insert(end - 3, 1, u' ');
  return u"1 : " + digits;
}

std::u16string FormatScaleLength(double lengthM) {
  const bool isShort = lengthM < 1000;
  const std::u16string unit = isShort ? Localize(u"@distance_M", u"m") : Localize(u"@distance_KM", u"km");
  const double length = isShort ? lengthM : lengthM * 0.001;
  if (lengthM <= 1 || (!isShort && lengthM < 10000)) return FormatWide(u"%.1f %s", length, unit);
  return FormatWide(u"%d %s", RoundCast<int>(length), unit);
}

bool MapIndicators::NameMatches(std::u16string_view className, std::u16string_view indicator) {
  return className.starts_with(indicator) &&
         (className.size() == indicator.size() || className[indicator.size()] == u'_');
}

void MapIndicators::Draw(jGraphics& g, const MapRect& rect, std::u16string_view className) {
  const CellStyle* style = LayoutStyles::Find(className);
  if (!style) return;
  for (const auto& indicator : kIndicators) {
    if (NameMatches(className, indicator.name)) return indicator.draw({g, rect, *style});
  }
}

MapIndicators::States& MapIndicators::GetStates() {
  static States states;
  return states;
}

MapRect& MapIndicators::StateAt(std::u16string_view name) {
  const auto known = GetStates().find(name);
  return known != GetStates().end() ? known->second : GetStates()[std::u16string(name)];
}
