// Map labels against cairo, both in 16-bit pixels and with the same letters: our font is made from cairo's outlines.
#include <cairo.h>

#include <cmath>
#include <numbers>
#include <string>

#include "Bench.h"
#include "Ink.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "tests/VmJCore/Graphics/FontBuilder.h"

namespace {

constexpr int kLabels = 5000;

struct Cairo {
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB16_565, kWidth, kHeight);
  cairo_t* context = cairo_create(surface);

  Cairo() { cairo_select_font_face(context, "Roboto", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL); }
  ~Cairo() {
    cairo_destroy(context);
    cairo_surface_destroy(surface);
  }
};

// As many names as a busy map shows, in two scripts.
std::vector<std::string> Names() {
  constexpr const char* kStreets[] = {"Hauptstraße", "Невский проспект",    "Rue de l'Église", "Market Street",
                                      "Piotrkowska", "Большая Морская ул.", "Station Road",    "Jägerweg"};
  std::vector<std::string> names;
  for (int i = 0; i < 250; ++i) names.push_back(std::string(kStreets[i % 8]) + " " + std::to_string(i / 8 + 1));
  return names;
}

FontBuilder::Glyph Letter(cairo_t* c, char16_t letter, int ascent) {
  const std::string text = WcsToMb({&letter, 1});
  cairo_text_extents_t extents;
  cairo_text_extents(c, text.c_str(), &extents);
  FontBuilder::Glyph glyph{static_cast<int>(std::lround(extents.x_advance)), {}};

  cairo_new_path(c);
  cairo_text_path(c, text.c_str());
  cairo_path_t* path = cairo_copy_path_flat(c);
  for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
    const cairo_path_data_t* step = &path->data[i];
    if (step->header.type == CAIRO_PATH_MOVE_TO) glyph.rings.emplace_back();
    if (step->header.type == CAIRO_PATH_CLOSE_PATH) continue;
    glyph.rings.back().push_back(
        {static_cast<int>(std::lround(step[1].point.x)), static_cast<int>(std::lround(step[1].point.y)) + ascent});
  }
  cairo_path_destroy(path);
  cairo_new_path(c);
  std::erase_if(glyph.rings, [](const auto& ring) { return ring.size() < 3; });
  return glyph;
}

std::unique_ptr<jFontSet> SameFont(cairo_t* c, const std::vector<std::u16string>& names) {
  FontBuilder::Face face{.name = u"Tahoma", .ascent = 208, .descent = 48, .variants = {{}}};
  cairo_set_font_size(c, 225);
  face.variants[0][u'\0'] = Letter(c, u'?', face.ascent);
  for (const std::u16string& name : names) {
    for (const char16_t letter : name) face.variants[0].try_emplace(letter, Letter(c, letter, face.ascent));
  }
  FontBuilder fonts;
  fonts.faces.push_back(face);
  return jFontSet::Read(fonts.Bytes());
}

// Where and how label i is drawn.
struct Label {
  explicit Label(int i) : x(i * 37 % 700), y(20 + i * 53 % 440), size(12 + i % 3 * 2), angleDeg(i % 36 * 10) {}
  int x, y, size, angleDeg;
};

const Bench labels([] {
  const Cairo cairo;
  cairo_t* c = cairo.context;
  const std::vector<std::string> names = Names();
  std::vector<std::u16string> wideNames;
  for (const std::string& name : names) wideNames.push_back(MbToWcs(name));
  const auto fonts = SameFont(c, wideNames);
  const auto g = jGraphics::Create(fonts.get(), kWidth, kHeight);

  for (const bool turned : {false, true}) {
    const auto ours = [&] {
      for (int i = 0; i < kLabels; ++i) {
        const Label label(i);
        SetFont(*g, u"Tahoma", {}, label.size, turned ? label.angleDeg : 0, 0xFFFFFF);
        SetTextAlign(*g, kAlignBaseline);
        DrawText(*g, label.x, label.y, wideNames[i % wideNames.size()]);
      }
      return Ink(*g);
    };
    const auto theirs = [&] {
      cairo_set_source_rgb(c, 1, 1, 1);
      for (int i = 0; i < kLabels; ++i) {
        const Label label(i);
        cairo_set_font_size(c, label.size * 225 / 256.0);
        cairo_identity_matrix(c);
        cairo_translate(c, label.x, label.y);
        if (turned) cairo_rotate(c, -label.angleDeg * std::numbers::pi / 180);
        cairo_move_to(c, 0, 0);
        cairo_show_text(c, names[i % names.size()].c_str());
      }
      return Ink(cairo.surface);
    };
    Compare(turned ? "labels_turned" : "labels", ours, theirs, kBenchRounds, kInkTolerance);
  }
});

}  // namespace
