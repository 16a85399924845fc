#include "device/MakeFont.h"

#include <memory>
#include <string>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "fonts/FontFile.h"
#include "fonts/SymbolFaces.h"
#include "fonts/TrueTypeFile.h"

namespace {

// At this size capitals are 5/8 of a line high, which the program assumes when it centres a text.
constexpr double kEm = 225;
constexpr int kAscent = 208;  // This leaves room for accents on capitals.
constexpr int kDescent = 48;

// The index is made of the style bits: bold is 1 and italic is 2.
constexpr const char* kLetterFiles[] = {"Roboto-Regular.ttf", "Roboto-Bold.ttf", "Roboto-Italic.ttf",
                                        "Roboto-BoldItalic.ttf"};

// The ranges cover Latin with accents, Greek, Cyrillic, punctuation, currencies and a few symbols.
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

  // The four styles are followed by the same ones thickened for halos. Glyph 0 stands in for missing characters.
  face.variants.resize(2 * files.size());
  for (size_t style = 0; style < files.size(); ++style) {
    for (const char16_t c : u'\xFFFF' + face.characters) {
      FontGlyph glyph{files[style]->Letter(c), files[style]->Advance(c)};
      // The rasteriser also fills the quarter pixel in which a shape ends. Moving the letters up by one unit makes them
      // end on their baseline.
      glyph.outline.Move(0, -1);
      face.variants[style].push_back(glyph);
      face.variants[files.size() + style].push_back({glyph.outline.Thickened(kHaloUnits), glyph.advance});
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
