#include "screens/drive/LegendDlg.h"

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "geo/SpeedColours.h"
#include "guidance/panels/PanelStatus.h"
#include "screens/drive/ScreenResult.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kFindRoadTimer = 8801, kFindRoadMs = 2000;
constexpr uint32_t kStepTimer = 8802, kStepMs = 1000;

// The index is a jLegendItem::Kind. A kind without a picture gets no line.
constexpr std::u16string_view kPictures[] = {{},           {},           {},          u"Leg_Start", u"Leg_Finish",
                                             u"Leg_Merge", u"Leg_Right", u"Leg_Left", u"Leg_Uturn"};

bool IsKnown(double value) { return value >= 0 && value < 1e20; }
std::u16string_view WithoutBrackets(std::u16string_view road) { return road.substr(0, road.find(u" (")); }

// At a chart's border, or a yard's gate, the route neither ends nor begins.
bool IsOnTheWay(RouteEndKind end) { return end == RouteEndKind::kBorder || end == RouteEndKind::kYardExit; }

// Returns the length and time of a stretch, such as "1.2 km, 0:03'".
std::u16string DescribeStretch(const jLegendItem& item) {
  std::u16string text;
  if (IsKnown(item.lengthM)) {
    const int metres = SaturateCast<int>(item.lengthM);
    text = FormatDistance(metres).number + u" " + Localize(metres < 1000 ? u"@legend_dist_M" : u"@legend_dist_KM");
  }
  if (!IsKnown(item.timeSec)) return text;
  const int minutes = std::max(SaturateCast<int>(item.timeSec) / 60, 1);
  return text + (text.empty() ? u"" : u", ") + FormatWide(u"%d:%02d'", minutes / 60, minutes % 60);
}

uint32_t SpeedColourOf(const jLegendItem& item) {
  if (!IsKnown(item.lengthM) || !IsKnown(item.timeSec) || item.timeSec == 0) return 0;
  // A row takes its colour with red in the high byte.
  return __builtin_bswap32(AbsoluteSpeedColour(SaturateCast<int>(item.lengthM / item.timeSec * 3.6))) >> 8;
}

// It copies what it shows, since the route may be made again while the screen is open.
class LegendDlg : public TrMenuDialog {
public:
  LegendDlg(TrDialog* owner, const RouteLegendData& legend, std::u16string_view currentRoad)
      : TrMenuDialog(owner, u"LegendDlg"), currentRoad_(WithoutBrackets(currentRoad)) {
    SetActionHandler(u"show", [this] { OnEdit(); });
    for (const RouteLegendEntry& entry : legend) {
      for (jLegendItem item : entry.items) {
        if (item.kind == jLegendItem::kApproach && IsOnTheWay(entry.startKind)) continue;
        if (item.kind == jLegendItem::kLastStretch && IsOnTheWay(entry.finishKind)) item.kind = entry.turnAtGate;
        AddLine(item);
      }
    }
    SetItems(items_);
  }

private:
  struct Line {
    GeoPoint point;
    std::u16string road;
  };

  void AddLine(const jLegendItem& item) {
    if (item.kind >= std::size(kPictures) || kPictures[item.kind].empty()) return;
    SettingsNode& line = items_.AddAction(Words(WithoutBrackets(item.name)), kPictures[item.kind], true,
                                          u"Action_legend", DescribeStretch(item));
    line.color = SpeedColourOf(item);
    lines_.push_back({item.point, std::u16string(WithoutBrackets(item.name))});
  }

  bool OnInit() override {
    if (items_.IsEmpty() || !TrMenuDialog::OnInit()) return false;
    if (!currentRoad_.empty()) SetTimer(kFindRoadTimer, kFindRoadMs);
    return true;
  }

  void EnableButtons() override { EnableButton(u"show", GetSelectedItem().item); }

  void OnEdit() override {
    const size_t line = static_cast<size_t>(GetSelectedIndex());
    if (line >= lines_.size()) return;
    GetApp().AddMarker(lines_[line].point, lines_[line].road);
    GetApp().ShowPointAt(lines_[line].point);
    GetApp().SetRouteMode(FollowPause::kNormal);
    CloseWith({});
  }

  void OnTimer(uint32_t id) override {
    if (id == kFindRoadTimer) {
      KillTimer(kFindRoadTimer);
      GetList()->SelectIndex(FindCurrentRoad());
      SetTimer(kStepTimer, kStepMs);
    } else if (id == kStepTimer) {
      GetList()->SelectNext();
      if (!GetList()->HasCellsBelow()) KillTimer(kStepTimer);
    } else {
      return TrMenuDialog::OnTimer(id);
    }
    Paint();
  }

  int FindCurrentRoad() const {
    const int first = GetList()->GetFirstVisibleIndex();
    for (int line = first; line < static_cast<int>(lines_.size()); ++line) {
      if (SameWord(lines_[static_cast<size_t>(line)].road, currentRoad_)) return line;
    }
    return first;
  }

  void OnMouseDown(ScreenPoint point) override {
    KillTimer(kFindRoadTimer);
    KillTimer(kStepTimer);
    TrMenuDialog::OnMouseDown(point);
  }

  const std::u16string currentRoad_;
  SettingsList items_;
  std::vector<Line> lines_;  // What the rows stand for.
};

}  // namespace

bool ShowRouteLegend(TrDialog* owner, const RouteLegendData& legend, std::u16string_view currentRoad,
                     std::u16string* next) {
  LegendDlg screen(owner, legend, currentRoad);
  screen.DoModal();
  GetApp().RedrawMap(false);
  return ClosesMenus(screen, next);
}
