#include "mapdata/objects/LayerText.h"

#include <cfloat>
#include <charconv>
#include <cmath>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "geo/earth/PlaneTransform.h"
#include "style/TrDictionary.h"

using namespace std::string_view_literals;

namespace {

constexpr uint16_t kBookmarkClass = 18000;
constexpr size_t kMaxName = 255;
// An object's record holds 64 KB, and no character of the line needs more than three bytes there.
constexpr size_t kMaxLine = 20000;

// --- Reading

// What stands before the next '|'; both are taken off.
template <class Char>
std::basic_string_view<Char> TakeField(std::basic_string_view<Char>& line) {
  const auto field = line.substr(0, line.find(Char('|')));
  line.remove_prefix(std::min(field.size() + 1, line.size()));
  return field;
}

// Passes over empty lines, and over the zeros that a crash of the device may leave at the end of a file.
template <class Char>
std::basic_string_view<Char> TakeLine(std::basic_string_view<Char>& text) {
  constexpr Char kBreaks[] = {'\r', '\n', '\0'};
  text.remove_prefix(std::min(text.find_first_not_of(kBreaks, 0, 3), text.size()));
  const auto line = text.substr(0, text.find_first_of(kBreaks, 0, 3));
  text.remove_prefix(line.size());
  return line;
}

struct Header {
  int32_t version;
  std::string_view name;
  uint32_t codePage;  // 0 when it doesn't say
};

Header TakeHeader(std::string_view& text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  std::string_view line = TakeLine(text);
  const int32_t version = StrToInt(TakeField(line));
  const std::string_view name = TakeField(line);
  return {version, name, static_cast<uint32_t>(StrToInt(line))};
}

bool TakeName(std::u16string_view& line, uint16_t label, ObjectText& text) {
  const std::u16string_view name = TakeField(line);
  // A single character is none.
  if (name.size() > 1) text.attributes.push_back({label, std::u16string(name)});
  return name.size() <= kMaxName;
}

// Zero for a number that isn't there or is damaged. Read up to the damage, it would be a place in another country.
double TakeDegrees(std::u16string_view& line) {
  const std::u16string_view field = Trimmed(TakeField(line));
  size_t used = 0;
  const double degrees = WcsToDouble(field, &used);
  return used == field.size() ? degrees : 0;
}

bool TakePlace(std::u16string_view& line, MapPoint& at) {
  const double lat = TakeDegrees(line);
  const double lon = TakeDegrees(line);
  at = GeoToMap({lat, lon});
  return lat != 0 && std::fabs(lat) <= 80 && lon != 0 && std::fabs(lon) <= 180;
}

std::vector<uint16_t> ReadList(std::u16string_view field) {
  std::vector<uint16_t> values;
  size_t position = 0;
  for (std::u16string value; !(value = WStringNextToken(field, u",; ", position)).empty();) {
    values.push_back(static_cast<uint16_t>(WcsToInt(value)));
  }
  return values;
}

// By the type in the dictionary. What that doesn't know any more is still the user's, and stays as text.
AttributeValue::Value ReadValue(std::u16string_view field, int32_t type) {
  switch (type) {
    case 1:
      return WcsToInt(field);
    case 2:
      return static_cast<float>(std::clamp<double>(WcsToDouble(field), -FLT_MAX, FLT_MAX));
    case 3:
      return WcsToDouble(field);
    case 6:
      return ReadList(field);
    default:
      return std::u16string(field);
  }
}

bool ReadObject(std::u16string_view line, uint16_t label, const TrDictionary& dictionary, LayerObject& object) {
  const int32_t code = WcsToInt(TakeField(line));
  if (code <= 0 || code > 0xFFFF || !TakeName(line, label, object.text) || !TakePlace(line, object.at)) return false;
  object.text.code = static_cast<uint16_t>(code);
  while (const auto attribute = static_cast<uint16_t>(WcsToInt(TakeField(line)))) {
    const std::u16string_view value = TakeField(line);
    if (value.empty() || attribute == label) continue;
    object.text.attributes.push_back({attribute, ReadValue(value, dictionary.GetAttrDefType(attribute))});
  }
  return true;
}

// Calls read(line, object) for each.
template <class Read>
void ReadLines(std::u16string_view text, LayerText& layer, Read read) {
  for (std::u16string_view line; !(line = TakeLine(text)).empty();) {
    LayerObject object;
    if (line.size() <= kMaxLine && read(line, object)) {
      layer.objects.push_back(std::move(object));
    } else {
      ++layer.lostLines;
    }
  }
}

// --- Writing

void AppendNumber(std::string& line, double value) {
  char digits[400];
  line.append(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 6).ptr);
  while (line.back() == '0') line.pop_back();
}

// To the nearest millionth: cut off, a place would creep towards the equator each time its file is saved.
void AppendDegrees(std::string& line, double degrees) {
  constexpr double kSmallest = 1e-6;  // since a place at 0 isn't read
  AppendNumber(line, std::fabs(degrees) < kSmallest ? kSmallest : degrees);
  line += '|';
}

void AppendText(std::string& line, std::u16string_view text) { line += WcsToMb(CleanField(text, u"|")); }

void AppendValue(std::string& line, const AttributeValue::Value& value) {
  const auto append = [&line]<class T>(const T& v) {
    if constexpr (std::is_same_v<T, int32_t>) {
      line += UIntToDigits(static_cast<uint32_t>(v));
    } else if constexpr (std::is_floating_point_v<T>) {
      AppendNumber(line, v);
    } else if constexpr (std::is_same_v<T, std::u16string>) {
      AppendText(line, v);
    } else if constexpr (std::is_same_v<T, std::vector<uint16_t>>) {
      for (size_t i = 0; i < v.size(); ++i) line += (i == 0 ? "" : ",") + UIntToDigits(v[i]);
    }
  };
  std::visit(append, value);
}

}  // namespace

bool ReadLayerText(std::string_view text, std::u16string_view topic, const TrDictionary& dictionary, LayerText& layer) {
  const Header header = TakeHeader(text);
  if (header.version < 2 || StrCmpFold(header.name, WcsToMb(topic)) != 0) return false;
  const std::u16string lines = MbToWcs(text, header.codePage == 0 ? kCpUtf8 : header.codePage);
  if (lines.empty() && !text.empty()) return false;  // an unknown code page

  const auto label = static_cast<uint16_t>(dictionary.GetHeaderLabel());
  ReadLines(lines, layer,
            [&](std::u16string_view line, LayerObject& object) { return ReadObject(line, label, dictionary, object); });
  return true;
}

bool ReadBookmarks(std::string_view text, const TrDictionary& dictionary, LayerText& layer) {
  const Header header = TakeHeader(text);
  if (header.version != 1 || StrCmpFold(header.name, "bookmark") != 0) return false;
  std::u16string lines = MbToWcs(text, header.codePage == 0 ? kCpUtf8 : header.codePage);
  // Some say that they are UTF-8, or nothing, and aren't.
  const bool isUtf8 = header.codePage == 0 || header.codePage == kCpUtf8;
  if (isUtf8 && WcsToMb(lines) != text) lines = MbToWcs(text, kCpCyrillic);

  const auto label = static_cast<uint16_t>(dictionary.GetHeaderLabel());
  ReadLines(lines, layer, [&](std::u16string_view line, LayerObject& object) {
    object.text.code = kBookmarkClass;
    return TakeName(line, label, object.text) && TakePlace(line, object.at);
  });
  return true;
}

std::string WriteLayerText(std::u16string_view topic, uint16_t label, std::span<const LayerObject> objects) {
  std::string text = "2|" + WcsToMb(topic) + "|65001\r\n";
  for (const LayerObject& object : objects) {
    const std::u16string* name = object.text.FindText(label);
    text += UIntToDigits(object.text.code) + '|';
    if (name) AppendText(text, name->size() == 1 ? *name + u' ' : *name);  // a single character is read as no name
    text += '|';
    const GeoPoint at = MapToGeo(object.at);
    AppendDegrees(text, at.lat);
    AppendDegrees(text, at.lon);
    for (const AttributeValue& attribute : object.text.attributes) {
      if (attribute.code == label) continue;
      text += UIntToDigits(attribute.code) + '|';
      AppendValue(text, attribute.value);
      text += '|';
    }
    text += "\r\n";
  }
  return text;
}
