// Fonts and font caches with any bytes changed, cut anywhere. What is accepted gets drawn.
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/FontImage.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "platform/Files.h"
#include "tests/VmJCore/Graphics/FontBuilder.h"

namespace {

volatile int sum;  // so that all that is read is needed

// Every glyph of every variant, small and large, upright and slanting.
void DrawAll(const jFontSet& fonts) {
  static const auto g = jGraphics::Create(nullptr, 64, 48);
  g->SetFontSet(&fonts);
  for (const jFontFace& face : fonts.Faces()) {
    std::u16string text;
    for (uint32_t c = 0; c < face.record.mapSize && text.size() < 200; ++c) {
      if (face.GlyphOf(static_cast<char16_t>(c)) != 0 || c == 0) text += static_cast<char16_t>(c);
    }
    for (int style = 0; style < 8; ++style) {
      const FontStyle wanted{(style & 1) != 0, (style & 2) != 0, style == 3, (style & 4) != 0};
      SetFont(*g, face.Name(), wanted, style % 2 ? 12 : 70, style < 4 ? 0 : 33);
      DrawText(*g, 10, 10, text);
      DrawTextWrapped(*g, {0, 0, 60, 40}, text, kAlignCenter | kAlignBaseline, 0, 0xFFFFFF, wanted);
    }
  }
  g->SetFontSet(nullptr);
}

const std::vector<uint8_t>& SoundFont() {
  static const std::vector<uint8_t> font = [] {
    const std::map<char16_t, FontBuilder::Glyph> letters{
        {u'\0', FontBuilder::Box(60, 0, 0, 50, 90)}, {u' ', {40, {}}}, {u'a', FontBuilder::Box(90, -20, 60, 80, 300)}};
    FontBuilder fonts;
    fonts.faces.push_back({.name = u"Arial", .variants = {letters, letters}, .variantOfStyle = {0, 1, 1, 1}});
    fonts.faces.push_back({.name = u"Other", .variants = {letters}});
    return fonts.Bytes();
  }();
  return font;
}

// The input is a length to cut to, then changes: an offset and a value each.
void Damage(std::vector<uint8_t>& bytes, std::span<const uint8_t> input) {
  const auto take = [&input](size_t limit) {
    const size_t value = input[0] | input[1] << 8;
    input = input.subspan(2);
    return value % limit;
  };
  const size_t size = input.size() < 2 ? bytes.size() : take(bytes.size() * 4);  // three of four stay whole
  for (; input.size() >= 3; input = input.subspan(1)) bytes[take(bytes.size())] = input[0];
  bytes.resize(std::min(size, bytes.size()));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const bool quiet = (platform::SetDeviceRoot("/dev/null"), true);  // no log
  if (!quiet || size == 0) return 0;
  const std::span<const uint8_t> input(data + 1, size - 1);
  std::vector<uint8_t> bytes = SoundFont();
  if (data[0] % 2) {
    Damage(bytes, input);
    if (const auto fonts = jFontSet::Read(bytes)) DrawAll(*fonts);
    return 0;
  }

  std::vector<uint8_t> image;
  std::vector<jFontFace> faces;
  BuildFontImage(bytes, {}, image);
  Damage(image, input);
  image.shrink_to_fit();
  if (!ReadFontImage(image, {}, faces)) return 0;
  for (const jFontFace& face : faces) {
    for (size_t i = 0; i < face.GlyphTotal(); ++i) sum = face.advances[i];
    for (uint32_t i = 0; i < face.PointTotal(); ++i) sum = face.x[i] + face.y[i];
  }
  return 0;
}
