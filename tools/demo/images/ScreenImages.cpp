#include <cstdlib>

#include "images/Images.h"

namespace {

constexpr uint32_t kGood = 0x5FCB7E;
constexpr uint32_t kFair = 0xC9D64B;
constexpr uint32_t kPoor = 0xF2B33D;
constexpr uint32_t kBad = 0xEF6A5F;
constexpr uint32_t kBusy = 0x6FB4F5;
constexpr uint32_t kOff = 0x8A97A3;

struct Row {
  const char* name;
  const char* drawing;
  uint32_t color = 0;
  const char* width = "";  // takes the place of "00" in the drawing
};

// The program makes these names from what it knows: the quality of the fix, the age of the traffic data...
constexpr Row kStatus[] = {{"GPS_1", "gps", kGood},
                           {"GPS_2", "gps", kFair},
                           {"GPS_3", "gps", kPoor},
                           {"GPS_4", "gps", kBad},
                           {"GPS_5", "gps", kBusy},
                           {"GPS_6", "gps_off", kBad},
                           {"routetype_0", "route_none"},
                           {"routetype_1", "route_optimal", kBusy},
                           {"routetype_2", "route_shortest", kBusy},
                           {"routetype_3", "route_foot"},
                           {"routetype_4", "route_optimal", kFair},
                           {"routetype_5", "route_optimal", kPoor},
                           {"jams_0", "jams", kOff},
                           {"jams_1", "jams", kGood},
                           {"jams_2", "jams", kFair},
                           {"jams_3", "jams", kPoor},
                           {"jams_4", "jams", kOff},
                           {"jams_5", "jams", kBusy},
                           {"jams_6", "jams", kBad},
                           {"jams_7", "jams", kOff},
                           {"battery_-1", "battery", kOff, "0"},
                           {"battery_1", "battery", kGood, "9"},
                           {"battery_2", "battery", kGood, "6.5"},
                           {"battery_3", "battery", kFair, "4.5"},
                           {"battery_4", "battery", kPoor, "2.5"},
                           {"battery_5", "battery", kBad, "1.2"},
                           {"battery_6", "charging", kPoor},
                           {"GSM_-1", "signal", 0, "0"},
                           {"GSM_0", "signal", 0, "0"},
                           {"GSM_1", "signal", 0, "16"},
                           {"GSM_2", "signal", 0, "12"},
                           {"GSM_3", "signal", 0, "8"},
                           {"GSM_4", "signal", 0, "4"}};
// Menus show the status under names of their own.
constexpr const char* kStatusPrefixes[] = {"navPanel_", "pan_navPanel_"};

constexpr Row kPanel[] = {{"navPanel_northup_0", "course_up", kBusy},
                          {"navPanel_northup_1", "north_up", kBad},
                          {"navPanel_routeavto_1", "route_car", kBusy},
                          {"navPanel_pointFlag_finish", "flag_finish"},
                          {"navPanel_pointFlag_sbr", "flag_stop", kBusy}};

constexpr const char* kButtons[] = {"ico_2D",
                                    "ico_3D",
                                    "ico_InclineIn",
                                    "ico_InclineOut",
                                    "ico_QM",
                                    "ico_dPOI",
                                    "ico_ZoomIn",
                                    "ico_ZoomOut",
                                    "ico_menu",
                                    "navPanel_mf_CM",
                                    "navPanel_mf_GPS_OFF",
                                    "navPanel_mf_GPS_ON",
                                    "navPanel_mf_parking",
                                    "navPanel_mf_return"};

// One size for all screens, which stretch them.
constexpr int kGeneralSize = 48;
constexpr Row kGeneral[] = {{"menu_line_down", "general/line"},     {"menu_delimiter", "general/line"},
                            {"menu_icon", "buttons/ico_menu"},      {"QM_icon", "buttons/ico_QM"},
                            {"cm_start", "buttons/navPanel_mf_CM"}, {"GPS_OFF", "buttons/navPanel_mf_GPS_OFF"}};
// As large as the icons of the finest screen. The quick menu shrinks it for its empty slots, and never stretches it.
constexpr int kPlusSize = 150;

// Messages about events on the road.
constexpr Row kEvents[] = {{"inspector", "DPOI_2"}, {"badroad", "DPOI_3"}, {"dtp", "DPOI_4"},
                           {"blocked", "DPOI_5"},   {"evac", "DPOI_6"},    {"achtung", "DPOI_7"}};
constexpr uint32_t kEventColor = 0xDB6A1E;

struct Size {
  double width, height;
};
Size ViewBox(const std::string& svg) {
  char* end;
  const double width = std::strtod(svg.c_str() + svg.find("viewBox=\"0 0 ") + 13, &end);
  return {width, std::strtod(end, nullptr)};
}

SvgPicture Draw(const std::string& drawing, double scale, uint32_t color = 0, const char* width = "") {
  std::string svg = ReadDrawing(drawing);
  const auto [boxWidth, boxHeight] = ViewBox(svg);
  if (*width) svg.replace(svg.find("00", svg.find('>')), 2, width);
  SvgPicture picture(static_cast<int>(boxWidth * scale), static_cast<int>(boxHeight * scale));
  if (drawing.starts_with("buttons/")) picture.Paint(ReadDrawing("buttons/plate"));
  picture.Paint(svg, color);
  return picture;
}

}  // namespace

void AddScreenImages(Pack& pack) {
  for (const auto& [folder, scale] : kScreenFolders) {
    for (const char* prefix : kStatusPrefixes) {
      for (const auto& [name, drawing, color, width] : kStatus) {
        AddImage(pack, std::string(folder) + prefix + name, Draw(std::string("panel/") + drawing, scale, color, width));
      }
    }
    for (const auto& [name, drawing, color, width] : kPanel) {
      AddImage(pack, std::string(folder) + name, Draw(std::string("panel/") + drawing, scale, color));
    }
    for (const char* name : kButtons) {
      AddImage(pack, std::string(folder) + name, Draw(std::string("buttons/") + name, scale));
    }
  }
  for (const auto& [name, drawing, color, width] : kGeneral) {
    const double box = ViewBox(ReadDrawing(drawing)).width;
    AddImage(pack, std::string("general/") + name, Draw(drawing, kGeneralSize / box));
  }
  AddImage(pack, "general/add", Draw("general/add", kPlusSize / ViewBox(ReadDrawing("general/add")).width));
  for (const auto& [name, drawing, color, width] : kEvents) {
    for (const int size : {24, 48}) {
      SvgPicture picture(size, size);
      picture.Paint(
          "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'><circle cx='12' cy='12' r='11.8' "
          "fill='currentColor'/></svg>",
          kEventColor);
      picture.Paint(ReadDrawing(std::string("objects/") + drawing), kEventColor);
      AddImage(pack, std::string("paging/") + name + "_" + std::to_string(size), picture);
    }
  }
  for (const char* country : {"us", "ru"}) {
    AddImage(pack, std::string("satellites/") + country, Draw(std::string("general/satellites_") + country, 1));
  }
}
