#include "country/Partition.h"

#include <array>
#include <map>
#include <numeric>
#include <tuple>

namespace demo {

namespace {

constexpr double kSamePoint = 0.5;
constexpr double kCell = 100;

struct Piece {
  Vec from, to;
  Partition::Border border;
};
struct Cut {
  uint32_t piece;
  double at;
  uint32_t point;
};

// Merges points that are closer together than kSamePoint.
class PointSet {
public:
  explicit PointSet(std::vector<Vec>& points) : points_(points) {}

  uint32_t Find(Vec p) {
    const auto cell = [](double v) { return static_cast<int32_t>(std::floor(v / kSamePoint)); };
    for (int32_t x = cell(p.x) - 1; x <= cell(p.x) + 1; ++x) {
      for (int32_t y = cell(p.y) - 1; y <= cell(p.y) + 1; ++y) {
        const auto found = cells_.find({x, y});
        if (found != cells_.end() && Distance(points_[found->second], p) < kSamePoint) return found->second;
      }
    }
    points_.push_back(p);
    const auto index = static_cast<uint32_t>(points_.size() - 1);
    cells_[{cell(p.x), cell(p.y)}] = index;
    return index;
  }

private:
  std::vector<Vec>& points_;
  std::map<std::pair<int32_t, int32_t>, uint32_t> cells_;
};

// Returns the pairs of segments that may cross, which are those that touch a common grid cell.
std::vector<std::pair<uint32_t, uint32_t>> Neighbours(std::span<const Piece> pieces) {
  std::vector<std::tuple<int32_t, int32_t, uint32_t>> cells;
  for (uint32_t i = 0; i < pieces.size(); ++i) {
    const Box box = BoxOf(std::array{pieces[i].from, pieces[i].to});
    const auto cell = [](double v) { return static_cast<int32_t>(std::floor(v / kCell)); };
    for (int32_t x = cell(box.low.x); x <= cell(box.high.x); ++x) {
      for (int32_t y = cell(box.low.y); y <= cell(box.high.y); ++y) cells.push_back({x, y, i});
    }
  }
  std::ranges::sort(cells);
  std::vector<std::pair<uint32_t, uint32_t>> pairs;
  for (size_t i = 0; i < cells.size(); ++i) {
    const auto& [x, y, piece] = cells[i];
    for (size_t k = i + 1; k < cells.size() && std::get<0>(cells[k]) == x && std::get<1>(cells[k]) == y; ++k) {
      pairs.push_back({piece, std::get<2>(cells[k])});
    }
  }
  std::ranges::sort(pairs);
  pairs.erase(std::ranges::unique(pairs).begin(), pairs.end());
  return pairs;
}

struct Link {
  uint32_t from, to;
  Partition::Border border;
};

// Cuts the segments wherever two of them cross.
std::vector<Link> Arrange(std::span<const Piece> pieces, std::vector<Vec>& points) {
  PointSet set(points);
  std::vector<Cut> cuts;
  for (uint32_t i = 0; i < pieces.size(); ++i) {
    cuts.push_back({i, 0, set.Find(pieces[i].from)});
    cuts.push_back({i, 1, set.Find(pieces[i].to)});
  }
  for (const auto& [a, b] : Neighbours(pieces)) {
    double onA, onB;
    if (!Crossing(pieces[a].from, pieces[a].to, pieces[b].from, pieces[b].to, onA, onB)) continue;
    const uint32_t point = set.Find(Mix(pieces[a].from, pieces[a].to, onA));
    cuts.push_back({a, onA, point});
    cuts.push_back({b, onB, point});
  }
  std::ranges::sort(cuts, {}, [](const Cut& cut) { return std::tuple(cut.piece, cut.at, cut.point); });

  std::vector<Link> links;
  for (size_t i = 1; i < cuts.size(); ++i) {
    if (cuts[i].piece != cuts[i - 1].piece || cuts[i].point == cuts[i - 1].point) continue;
    const uint32_t a = cuts[i - 1].point, b = cuts[i].point;
    links.push_back({std::min(a, b), std::max(a, b), pieces[cuts[i].piece].border});
  }
  // Where lines coincide, the one of the highest grade is kept.
  std::ranges::sort(links, {}, [](const Link& link) { return std::tuple(link.from, link.to, link.border.kind); });
  const auto same =
      std::ranges::unique(links, [](const Link& a, const Link& b) { return a.from == b.from && a.to == b.to; });
  links.erase(same.begin(), same.end());
  return links;
}

// Drops the links that can't be reached from the first point.
void KeepConnected(std::vector<Link>& links, size_t pointCount) {
  std::vector<uint32_t> group(pointCount);
  std::iota(group.begin(), group.end(), 0);
  const auto find = [&](uint32_t point) {
    while (group[point] != point) point = group[point] = group[group[point]];
    return point;
  };
  for (const Link& link : links) group[find(link.from)] = find(link.to);
  std::erase_if(links, [&](const Link& link) { return find(link.from) != find(0); });
}

void CutLooseEnds(std::vector<Link>& links, const std::vector<Vec>& points, double length) {
  std::vector<std::vector<uint32_t>> at(points.size());
  for (uint32_t i = 0; i < links.size(); ++i) {
    at[links[i].from].push_back(i);
    at[links[i].to].push_back(i);
  }
  std::vector<bool> dropped(links.size());
  for (uint32_t start = 0; start < points.size(); ++start) {
    if (at[start].size() != 1) continue;
    std::vector<uint32_t> way = {at[start][0]};
    double sum = 0;
    for (uint32_t point = start;;) {
      const Link& link = links[way.back()];
      sum += Distance(points[link.from], points[link.to]);
      point = link.from == point ? link.to : link.from;
      if (sum > length || at[point].size() != 2) break;
      way.push_back(at[point][0] == way.back() ? at[point][1] : at[point][0]);
    }
    if (sum > length) continue;
    for (const uint32_t link : way) dropped[link] = true;
  }
  size_t kept = 0;
  for (size_t i = 0; i < links.size(); ++i) {
    if (!dropped[i]) links[kept++] = links[i];
  }
  links.resize(kept);
}

}  // namespace

Partition::Partition(std::span<const DrawnLine> lines, double looseEnds) {
  std::vector<Piece> pieces;
  for (const DrawnLine& line : lines) {
    for (size_t i = 1; i < line.points.size(); ++i) {
      pieces.push_back({line.points[i - 1], line.points[i], {line.kind, line.route}});
    }
  }
  std::vector<Link> links = Arrange(pieces, points_);
  KeepConnected(links, points_.size());
  CutLooseEnds(links, points_, looseEnds);
  for (const Link& link : links) AddPair(link.from, link.to, link.border);
  JoinSidesAroundPoints();
  FindFaces();
}

// At each point, an arriving side is followed by the leaving side that lies next to it clockwise.
void Partition::JoinSidesAroundPoints() {
  std::vector<std::tuple<uint32_t, double, uint32_t>> around;
  for (uint32_t side = 0; side < SideCount(); ++side) {
    const Vec way = EndOf(side) - StartOf(side);
    around.push_back({sides_[side].start, std::atan2(way.y, way.x), side});
  }
  std::ranges::sort(around);
  for (size_t first = 0, end; first < around.size(); first = end) {
    for (end = first + 1; end < around.size() && std::get<0>(around[end]) == std::get<0>(around[first]);) ++end;
    for (size_t i = first; i < end; ++i) {
      const size_t clockwise = i > first ? i - 1 : end - 1;
      Join(Twin(std::get<2>(around[i])), std::get<2>(around[clockwise]));
    }
  }
}

void Partition::FindFaces() {
  for (Side& side : sides_) side.face = kNone;
  for (uint32_t first = 0; first < SideCount(); ++first) {
    if (sides_[first].face != kNone) continue;
    faces_.push_back(first);
    uint32_t side = first;
    do {
      sides_[side].face = FaceCount() - 1;
      side = sides_[side].next;
    } while (side != first);
  }
}

uint32_t Partition::AddPair(uint32_t start, uint32_t end, Border border) {
  sides_.push_back({.start = start});
  sides_.push_back({.start = end});
  borders_.push_back(border);
  return SideCount() - 2;
}

void Partition::SidesOf(uint32_t face, std::vector<uint32_t>& sides) const {
  sides.clear();
  uint32_t side = faces_[face];
  do {
    sides.push_back(side);
    side = sides_[side].next;
  } while (side != faces_[face]);
}

Line Partition::Outline(uint32_t face) const {
  Line out;
  uint32_t side = faces_[face];
  do {
    out.push_back(StartOf(side));
    side = sides_[side].next;
  } while (side != faces_[face]);
  return out;
}

uint32_t Partition::RoadsAt(uint32_t side) const {
  uint32_t roads = 0, around = side;
  do {
    if (IsRoad(BorderOf(around).kind)) ++roads;
    around = sides_[Twin(around)].next;
  } while (around != side);
  return roads;
}

uint32_t Partition::Cut(uint32_t side, Vec at) {
  points_.push_back(at);
  const uint32_t point = PointCount() - 1, twin = Twin(side);
  const uint32_t rest = AddPair(point, End(side), borders_[side / 2]);  // This is the part behind the new point.
  sides_[twin].start = point;
  sides_[rest].face = sides_[side].face;
  sides_[Twin(rest)].face = sides_[twin].face;
  // At a dead end, a side is followed by its own twin.
  const uint32_t next = sides_[side].next == twin ? Twin(rest) : sides_[side].next;
  const uint32_t before = sides_[twin].previous == side ? rest : sides_[twin].previous;
  Join(side, rest);
  Join(rest, next);
  Join(before, Twin(rest));
  Join(Twin(rest), twin);
  return rest;
}

uint32_t Partition::Split(uint32_t from, uint32_t to, std::span<const Vec> between, Border border) {
  const uint32_t face = sides_[from].face, other = FaceCount();
  const uint32_t beforeFrom = sides_[from].previous, beforeTo = sides_[to].previous;
  uint32_t last = beforeFrom, lastBack = from;  // The new sides are joined to these, one in each face.
  uint32_t point = sides_[from].start;
  for (size_t i = 0; i <= between.size(); ++i) {
    uint32_t end = sides_[to].start;
    if (i < between.size()) {
      points_.push_back(between[i]);
      end = PointCount() - 1;
    }
    const uint32_t side = AddPair(point, end, border);
    Join(last, side);
    Join(Twin(side), lastBack);
    sides_[side].face = face;
    last = side;
    lastBack = Twin(side);
    point = end;
  }
  Join(last, to);
  Join(beforeTo, lastBack);

  faces_[face] = to;
  faces_.push_back(from);
  uint32_t side = from;
  do {
    sides_[side].face = other;
    side = sides_[side].next;
  } while (side != from);
  return other;
}

}  // namespace demo
