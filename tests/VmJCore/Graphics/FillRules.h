// The rules of path fills, walked step by step as slowly as they read: what the quick fills are compared with.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>
#include <span>
#include <vector>

#include "VmJCore/Graphics/jGraphics.h"

namespace fill_rules {

using Lines = std::map<int, std::vector<int>>;  // where each line is crossed

inline void CrossSegment(int x0, int y0, int x1, int y1, Lines& lines) {
  const int top = std::min(y0, y1), bottom = std::max(y0, y1);
  const int dx = std::abs(x1 - x0), dy = bottom - top;
  const auto cross = [&](int line, int x) {
    if (line > top && line <= bottom) lines[line].push_back(x);
  };
  if (dx < dy) {
    if (y0 > y1) std::swap(x0, x1);
    int x = x0, error = 0;
    for (int line = top + 1; line <= bottom; ++line) {
      error += 2 * dx;
      if (error >= dy) {
        x += x1 < x0 ? -1 : 1;
        error -= 2 * dy;
      }
      cross(line, x);
    }
    return;
  }
  if (dy == 0) return;
  if (x0 > x1) {
    std::swap(x0, x1);
    std::swap(y0, y1);
  }
  int y = y0, error = 0, runBegin = x0;
  for (int x = x0; x <= x1; ++x) {
    error += 2 * dy;
    if (error < dx && x < x1) continue;
    cross(y, ((x + runBegin) >> 1) + 1);
    y += y1 < y0 ? -1 : 1;
    error -= 2 * dx;
    runBegin = x;
  }
}

inline Lines Cross(std::span<const PathPoint> path, int shift) {
  Lines lines;
  for (size_t i = 1; i < path.size(); ++i) {
    if (path[i].step != PathStep::kLineTo) continue;
    CrossSegment(path[i - 1].x >> shift, path[i - 1].y >> shift, path[i].x >> shift, path[i].y >> shift, lines);
  }
  for (auto& [line, xs] : lines) std::sort(xs.begin(), xs.end());
  return lines;
}

inline uint16_t Blend(uint16_t surface, uint16_t pixel, int opacity) {
  const int a = std::min(opacity, 255) >> 2;
  const auto channel = [&](int shift, int mask) {
    const int d = surface >> shift & mask, s = pixel >> shift & mask;
    return (d + ((s - d) * a >> 6)) << shift;
  };
  return static_cast<uint16_t>(channel(11, 31) | channel(5, 63) | channel(0, 31));
}

struct Style {
  uint16_t pixel = 0xFFFF;
  int level = 0;
  int boost = 0;
  bool masked = false;
};

inline void FillAntiAliased(jGraphics& g, std::span<const PathPoint> path, const Style& style) {
  const MapRect& clip = g.GetClip();
  const int left = 4 * clip.left, right = 4 * clip.right;
  std::map<int, std::map<int, int>> coverage;  // by row and column
  for (const auto& [line, xs] : Cross(path, 0)) {
    auto& row = coverage[line >> 2];
    for (size_t i = 1; i < xs.size(); i += 2) {
      if (xs[i - 1] >= right || xs[i] < left) continue;
      const int from = std::max(xs[i - 1], left), to = std::min(xs[i], right);
      const int first = from >> 2, last = to >> 2;
      if (first == last) {
        row[first] += to - from + 1;
        continue;
      }
      row[first] += 4 * (first + 1) - from;
      for (int x = first + 1; x < last; ++x) row[x] += 4;
      row[last] += to - 4 * last;
    }
  }
  for (const auto& [y, row] : coverage) {
    if (y < clip.top || y >= clip.bottom) continue;
    for (const auto& [x, c] : row) {
      if (x < clip.left || x >= clip.right || (style.masked && !g.MaskAt(x, y))) continue;
      uint16_t& pixel = g.GetRow(y)[x];
      const int value = style.level ? c / style.level : c;
      if (value >= 16) {
        pixel = style.pixel;
      } else if (value > 0) {
        pixel = Blend(pixel, style.pixel, (style.level ? value : style.boost + value) * 16);
      }
    }
  }
}

inline void FillPlain(jGraphics& g, std::span<const PathPoint> path, const Style& style) {
  const MapRect& clip = g.GetClip();
  for (const auto& [y, xs] : Cross(path, 2)) {
    if (y < clip.top || y >= clip.bottom) continue;
    for (size_t i = 1; i < xs.size(); i += 2) {
      for (int x = std::max(xs[i - 1], clip.left); x <= std::min(xs[i], clip.right - 1); ++x) {
        if (style.masked && !g.MaskAt(x, y)) continue;
        uint16_t& pixel = g.GetRow(y)[x];
        pixel = style.level ? Blend(pixel, style.pixel, 256 / style.level) : style.pixel;
      }
    }
  }
}

}  // namespace fill_rules
