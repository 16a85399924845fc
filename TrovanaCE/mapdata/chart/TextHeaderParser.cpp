// The text header of a chart, one item a line:
//
//   #title:Saint Petersburg        keys; of two lines with the same key the first holds
//   1 60.1 29.9 59.8 30.6 0 0 0    north, west, south, east, the centre, the scale at which the chart is shown
//   road1.dat 60.1 29.9 59.9 30.2 0 50000 10 0
//                                  a sheet: the same four sides, drawn above and up to which scale, order, flags
//   #layer<Shops>poi               begins a layer of further sheets
#include <algorithm>
#include <numeric>

#include "TrUtils/NumCast.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "mapdata/chart/ChartHeader.h"

namespace {

struct NumberKey {
  std::string_view key;
  ChartNumber number;
};
constexpr NumberKey kNumberKeys[] = {
    {"#verFormat:", ChartNumber::kSheetFormat},
    {"#uniqueid:", ChartNumber::kMapId},
    {"#scale:", ChartNumber::kScale},
    {"#scamax:", ChartNumber::kMaxScale},
    {"#codepage:", ChartNumber::kCodePage},
    {"#version:", ChartNumber::kVersion},
    {"#subversion:", ChartNumber::kSubversion},
    {"#addrSystType:", ChartNumber::kAddressSystem},
    {"#lefttraffic:", ChartNumber::kLeftTraffic},
    {"#regionMap:", ChartNumber::kRegionMap},
    {"#roadClassified:", ChartNumber::kRoadsClassified},
    {"#globalMap:", ChartNumber::kGeneralMap},
    {"#generalMap:", ChartNumber::kGeneralMap},
};

struct TextKey {
  std::string_view key;
  ChartText text;
};
constexpr TextKey kTextKeys[] = {
    {"#title:", ChartText::kTitle},
    {"#loctitle:", ChartText::kLocalTitle},
    {"#mainTown:", ChartText::kMainTown},
    {"#overviewMap:", ChartText::kOverviewMap},
    {"#copyright:", ChartText::kCopyright},
    {"#issueDate:", ChartText::kIssueDate},
    {"#createdBy:", ChartText::kCreatedBy},
    {"#country:", ChartText::kCountry},
    {"#coverage:", ChartText::kCoverage},
    {"#infRouter:", ChartText::kRoads},
    {"#residentRouter:", ChartText::kRoadCache},
    {"#loadableRouter:", ChartText::kRoadGraph},
    {"#searchGlobalTowns:", ChartText::kCountryTowns},
    {"#scalesTable:", ChartText::kScalesTable},
    {"#roads:", ChartText::kStreets},
    {"#buildPictures:", ChartText::kBuildingPictures},
    {"#roadPictures:", ChartText::kRoadPictures},
    {"#jamStatData:", ChartText::kJamStatistics},
    {"#mapTowns:", ChartText::kTowns},
    {"#mapPoi:", ChartText::kPoi},
    {"#traffSigns:", ChartText::kTrafficSigns},
    {"#speedCams:", ChartText::kSpeedCameras},
    {"#subRouter:", ChartText::kYards},
    {"#loadableSubRouter:", ChartText::kYardGraph},
    {"#3Dmodels:", ChartText::kModels3d},
};

constexpr uint32_t kUsualScale = 50000;

// Blanks and the signs that end a text.
constexpr std::string_view kBlanks = " \t";
constexpr std::string_view kTextEnds = ">|\t";

// Takes the text up to one of the ends, and the end with it.
std::string_view TakeUpTo(std::string_view& rest, std::string_view ends) {
  const size_t end = std::min(rest.find_first_of(ends), rest.size());
  const std::string_view taken = rest.substr(0, end);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  return taken;
}

std::string_view TakeWord(std::string_view& rest) {
  rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
  return TakeUpTo(rest, kBlanks);
}

uint32_t TakeNumber(std::string_view& rest) { return static_cast<uint32_t>(StrToInt(TakeWord(rest))); }

int32_t TakeDegrees(std::string_view& rest) {
  return SaturateCast<int32_t>(StrToDouble(TakeWord(rest)) * (2147483648.0 / 180));
}

int32_t Middle(uint32_t low, uint32_t high) { return std::midpoint(int32_t(low), int32_t(high)); }

}  // namespace

class TextHeaderParser {
public:
  TextHeaderParser(ChartHeader& header, std::string_view text) : header_(header), rest_(text) { NextLine(); }

  bool Parse(std::u16string_view chartPath) {
    header_.values_.Extend(kChartValueCount);
    std::ranges::fill(header_.values_, kNoValue);
    ReadKeys();
    SetDefaults(chartPath);
    return ReadPlace() && ReadLayers();
  }

private:
  // Lines end with either or both of the two signs. At the end of the text the line is empty.
  void NextLine() {
    rest_.remove_prefix(std::min(rest_.find_first_not_of("\r\n"), rest_.size()));
    line_ = TakeUpTo(rest_, "\r\n");
  }

  uint32_t& Value(ChartNumber number) { return header_.values_[static_cast<uint32_t>(number)]; }
  uint32_t& Value(ChartText text) { return header_.values_[static_cast<uint32_t>(text)]; }
  static void SetDefault(uint32_t& value, uint32_t otherwise) {
    if (value == kNoValue) value = otherwise;
  }

  uint32_t AddText(std::string_view text) {
    const uint32_t offset = header_.bytePool_.Count();
    header_.bytePool_.Append(text);
    header_.bytePool_.Push(0);
    return offset;
  }

  void ReadKeys() {
    for (; line_.starts_with('#'); NextLine()) {
      for (const auto& [key, number] : kNumberKeys) {
        if (line_.starts_with(key)) SetDefault(Value(number), StrToInt(line_.substr(key.size())));
      }
      for (const auto& [key, text] : kTextKeys) {
        if (line_.starts_with(key)) SetDefault(Value(text), ReadText(line_.substr(key.size())));
      }
      if (line_.starts_with("#$")) header_.subMaps_.Push(AddText(TakeText(line_.substr(2))));
    }
  }

  static std::string_view TakeText(std::string_view rest) {
    const std::string_view text = TakeUpTo(rest, kTextEnds);
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }
  uint32_t ReadText(std::string_view rest) {
    const std::string_view text = TakeText(rest);
    return text.empty() ? kNoValue : AddText(text);
  }

  void SetDefaults(std::u16string_view chartPath) {
    SetDefault(Value(ChartNumber::kRoadsClassified), 0);
    SetDefault(Value(ChartNumber::kSheetFormat), 0);
    SetDefault(Value(ChartNumber::kGeneralMap), 0);
    SetDefault(Value(ChartNumber::kRegionMap), header_.subMaps_.Empty() ? 0 : 1);
    if (Value(ChartText::kTowns) == kNoValue) {
      Value(ChartText::kTowns) = AddText(WcsToMb(WithExtension(PathFile(chartPath), u".tnm"), kCpCyrillic));
    }
    Value(ChartText::kOldRoadGraph) = AddText("Router.ndx");
  }

  bool ReadPlace() {
    while (!line_.empty() && !line_.starts_with("1 ")) NextLine();
    if (line_.empty()) return false;
    line_.remove_prefix(2);
    for (const ChartNumber number : {ChartNumber::kNorth, ChartNumber::kWest, ChartNumber::kSouth, ChartNumber::kEast,
                                     ChartNumber::kCentreLat, ChartNumber::kCentreLon}) {
      Value(number) = static_cast<uint32_t>(TakeDegrees(line_));
    }
    if (Value(ChartNumber::kCentreLat) == 0) {
      Value(ChartNumber::kCentreLat) = Middle(Value(ChartNumber::kSouth), Value(ChartNumber::kNorth));
      Value(ChartNumber::kCentreLon) = Middle(Value(ChartNumber::kWest), Value(ChartNumber::kEast));
    }
    uint32_t& displayScale = Value(ChartNumber::kDisplayScale);
    displayScale = TakeNumber(line_);
    if (displayScale == 0) displayScale = Value(ChartNumber::kScale);
    SetDefault(displayScale, kUsualScale);
    NextLine();
    return !line_.empty();
  }

  bool ReadLayers() {
    AddLayer({});
    if (!ReadSheets()) return false;
    while (!line_.empty()) {
      // Here the line begins a layer.
      std::string_view rest = line_.substr(kLayer.size());
      if (!rest.starts_with('<') || Value(ChartNumber::kCodePage) == kNoValue) return false;
      rest.remove_prefix(1);
      ChartLayer& layer = AddLayer(TakeUpTo(rest, ">|"));
      layer.visible = !rest.starts_with("off");
      layer.poi = StrStrFold(rest, "poi") != kNotFound;
      NextLine();
      if (line_.empty() || !ReadSheets()) return false;
    }
    return true;
  }

  ChartLayer& AddLayer(std::string_view name) {
    ChartLayer layer;
    layer.name = AddText(name);
    layer.wideName = header_.widePool_.Count();
    header_.widePool_.Append(MbToWcs(name, header_.GetCodePage()));
    header_.widePool_.Push(0);
    layer.rect = kNoBounds;
    layer.firstGroup = static_cast<uint16_t>(header_.groups_.Count());
    return *header_.layers_.Push(layer);
  }

  // The current layer's, up to the next layer or the end.
  bool ReadSheets() {
    ChartSheetRecord common;
    for (; !line_.empty() && !line_.starts_with(kLayer); NextLine()) {
      const auto setFlag = [&](uint32_t flag, bool on) {
        common.flags = on ? common.flags | flag : common.flags & ~flag;
      };
      if (line_.starts_with(kAreaHeight)) {
        common.areaHeight = StrToInt(line_.substr(kAreaHeight.size()));
      } else if (line_.starts_with("#roadlines o")) {
        setFlag(ChartSheetRecord::kRoadLines, line_.starts_with("#roadlines on"));
      } else if (line_.starts_with("#addresses o")) {
        setFlag(ChartSheetRecord::kAddresses, line_.starts_with("#addresses on"));
      } else if (!line_.starts_with('#') && !AddSheet(common)) {
        return false;
      }
    }
    return true;
  }

  bool AddSheet(ChartSheetRecord sheet) {
    std::string_view rest = line_;
    const std::string_view name = TakeUpTo(rest, " \t>|");
    sheet.rect.bottom = TakeDegrees(rest);
    sheet.rect.left = TakeDegrees(rest);
    sheet.rect.top = TakeDegrees(rest);
    sheet.rect.right = TakeDegrees(rest);
    if (sheet.rect.left == 0) return true;
    ChartGroup group;
    group.scaleAbove = TakeNumber(rest);
    group.scaleUpTo = TakeNumber(rest);
    if (group.scaleUpTo == 0) group.scaleUpTo = kNoValue;
    group.drawOrder = sheet.drawOrder = TakeNumber(rest);
    sheet.flags |= TakeNumber(rest);
    sheet.name = AddText(name);

    ChartLayer& layer = header_.layers_[header_.layers_.Count() - 1];
    layer.rect.Extend(sheet.rect);
    GroupFor(layer, group).rect.Extend(sheet.rect);
    header_.sheets_.Push(sheet);
    return !name.starts_with('@') || SetRoadSheet(name.substr(1), sheet.drawOrder);
  }

  // The last group while scales and order stay the same, else a new one; with room for one more sheet.
  ChartGroup& GroupFor(ChartLayer& layer, const ChartGroup& like) {
    ChartGroup* last = layer.groupCount ? &header_.groups_[header_.groups_.Count() - 1] : nullptr;
    if (!last || last->scaleAbove != like.scaleAbove || last->scaleUpTo != like.scaleUpTo ||
        last->drawOrder != like.drawOrder) {
      last = header_.groups_.Push(like);
      last->rect = kNoBounds;
      last->firstSheet = static_cast<uint16_t>(header_.sheets_.Count());
      ++layer.groupCount;
    }
    ++last->sheetCount;
    return *last;
  }

  bool SetRoadSheet(std::string_view roads, uint32_t drawOrder) {
    if (roads.starts_with('*')) roads.remove_prefix(roads.starts_with("*&") ? 2 : 1);
    Value(ChartNumber::kRoadSheetOrder) = drawOrder;
    Value(ChartNumber::kRoadSheet) = header_.sheets_.Count() - 1;
    SetDefault(Value(ChartText::kRoads), AddText(roads));
    return StrCmpFold(header_.GetText(ChartText::kRoads), roads) == 0;
  }

  static constexpr std::string_view kLayer = "#layer";
  static constexpr std::string_view kAreaHeight = "#areaheight:";

  ChartHeader& header_;
  std::string_view rest_;
  std::string_view line_;
};

bool ChartHeader::Parse(std::string_view text, std::u16string_view chartPath) {
  *this = {};
  const size_t start = text.find('#');
  if (start != std::string_view::npos && TextHeaderParser(*this, text.substr(start)).Parse(chartPath)) return true;
  *this = {};
  return false;
}
