#include "View/scene/WallTextures.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VmJCore/Graphics/MapOutputDevice.h"

namespace {

constexpr std::u16string_view kDayPictures[] = {u"WALL_01_DAY.bmp"};
constexpr std::u16string_view kNightPictures[] = {u"WALL_01_NIGHT.bmp", u"WALL_01_1_NIGHT.bmp"};
constexpr int kLargestSide = 1024;

// Which picture each tile has. It is the same at every start, as the town is.
constexpr uint32_t kPatternColumns = 100, kPatternRows = 20;
constexpr auto kWindowPattern = [] {
  std::array<uint8_t, kPatternColumns * kPatternRows> pattern;
  uint32_t chance = 1;
  for (uint8_t& isLit : pattern) {
    chance = chance * 1103515245 + 12345;
    isLit = (chance >> 16) % 5 == 0;
  }
  return pattern;
}();

// Four pixels are worked out at a time.
using Floats = float __attribute__((vector_size(16)));
using Ints = int32_t __attribute__((vector_size(16)));

// Also takes what is no number to 0.
Floats Clamped(Floats values, float highest) {
  values = values > 0 ? values : 0;
  return values < highest ? values : highest;
}

EyePoint Cross3(const EyePoint& a, const EyePoint& b) {
  return {a.y * b.depth - a.depth * b.y, a.depth * b.x - a.x * b.depth, a.x * b.y - a.y * b.x};
}

}  // namespace

void WallTextures::Load(const MapOutputDevice& device, bool isNight) {
  if (isLoaded_) return;
  isLoaded_ = true;
  texels_.clear();
  keys_.clear();
  using Names = std::span<const std::u16string_view>;
  for (const std::u16string_view name : isNight ? Names(kNightPictures) : Names(kDayPictures)) {
    TextureRef texture;
    texture.name = name;
    if (!device.PrepareTexture(texture) || texture.width <= 0 || texture.height <= 0) continue;
    if (keys_.empty()) {
      width_ = std::min<int>(texture.width, kLargestSide);
      height_ = std::min<int>(texture.height, kLargestSide);
    }
    keys_.push_back(texture.samplePixel);
    for (int y = 0; y < height_; ++y) {
      for (int x = 0; x < width_; ++x) {
        texels_.push_back(texture.bitmap->PixelAt(x * texture.width / width_, y * texture.height / height_));
      }
    }
  }
}

// The ray P meets the wall at origin + column * along + row * down. Solved for the two, each is a product of P with one
// vector, over the product of P with the wall's normal.
WallTextures::Sampler::Sampler(const WallTextures& textures, const WallTiles& tiles, ScreenPoint anchor,
                               double eyeDistance)
    : textures_(textures),
      anchor_(anchor),
      pattern_(tiles.pattern),
      tint_(tiles.tint),
      hasLights_(textures.keys_.size() > 1 && tiles.columns >= 2) {
  const EyePoint normal = Cross3(tiles.along, tiles.down);
  // The divisor is 1 / depth on the wall when the planes are scaled by this. A wall that is seen edge on has no texels.
  const double distance = normal.x * tiles.origin.x + normal.y * tiles.origin.y + normal.depth * tiles.origin.depth;
  const double scale = std::fabs(distance) > 1e-9 ? 1 / distance : 0;
  const auto planeOf = [&](const EyePoint& v) {
    return Plane{static_cast<float>(v.x * scale), static_cast<float>(v.y * scale),
                 static_cast<float>(v.depth * eyeDistance * scale)};
  };
  column_ = planeOf(Cross3(tiles.down, tiles.origin));
  row_ = planeOf(Cross3(tiles.origin, tiles.along));
  divisor_ = planeOf(normal);
  constexpr double kMostTiles = 4096;  // floats still tell the texels of so many apart
  lastColumn_ = static_cast<float>(std::min(tiles.columns, kMostTiles));
  lastRow_ = static_cast<float>(std::min(tiles.rows, kMostTiles));
}

void WallTextures::Sampler::Sample(int x, int y, int count, uint16_t* texels) const {
  constexpr float kSmallestDivisor = 1e-12f;
  const auto down = static_cast<float>(y - anchor_.y);
  const float column0 = column_.atAnchor + column_.perRow * down, row0 = row_.atAnchor + row_.perRow * down;
  const float divisor0 = divisor_.atAnchor + divisor_.perRow * down;
  const auto width = static_cast<float>(textures_.width_), height = static_cast<float>(textures_.height_);
  const uint16_t* const pictures = textures_.texels_.data();
  const uint16_t* const keys = textures_.keys_.data();
  const uint32_t size = textures_.width_ * textures_.height_;
  const auto whole = [](Floats values) { return __builtin_convertvector(values, Ints); };
  const auto real = [](Ints values) { return __builtin_convertvector(values, Floats); };

  Floats across = Floats{0, 1, 2, 3} + static_cast<float>(x - anchor_.x);
  for (const uint16_t* const end = texels + count; texels < end; texels += 4, across += 4) {
    const Floats divisor = divisor0 + divisor_.perColumn * across;
    const Floats depth = 1 / (divisor > kSmallestDivisor ? divisor : kSmallestDivisor);
    const Floats column = Clamped((column0 + column_.perColumn * across) * depth, lastColumn_);
    const Floats row = Clamped((row0 + row_.perColumn * across) * depth, lastRow_);
    const Ints tileColumn = whole(column), tileRow = whole(row);
    const Floats u = Clamped((column - real(tileColumn)) * width, width - 1);
    const Floats v = Clamped((row - real(tileRow)) * height, height - 1);
    const Ints places = whole(real(whole(v)) * width + real(whole(u)));
    for (int i = 0; i < 4; ++i) {
      const uint32_t picture = hasLights_ ? kWindowPattern[(tileColumn[i] + 1u) % kPatternColumns * kPatternRows +
                                                           (pattern_ + tileRow[i] + 1) % kPatternRows]
                                          : 0;
      const uint32_t texel = pictures[picture * size + places[i]];
      // Without a branch, since nothing foretells where a window begins.
      const uint32_t isKey = 0u - (texel == keys[picture]);
      texels[i] = static_cast<uint16_t>(texel ^ ((texel ^ tint_) & isKey));
    }
  }
}
