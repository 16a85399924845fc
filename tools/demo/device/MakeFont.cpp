#include "device/MakeFont.h"

#include <memory>
#include <string>

#include "TrUtils/Paths.h"
#include "TrUtils/UtilFile.h"
#include "fonts/FontFile.h"
#include "fonts/SymbolFaces.h"
#include "fonts/TrueTypeFile.h"

namespace {

// Capitals become 5/8 of a line high: that is where the program looks for the middle of a text.
constexpr double kEm = 225;
constexpr int kAscent = 208;  // leaves room for accents on capitals
constexpr int kDescent = 48;

// In the order of the style bits: bold 1, italic 2.
constexpr const char* kLetterFiles[] = {"Roboto-Regular.ttf", "Roboto-Bold.ttf", "Roboto-Italic.ttf",
                                        "Roboto-BoldItalic.ttf"};

// Latin with accents, Greek, Cyrillic, punctuation, currencies, a few signs.
constexpr struct {
  char16_t first, last;
} kCharacters[] = {{0x0020, 0x007E}, {0x00A0, 0x024F}, {0x0259, 0x0259}, {0x0370, 0x0513},
                   {0x1E80, 0x1E85}, {0x1E9E, 0x1E9E}, {0x2010, 0x2044}, {0x20A0, 0x20BF},
                   {0x2116, 0x2116}, {0x2122, 0x2122}, {0x2190, 0x2199}, {0x2212, 0x2212}};

FontFace LetterFace(const char16_t* name) {
  FontFace face;
  face.name = name;
  face.ascent = kAscent;
  face.descent = kDescent;
  std::vector<std::unique_ptr<TrueTypeFile>> files;
  for (const char* file : kLetterFiles) {
    files.push_back(std::make_unique<TrueTypeFile>(std::string(DEMO_FONT_FOLDER "/") + file, kEm));
  }
  for (const auto& range : kCharacters) {
    for (char16_t c = range.first; c <= range.last; ++c) {
      if (files[0]->Has(c)) face.characters += c;
    }
  }

  // Four styles, then the same ones grown for halos. The first glyph is the files' own for what they lack.
  face.variants.resize(8);
  for (size_t style = 0; style < files.size(); ++style) {
    for (const char16_t c : u'\xFFFF' + face.characters) {
      FontGlyph glyph{files[style]->Letter(c), files[style]->Advance(c)};
      // The lowest quarter of a pixel that a shape ends on is filled too. One unit higher, upright letters end where
      // their baseline is.
      glyph.outline.Move(0, -1);
      face.variants[style].push_back(glyph);
      face.variants[style + 4].push_back({glyph.outline.Thickened(kHaloUnits), glyph.advance});
    }
  }
  face.variantOfStyle = {0, 1, 2, 3, 4, 5, 6, 7};
  return face;
}

}  // namespace

bool WriteFonts() {
  // The first face stands in for names that the file doesn't have.
  const std::vector<uint8_t> bytes =
      FontFileBytes({LetterFace(u"Arial"), LetterFace(u"Tahoma"), MapSymbolFace(), PhoneFace()});
  return WriteWholeFile(ProgramPath(u"system.trf"), bytes.data(), bytes.size());
}
