// The junction ahead: the route's arrow, the other roads and roundabouts, each drawn to its angle.
//
// The program lays several pictures over each other and asks for them by sector, of 22.5 degrees, negative to the left.
// An arrow that turns has its stem on the other side, so that it has more room; the other roads start where the arrow's
// stem ends, and there is a set of them for each place of the stem.
#include <cmath>
#include <cstdarg>
#include <cstdio>

#include "TrUtils/Geo.h"
#include "images/Images.h"

namespace {

constexpr uint32_t kPanelColor = 0x213039;  // A 16-bit screen shows this colour exactly.
constexpr uint32_t kRoadColor = 0x7E8D9B;
constexpr uint32_t kClosedRoadColor = 0x4E5C68;
constexpr uint32_t kLaneColor = 0x5D6B78;
constexpr uint32_t kFlagColor = 0x6FB4F5;
constexpr uint32_t kAlarmColor = 0xEF6A5F;

// Units of a picture of 48: the first maneuver's on the smallest screen. The second one's is half as large.
constexpr int kSize = 48;
constexpr int kSecondSize = 24;

std::string Print(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string Print(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof(text), format, arguments);
  va_end(arguments);
  return text;
}

std::string Svg(const std::string& shapes) {
  return "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 48 48' fill='#fff' color='#fff'>" + shapes + "</svg>";
}

SvgPicture Picture(const std::string& svg, double size, uint32_t color = 0xFFFFFF) {
  SvgPicture picture(static_cast<int>(size), static_cast<int>(size));
  picture.Paint(svg, color);
  return picture;
}

SvgPicture Filled(double size, uint32_t color) {
  return Picture(Svg("<path d='M0 0h48v48H0z' fill='currentColor'/>"), size, color);
}

struct Vector {
  double x, y;
};
// Clockwise from the way ahead.
Vector Direction(double degrees) {
  const double angle = degrees * kRadPerDeg;
  return {std::sin(angle), -std::cos(angle)};
}

std::string Stroke(const std::string& path, double width) {
  return Print("<path d='%s' fill='none' stroke='#fff' stroke-width='%g'/>", path.c_str(), width);
}

// Returns an arrowhead whose base is centred on the point.
std::string Head(double x, double y, Vector to, double length, double halfWidth) {
  return Print("<path d='M%.2f %.2fL%.2f %.2fL%.2f %.2fz'/>", x + to.x * length, y + to.y * length,
               x - to.y * halfWidth, y + to.x * halfWidth, x + to.y * halfWidth, y - to.x * halfWidth);
}

// --- Junctions

struct Side {
  char name;
  double stem;
};
constexpr Side kAhead{'c', 24}, kTurnsLeft{'r', 33}, kTurnsRight{'l', 15};
constexpr double kJunction = 21;  // how far down the roads meet

std::string Arrow(const Side& side, int sector) {
  const Vector to = Direction(sector * 22.5);
  const double reach = side.name == 'c' ? 9.5 : 16, bend = sector == 0 ? 0 : 6;
  const double x = side.stem + to.x * reach, y = kJunction + to.y * reach;
  return Svg(Stroke(Print("M%g 48V%gQ%g %g %.2f %.2fL%.2f %.2f", side.stem, kJunction + bend, side.stem, kJunction,
                          side.stem + to.x * bend, kJunction + to.y * bend, x + to.x, y + to.y),
                    7.5) +
             Head(x, y, to, 10.5, 9));
}

std::string Road(const Side& side, int sector) {
  const Vector to = Direction(sector * 22.5);
  return Svg(
      Stroke(Print("M%g %gL%.2f %.2f", side.stem, kJunction, side.stem + to.x * 20, kJunction + to.y * 20), 4.5));
}

// --- Roundabouts, driven counter-clockwise

// Picture k stands for leaving at k times 27.7 degrees, counted clockwise from the entry below. The four main directions
// are drawn exactly.
std::string Roundabout(int k) {
  constexpr double kRadius = 11, kCentre = 25;
  double travelled = k == 13 ? 360 : 360 - k * 360 / 13.0;
  const double straight = std::round(travelled / 90) * 90;
  if (std::abs(travelled - straight) < 14) travelled = straight;
  const auto at = [](double degrees, double radius) {
    const Vector to = Direction(180 - degrees);
    return Vector{24 + to.x * radius, kCentre + to.y * radius};
  };
  const Vector exit = at(travelled, kRadius), outside = at(travelled, kRadius + 3);
  const std::string ring =
      "<circle cx='24' cy='25' r='11' fill='none' stroke='#fff' stroke-width='5' stroke-opacity='.35'/>";
  if (travelled == 360) {  // A full turn leaves beside the entry.
    return Svg(ring + Stroke("M27.5 48V35.4A11 11 0 1 0 20 35.2V39", 5) + Head(20, 38, {0, 1}, 9, 7.5));
  }
  const std::string way = Print("M24 48V%gA%g %g 0 %d 0 %.2f %.2fL%.2f %.2f", kCentre + kRadius, kRadius, kRadius,
                                travelled > 180, exit.x, exit.y, outside.x, outside.y);
  return Svg(ring + Stroke(way, 5) + Head(outside.x, outside.y, Direction(180 - travelled), 8, 7.5));
}

std::string ExitNumber(int number) {
  return Svg(
      Print("<path d='M0 0h48v48H0z' fill='currentColor'/><text x='24' y='29.8' font-family='Roboto' "
            "font-weight='bold' font-size='14' text-anchor='middle'>%d</text>",
            number));
}

// --- Lanes

// `turn` is 0 for straight on, and 1 to 4 for a slight turn, a plain one, a sharp one and a U-turn.
std::string LaneArrow(int turn, bool left) {
  const double stem = turn == 0 ? 24 : left ? 31 : 17, sign = left ? -1 : 1;
  if (turn == 4) {
    const double end = stem + sign * 15;
    return Svg(Stroke(Print("M%g 46V18a7.5 7.5 0 0 %d %g 0V27", stem, !left, sign * 15), 6) +
               Head(end, 26, {0, 1}, 11, 8));
  }
  const Vector to = Direction(sign * 45 * turn);
  const double bend = turn == 0 ? 0 : 6, joint = turn == 3 ? 18 : 24, reach = turn == 0 ? 10 : 12;
  const double x = stem + to.x * reach, y = joint + to.y * reach;
  return Svg(Stroke(Print("M%g 46V%gQ%g %g %.2f %.2fL%.2f %.2f", stem, joint + bend, stem, joint, stem + to.x * bend,
                          joint + to.y * bend, x + to.x, y + to.y),
                    6) +
             Head(x, y, to, 11, 8));
}

std::string Mirrored(std::string svg) {
  svg.insert(svg.find('>') + 1, "<g transform='matrix(-1 0 0 1 48 0)'>");
  return svg.insert(svg.rfind("</svg>"), "</g>");
}

void AddFirst(Pack& pack, const std::string& prefix, double size) {
  const auto addMask = [&](const std::string& name, const std::string& svg) {
    pack.push_back({prefix + name + "_mask.bmp", Picture(svg, size).MaskBmp()});
  };
  for (const Side& side : {kAhead, kTurnsLeft, kTurnsRight}) {
    for (int sector = -7; sector <= 7; ++sector) addMask(Print("%c_line_%d", side.name, sector), Road(side, sector));
  }
  pack.push_back({prefix + "line.bmp", Filled(size, kRoadColor).ColorBmp()});
  pack.push_back({prefix + "linedis.bmp", Filled(size, kClosedRoadColor).ColorBmp()});
  for (int k = 1; k <= 13; ++k) {
    // In left-hand traffic the program mirrors the mask but not the colours, so these fill the picture.
    pack.push_back({prefix + Print("k_%02d.bmp", k), Filled(size, 0xFFFFFF).ColorBmp()});
    addMask(Print("k_%02d", k), Roundabout(k));
  }
  for (int exit = 0; exit <= 9; ++exit) {
    pack.push_back({prefix + Print("k_exit_%02d.bmp", exit), Picture(ExitNumber(exit), size, kPanelColor).ColorBmp()});
  }
  addMask("k_exit", Svg("<circle cx='24' cy='25' r='8'/>"));
  AddImage(pack, prefix + "NoGPS", Picture(ReadDrawing("panel/no_gps"), size, kAlarmColor));
  AddImage(pack, prefix + "NoRoute", Picture(ReadDrawing("panel/no_route"), size, kFlagColor));
}

void AddBoth(Pack& pack, const std::string& prefix, double size) {
  for (int sector = -1; sector <= 1; ++sector) {
    AddImage(pack, prefix + Print("c_%d", sector), Picture(Arrow(kAhead, sector), size));
  }
  for (int sector = 2; sector <= 6; ++sector) {
    AddImage(pack, prefix + Print("r_%d", -sector), Picture(Arrow(kTurnsLeft, -sector), size));
    AddImage(pack, prefix + Print("l_%d", sector), Picture(Arrow(kTurnsRight, sector), size));
  }
  const std::string uturn = ReadDrawing("panel/uturn");
  AddImage(pack, prefix + "uturn", Picture(uturn, size));
  AddImage(pack, prefix + "uturn2", Picture(Mirrored(uturn), size));
  AddImage(pack, prefix + "finish", Picture(ReadDrawing("panel/finish"), size));
  AddImage(pack, prefix + "point", Picture(ReadDrawing("panel/point"), size, kFlagColor));
}

void AddLanes(Pack& pack, const std::string& prefix, double size) {
  const auto addMask = [&](const std::string& name, const std::string& svg) {
    pack.push_back({prefix + name + "_mask.bmp", Picture(svg, size).MaskBmp()});
  };
  pack.push_back({prefix + "dir.bmp", Filled(size, kLaneColor).ColorBmp()});
  pack.push_back({prefix + "pref.bmp", Filled(size, 0xFFFFFF).ColorBmp()});
  pack.push_back({prefix + "bg.bmp", Filled(size, kPanelColor).SurfaceBmp()});
  addMask("c", LaneArrow(0, false));
  for (int turn = 1; turn <= 4; ++turn) {
    addMask(Print("l_%d", turn), LaneArrow(turn, true));
    addMask(Print("r_%d", turn), LaneArrow(turn, false));
  }
}

}  // namespace

void AddManeuverImages(Pack& pack) {
  for (const auto& [folder, scale] : kScreenFolders) {
    const std::string prefix = std::string(folder) + "navPanel_";
    AddFirst(pack, prefix + "man1_", kSize * scale);
    AddBoth(pack, prefix + "man1_", kSize * scale);
    AddBoth(pack, prefix + "man2_", kSecondSize * scale);
    const std::string roundabout = Roundabout(7);
    AddImage(pack, prefix + "man2_k", Picture(roundabout, kSecondSize * scale));
    AddImage(pack, prefix + "man2_k_left", Picture(Mirrored(roundabout), kSecondSize * scale));
    // The program copies these below everything else.
    pack.push_back({prefix + "m1_bg.bmp", Filled(kSize * scale, kPanelColor).SurfaceBmp()});
    pack.push_back({prefix + "m2_bg.bmp", Filled(kSecondSize * scale, kPanelColor).SurfaceBmp()});
    AddLanes(pack, prefix + "trlane_", kSecondSize * scale);
  }
}
