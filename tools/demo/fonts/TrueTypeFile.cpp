#include "fonts/TrueTypeFile.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <stdexcept>

struct TrueTypeFile::Library {
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  ~Library() { FT_Done_FreeType(library); }
};

namespace {

// Collects the rings of a letter, and flattens its curves into line segments.
class RingReader {
public:
  explicit RingReader(double scale) : scale_(scale) {}

  static int MoveTo(const FT_Vector* to, void* self) {
    auto& reader = *static_cast<RingReader*>(self);
    reader.rings.emplace_back();
    reader.Add(reader.at_ = reader.Scaled(to));
    return 0;
  }
  static int LineTo(const FT_Vector* to, void* self) {
    auto& reader = *static_cast<RingReader*>(self);
    reader.Add(reader.at_ = reader.Scaled(to));
    return 0;
  }
  static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* self) {
    auto& reader = *static_cast<RingReader*>(self);
    const Outline::Point a = reader.at_, b = reader.Scaled(control), c = reader.Scaled(to);
    reader.Curve(a, {a.x + (b.x - a.x) * 2 / 3, a.y + (b.y - a.y) * 2 / 3},
                 {c.x + (b.x - c.x) * 2 / 3, c.y + (b.y - c.y) * 2 / 3}, c);
    return 0;
  }
  static int CubicTo(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self) {
    auto& reader = *static_cast<RingReader*>(self);
    reader.Curve(reader.at_, reader.Scaled(first), reader.Scaled(second), reader.Scaled(to));
    return 0;
  }

  std::vector<std::vector<Outline::Point>> rings;

private:
  Outline::Point Scaled(const FT_Vector* p) const { return {p->x * scale_, -p->y * scale_}; }
  void Add(Outline::Point p) { rings.back().push_back(p); }

  void Curve(Outline::Point a, Outline::Point b, Outline::Point c, Outline::Point d) {
    constexpr double kTolerance = 0.4;  // grid units
    // The flattening error grows with the curve's second differences, and n segments divide it by n * n.
    const double bend = std::max(std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y),
                                 std::hypot(b.x - 2 * c.x + d.x, b.y - 2 * c.y + d.y));
    const int count = std::max(1, static_cast<int>(std::ceil(std::sqrt(bend * 0.75 / kTolerance))));
    for (int i = 1; i <= count; ++i) {
      const double t = static_cast<double>(i) / count, s = 1 - t;
      const double wa = s * s * s, wb = 3 * s * s * t, wc = 3 * s * t * t, wd = t * t * t;
      Add({wa * a.x + wb * b.x + wc * c.x + wd * d.x, wa * a.y + wb * b.y + wc * c.y + wd * d.y});
    }
    at_ = d;
  }

  double scale_;
  Outline::Point at_{};
};

}  // namespace

TrueTypeFile::TrueTypeFile(const std::string& path, double em) : library_(new Library) {
  if (FT_Init_FreeType(&library_->library) || FT_New_Face(library_->library, path.c_str(), 0, &library_->face))
    throw std::runtime_error("can't read the font " + path);
  unitsPerFontUnit_ = em / library_->face->units_per_EM;
}

TrueTypeFile::~TrueTypeFile() = default;

bool TrueTypeFile::Has(char16_t c) const { return FT_Get_Char_Index(library_->face, c) != 0; }

Outline TrueTypeFile::Letter(char16_t c) {
  FT_Face face = library_->face;
  if (FT_Load_Glyph(face, FT_Get_Char_Index(face, c), FT_LOAD_NO_SCALE))
    throw std::runtime_error("a letter is damaged");
  RingReader reader(unitsPerFontUnit_);
  const FT_Outline_Funcs steps{RingReader::MoveTo, RingReader::LineTo, RingReader::ConicTo, RingReader::CubicTo, 0, 0};
  FT_Outline_Decompose(&face->glyph->outline, &steps, &reader);
  return Outline::FromLetter(reader.rings);
}

double TrueTypeFile::Advance(char16_t c) {
  FT_Face face = library_->face;
  if (FT_Load_Glyph(face, FT_Get_Char_Index(face, c), FT_LOAD_NO_SCALE)) return 0;
  return face->glyph->metrics.horiAdvance * unitsPerFontUnit_;
}
