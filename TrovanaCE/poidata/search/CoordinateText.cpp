#include "poidata/search/CoordinateText.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "TrUtils/text/Format.h"

namespace {

constexpr size_t kMaxTextLength = 256;
constexpr std::u16string_view kNumberCharacters = u"0123456789.";

struct Axis {
  double limit;
  std::u16string_view positiveLetters;
  std::u16string_view negativeLetters;
};
constexpr Axis kLatitude = {90, u"NnСс", u"SsЮю"};
constexpr Axis kLongitude = {180, u"EeВ", u"WwЗз"};

std::u16string Format(double degrees, const Axis& axis) {
  const char16_t hemisphere = (degrees < 0 ? axis.negativeLetters : axis.positiveLetters)[0];
  return hemisphere + FormatWide(u"%.5f", std::fabs(degrees));
}

bool IsNegative(std::u16string_view text, const Axis& axis) {
  const size_t positive = text.find_first_of(axis.positiveLetters), negative = text.find_first_of(axis.negativeLetters);
  if (positive != negative) return negative < positive;
  return text.find(u'-') < text.find_first_of(kNumberCharacters);
}

// Returns no numbers when one is malformed, such as "1.2.3". A point by itself only ends an abbreviation.
std::vector<double> ReadNumbers(std::u16string_view text) {
  std::vector<double> numbers;
  bool hasFraction = false;
  for (size_t at; (at = text.find_first_of(kNumberCharacters)) != text.npos;) {
    const std::u16string_view word = text.substr(at, text.find_first_not_of(kNumberCharacters, at) - at);
    text.remove_prefix(at + word.size());
    if (word == u".") continue;
    // Behind a fraction stands no smaller unit but the other coordinate.
    if (hasFraction || std::ranges::count(word, u'.') > 1) return {};
    hasFraction = word.find(u'.') < word.size() - 1;
    numbers.push_back(WcsToDoubleEx(word));
  }
  return numbers;
}

// In many countries the decimal point is a comma. Several commas between digits, as in "55,45,30", part the numbers.
std::u16string WithDecimalPoint(std::u16string_view typed) {
  const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
  std::u16string text(typed);
  std::vector<size_t> commas;
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (text[i] == u',' && isDigit(text[i - 1]) && isDigit(text[i + 1])) commas.push_back(i);
  }
  if (commas.size() == 1) text[commas[0]] = u'.';
  return text;
}

std::optional<double> Parse(std::u16string_view typed, const Axis& axis) {
  const std::u16string text = WithDecimalPoint(typed.substr(0, kMaxTextLength));
  const std::vector<double> numbers = ReadNumbers(text);
  if (numbers.empty() || numbers.size() > 3) return {};
  double degrees = 0, unit = 1;
  for (size_t i = 0; i < numbers.size(); ++i, unit /= 60) {
    if (i > 0 && numbers[i] >= 60) return {};
    degrees += unit * numbers[i];
  }
  if (degrees > axis.limit) return {};
  return IsNegative(text, axis) ? -degrees : degrees;
}

}  // namespace

std::u16string FormatLatitude(double degrees) { return Format(degrees, kLatitude); }
std::u16string FormatLongitude(double degrees) { return Format(degrees, kLongitude); }

std::u16string FormatPointText(GeoPoint point) {
  return FormatLatitude(point.lat) + u"° : " + FormatLongitude(point.lon) + u"°";
}

std::optional<double> ParseLatitudeText(std::u16string_view text) { return Parse(text, kLatitude); }
std::optional<double> ParseLongitudeText(std::u16string_view text) { return Parse(text, kLongitude); }
