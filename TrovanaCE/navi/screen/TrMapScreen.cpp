#include "navi/screen/TrMapScreen.h"

#include <utility>

#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "platform/DeviceIni.h"
#include "platform/Messages.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/TextCell.h"

namespace {

constexpr uint32_t kLongTapMs = 500;
constexpr uint32_t kPointMenuMs = 6000, kMarkerMs = 3000, kStatusBarMs = 6000;
constexpr uint32_t kSteeredMarkerMs = 10'000;  // behind the last key that moved it

void Apply(const PanelEntry& entry, TrPanel& panel) {
  if (entry.name.empty() || SameWord(entry.name, panel.GetScreenName())) return;
  panel.Unload();
  panel.SetScreenName(entry.name);
  panel.SetImagePrefix(entry.prefix);
}

void Draw(TrPanel& panel, MapOutputDevice& device) {
  if (panel.Refresh()) panel.DrawOn(device.Graphics());
}

bool Press(TrPanel& panel, ScreenPoint point, MapOutputDevice* device) {
  if (!panel.PanelPointerDown(point)) return false;
  if (device) panel.DrawInto(device->Graphics());
  return true;
}

// A release beside the keys of a panel's keyboard is no tap on the map either.
bool Release(TrPanel& panel, ScreenPoint point) {
  const bool hasKeys = panel.GetKeyboard() && !panel.GetKeyboard()->IsKeyboardHidden();
  return panel.PanelPointerUp(point) || hasKeys;
}

// What a cell paints over.
MapRect PaintedRect(TextCell& cell) {
  const CellContent& content = cell.GetContent();
  if (content.kind == CellContent::Kind::kIndicatorRect) return {};
  if (content.kind == CellContent::Kind::kIndicator) return content.ExtRect();
  const CellStyle* const style = content.StyleFor(cell);
  const bool isFilled = style && style->fill != CellStyle::Fill::kNone;
  return isFilled || !content.text.empty() || content.ImageFor(cell) ? cell.GetContentRect() : MapRect();
}

// Finds what the visible cells cover. Those on a card lie within it.
class CoverFinder final : public CellVisitor {
public:
  explicit CoverFinder(std::vector<MapRect>& covered) : covered_(covered) {}

  VisitStep Enter(LayoutCell& cell) override {
    if (!cell.IsVisible()) return VisitStep::kSkip;
    TextCell* const shown = cell.AsTextCell();
    const MapRect rect = shown ? PaintedRect(*shown) : MapRect();
    if (rect.IsEmpty()) return VisitStep::kDescend;
    covered_.push_back(rect);
    return VisitStep::kSkip;
  }

private:
  std::vector<MapRect>& covered_;
};

bool IsOver(const std::optional<uint32_t>& since, uint32_t now, uint32_t ms) {
  return since && static_cast<int32_t>(now - *since) > static_cast<int32_t>(ms);
}

}  // namespace

TrMapScreen::TrMapScreen() : keysSteer_(platform::DeviceSetting("touch") == "0") {}

// Choosing the panels

bool TrMapScreen::SelectNavScreen(std::u16string_view controller) {
  if (std::optional<PanelModes> modes = ReadPanelModes(controller)) modes_ = std::move(*modes);
  return SetMode(mode_.empty() ? std::u16string(kMainPanelMode) : std::u16string(mode_));
}

bool TrMapScreen::SetMode(std::u16string_view mode) {
  if (mode.empty()) return false;
  mode_ = mode;
  const auto found = modes_.find(mode);
  if (found == modes_.end()) return false;
  set_ = found->second;
  Apply(set_.contextMenu, pointMenu_);
  Apply(set_.junctionView, junction_);
  ApplyRoutePanels();
  HideMenuPanel();
  GetApp().ReloadAtlas(false);
  return true;
}

std::vector<std::u16string> TrMapScreen::GetModes() const {
  std::vector<std::u16string> names;
  for (const auto& mode : modes_) names.push_back(mode.first);
  return names;
}

void TrMapScreen::ApplyRoutePanels() {
  const bool hasRoute = GetApp().IsRoute();
  Apply(hasRoute ? set_.buttonsWithRoute : set_.buttonsNoRoute, buttons_);
  Apply(hasRoute ? set_.navWithRoute : set_.navNoRoute, drive_);
}

// The menu panel

void TrMapScreen::ShowMenuPanel(std::u16string_view screenName) {
  if (screenName.empty()) return;
  if (IsPointMenuOpen()) SetTapMode(false);
  if (IsCurrentPanel(screenName)) return;
  menu_.Unload();
  menu_.SetScreenName(screenName);
  menuJustOpened_ = true;
  keepMenu_ = false;  // Menus that were left earlier asked to keep another panel, or none.
  menuSettings_.Clear();
  GetApp().BuildSettingsTree(menuSettings_, false);
  menu_.SetSettingsList(&menuSettings_);
  GetApp().RememberCarPosition();  // A road event is reported for the place where the driver reached for it.
}

void TrMapScreen::HideMenuPanel(std::u16string_view screenName) {
  if (!IsCurrentPanel(screenName)) return;
  menu_.Unload();
  menu_.SetScreenName({});
  pointMenu_.Unload();
  GetApp().SaveSettings(false);
}

void TrMapScreen::HideMenuPanelUnlessKept() {
  if (!keepMenu_) HideMenuPanel();
}

bool TrMapScreen::IsCurrentPanel(std::u16string_view screenName) const {
  return screenName.empty() ? !menu_.GetScreenName().empty() : menu_.GetScreenName() == screenName;
}

// A click closes the panel, unless it opened another one or the user came back to this one from a menu.
void TrMapScreen::EndMenuClick() {
  if (!menuJustOpened_) HideMenuPanelUnlessKept();
  menuJustOpened_ = keepMenu_ = false;
}

// The tapped point

void TrMapScreen::SetTapMode(bool open) {
  if (open && tapHandler_ && tapHandler_(tapPoint_)) return;
  markerShown_ = open;
  markerSince_.reset();
  pointMenuSince_ = open ? std::optional(platform::TickCount()) : std::nullopt;
}

void TrMapScreen::OnTap(ScreenPoint point, uint32_t heldMs) {
  tapPoint_ = point;
  // Without a touch screen the Enter key taps, and it can neither be held nor reach the button.
  const PointMenuMode mode = keysSteer_ ? PointMenuMode::kTap : GetApp().GetCmMode();
  if (mode == PointMenuMode::kButton) {
    markerShown_ = true;
    markerSince_ = platform::TickCount();
  } else if (mode == PointMenuMode::kTap || (mode == PointMenuMode::kLongTap && heldMs > kLongTapMs)) {
    SetTapMode(true);
  }
}

void TrMapScreen::OnTimer(uint32_t now) {
  TrApp& app = GetApp();
  // A message that came up over the map has taken the finger, and gets its release.
  if (app.IsMapCovered()) pressedSince_.reset();
  // A finger that rests on the point's menu keeps it open.
  if ((IsOver(pointMenuSince_, now, kPointMenuMs) && !pressedSince_) ||
      IsOver(markerSince_, now, keysSteer_ ? kSteeredMarkerMs : kMarkerMs)) {
    SetTapMode(false);
    app.RedrawMap(true);
  }
  if ((app.GetStatusBarItems() & kBarStatus) && !app.IsBottomPanelHidden() && now - lastRelease_ > kStatusBarMs) {
    app.SetBottomPanelHidden(true);
    app.RedrawMap(true);
  }
}

// Pointer input

bool TrMapScreen::OnPointerDown(ScreenPoint point, MapOutputDevice* device) {
  pressPoint_ = point;
  pressedSince_ = platform::TickCount();
  if (IsPointMenuOpen()) {
    Press(pointMenu_, point, device);
    return captured_ = true;
  }
  return captured_ = DispatchPress(point, device);
}

bool TrMapScreen::DispatchPress(ScreenPoint point, MapOutputDevice* device) {
  if (IsCurrentPanel()) {
    menuJustOpened_ = false;
    if (Press(menu_, point, device)) return true;
    if (!menuJustOpened_) {
      HideMenuPanel();
      pressedSince_.reset();  // This touch only closes the menu.
      return true;
    }
  }
  const bool onDrivePanel = driveShown_ && Press(drive_, point, device);
  return Press(ButtonsOrJunction(), point, device) || onDrivePanel;
}

bool TrMapScreen::OnPointerMove(ScreenPoint point) {
  if (IsPointMenuOpen()) return true;
  if (!captured_) {
    GetApp().StopZoomRepeat();
    return false;
  }
  return captured_ = drive_.PanelPointerQuery(point) || buttons_.PanelPointerQuery(point) ||
                     (IsCurrentPanel() && menu_.PanelPointerQuery(point));
}

void TrMapScreen::OnPointerUp(ScreenPoint point, bool mapDragged) {
  lastRelease_ = platform::TickCount();
  const std::optional<uint32_t> pressedSince = std::exchange(pressedSince_, std::nullopt);
  const bool captured = std::exchange(captured_, false);
  if (IsPointMenuOpen()) {
    SetTapMode(false);
    pointMenu_.PanelPointerUp(point);
    return;
  }
  const bool taken = DispatchRelease(point);
  if (pressedSince && !taken && !captured && !mapDragged) OnTap(pressPoint_, lastRelease_ - *pressedSince);
}

bool TrMapScreen::DispatchRelease(ScreenPoint point) {
  if (IsCurrentPanel()) {
    menuJustOpened_ = false;
    const bool taken = Release(menu_, point);
    EndMenuClick();
    if (taken) return true;
  }
  const bool onDrivePanel = driveShown_ && Release(drive_, point);
  return Release(ButtonsOrJunction(), point) || onDrivePanel;
}

TrPanel& TrMapScreen::ButtonsOrJunction() {
  if (junction_.IsOpen() && GetApp().IsRoute()) return junction_;
  return buttons_;
}

// Keys, for devices without a touch screen

bool TrMapScreen::OnKey(int key) {
  if (!keysSteer_) return false;
  if (key == platform::kKeyEscape) {
    if (markerShown_) {
      SetTapMode(false);
    } else if (!IsCurrentPanel()) {
      menu_.OnAction(u"showpanel_MenuPanel");
    }
    return true;
  }
  if (IsPointMenuOpen()) {
    pointMenu_.KeyDown(key);
    return true;
  }
  if (IsCurrentPanel()) {
    menuJustOpened_ = false;
    const bool isClick = key == platform::kKeyEnter && menu_.GetKeyboard() && menu_.GetKeyboard()->FindFocusedCell();
    menu_.KeyDown(key);
    if (isClick) EndMenuClick();
    return true;
  }
  OnMapKey(key);
  if (markerShown_ && !IsPointMenuOpen()) markerSince_ = platform::TickCount();
  return !markerShown_ || key == platform::kKeyEnter;  // The arrows move the map under the marker.
}

void TrMapScreen::OnMapKey(int key) {
  if (key == platform::kKeyEnter) {
    if (markerShown_) {
      OnPointerDown(tapPoint_, nullptr);
      return OnPointerUp(tapPoint_, false);
    }
    const MapRect screen = GetScreenRect();
    tapPoint_ = {screen.right / 2, screen.bottom / 2};
    markerShown_ = true;
    return;
  }
  constexpr std::pair<int, std::u16string_view> kActions[] = {{platform::kKeyUp, u"zoomin"},
                                                              {platform::kKeyDown, u"zoomout"},
                                                              {platform::kKeyLeft, u"inclinein"},
                                                              {platform::kKeyRight, u"inclineout"}};
  for (const auto& [actionKey, action] : kActions) {
    if (key == actionKey && !markerShown_) menu_.OnAction(action);
  }
}

// Drawing

void TrMapScreen::DrawTapMarker(MapOutputDevice& device) const {
  if (!markerShown_) return;
  constexpr double kArmMm = 7, kLineMm = 0.25, kRingMm = 35;
  jGraphics& g = device.Graphics();
  const uint32_t color = GetApp().IsNightPalette() ? 0xA0A0A0 : 0x000000;
  const int arm = static_cast<int>(device.MmToPixels(kArmMm));
  const int width = std::max(static_cast<int>(device.MmToPixels(kLineMm)), 1);
  const auto [x, y] = tapPoint_;
  for (const int side : {-1, 1}) {
    g.DrawLine(x + side * width, y, x + side * arm, y, width, color);
    g.DrawLine(x, y + side * width, x, y + side * arm, width, color);
  }
  SetFont(g, u"S52-C", {}, device.MmToPixels(kRingMm), 0, color);
  SetTextAlign(g, kAlignBaseline);
  DrawText(g, x, y, u">");
}

void TrMapScreen::DrawDrivePanel(MapOutputDevice& device, bool shown) {
  driveShown_ = shown;
  if (shown) Draw(drive_, device);
}

void TrMapScreen::DrawPanels(MapOutputDevice& device) {
  if (IsPointMenuOpen()) return Draw(pointMenu_, device);
  junction_.SetPicture(GetApp().IsRoute() ? GetApp().GetJunctionSource() : nullptr);
  if (junction_.IsOpen()) Draw(junction_, device);
  Draw(buttons_, device);
}

void TrMapScreen::DrawMenuPanel(MapOutputDevice& device) {
  if (IsCurrentPanel()) Draw(menu_, device);
}

bool TrMapScreen::UpdateCovered() {
  const PanelState state = {GetSkinResources().GetChangeCount(), GetImageContainer().GetChangeCount(),
                            LayoutStyles::GetChangeCount(), GetScreenRect(), driveShown_};
  if (std::exchange(coveredBy_, state) == state) return false;
  newlyCovered_.clear();
  CoverFinder finder(newlyCovered_);
  const auto add = [&finder](const TrPanel& panel) {
    LayoutCell* const root = panel.IsLoaded() && panel.GetKeyboard() ? panel.GetKeyboard()->GetRootCell() : nullptr;
    if (root) root->Visit(finder);
  };
  add(buttons_);
  if (driveShown_) add(drive_);
  covered_.swap(newlyCovered_);
  return covered_ != newlyCovered_;
}
