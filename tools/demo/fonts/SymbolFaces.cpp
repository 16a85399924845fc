#include "fonts/SymbolFaces.h"

#include <cmath>
#include <numbers>

namespace {

// The program draws letters a little narrower than their outlines, and adds space behind each. The symbols make up for
// both, so that they stay round and centred.
constexpr double kLetterWidth = 0.95;
constexpr double kLetterSpace = 6.4;

void Add(FontFace& face, char16_t c, Outline outline, double advance) {
  outline.Widen(1 / kLetterWidth);
  if (c != u'\0') face.characters += c;
  face.variants[0].push_back({outline, advance});
  face.variants[1].push_back({outline.Thickened(kHaloUnits), advance});
}

FontFace EmptyFace(const char16_t* name) {
  FontFace face;
  face.name = name;
  // The baseline is the top of the line: a picture lies around the given point both when it is aligned by its top and by
  // its baseline.
  face.ascent = 0;
  face.descent = 128;
  face.variants.resize(2);
  face.variantOfStyle = {0, 0, 0, 0, 1, 1, 1, 1};
  Add(face, u'\0', Outline().Rect(-40, -40, 40, 40).Cut(Outline().Rect(-28, -28, 28, 28)), 100);
  return face;
}

Outline Ring(double radius, double width) {
  return Outline().Disc(0, 0, radius + width / 2).Cut(Outline().Disc(0, 0, radius - width / 2));
}

// Draws the bars of a signal meter. The first `full` bars have their whole height, and the others are stubs.
Outline SignalBars(int full) {
  constexpr int kBars = 5;
  Outline bars;
  for (int i = 0; i < kBars; ++i) {
    const double left = -90 + i * 38;
    bars.Rect(left, i < full ? 40 - i * 30 : 66, left + 28, 80);
  }
  return bars;
}

Outline Battery(int quarters) {
  Outline battery;
  battery.Line({{-92, -46}, {80, -46}, {80, 46}, {-92, 46}, {-92, -46}}, 14).Rect(84, -20, 104, 20);
  for (int i = 0; i < quarters; ++i) battery.Rect(-78 + i * 37, -32, -47 + i * 37, 32);
  return battery;
}

}  // namespace

FontFace MapSymbolFace() {
  FontFace face = EmptyFace(u"S52-C");
  const auto add = [&face](char16_t c, const Outline& outline, double advance = 256) {
    Add(face, c, outline, advance);
  };

  // The "no receiver" sign has three layers. The upper two are drawn at about half the size of the lowest.
  add(u',', Outline().Disc(0, 0, 58));
  add(u'4', Outline().Disc(0, 0, 108));
  add(u'!', Outline().Line({{0, -64}, {0, 14}}, 32).Disc(0, 62, 18));

  // One-way roads: the text runs against the traffic. The arrows follow each other at nine tenths of their advance.
  const Outline arrow = Outline().Line({{90, 0}, {-60, 0}}, 28).Ring({{-118, 0}, {-30, -62}, {-30, 62}});
  add(u't', arrow, 1024);
  add(u'a', arrow, 1024);
  // These are the plate under a jam's speed and the ring around a tapped point. Both are drawn at 35 mm or more.
  add(u'w', Outline().Disc(0, -9, 17));
  add(u'>', Ring(33, 5));

  // The maps' own symbols and patterns use these: a place, a tree and marsh.
  add(u'A', Outline().Disc(0, 0, 60));
  add(u'T', Outline().Disc(0, -30, 58).Rect(-9, 0, 9, 84));
  add(u'M', Outline()
                .Line({{-90, 30}, {90, 30}}, 14)
                .Line({{-40, 0}, {-24, 30}}, 12)
                .Line({{0, -24}, {0, 30}}, 12)
                .Line({{40, 0}, {24, 30}}, 12));
  return face;
}

FontFace PhoneFace() {
  FontFace face = EmptyFace(u"PhoneUI");
  const auto add = [&face](char16_t c, Outline outline) {
    constexpr double kWidth = 230;
    Add(face, c, outline.Move((kWidth + kLetterSpace) / 2 * kLetterWidth, 0), kWidth);
  };
  for (int full = 0; full <= 5; ++full) add(static_cast<char16_t>(u'b' + full), SignalBars(full));
  for (int quarters = 4; quarters >= 0; --quarters) add(static_cast<char16_t>(u't' + 4 - quarters), Battery(quarters));
  add(u'z', Outline().Ring({{20, -78}, {-44, 12}, {-6, 12}, {-20, 78}, {44, -14}, {6, -14}}));  // charging
  return face;
}
