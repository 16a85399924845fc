#include "TrUtils/files/FieldLines.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"

std::string_view TakeLine(std::string_view& text) {
  std::string_view line = text.substr(0, text.find('\n'));
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

std::vector<std::string_view> SplitFields(std::string_view line) {
  std::vector<std::string_view> fields;
  for (;;) {
    fields.push_back(line.substr(0, line.find('|')));
    if (fields.back().size() == line.size()) return fields;
    line.remove_prefix(fields.back().size() + 1);
  }
}

std::optional<double> NumberOf(std::string_view field) {
  field.remove_prefix(std::min(field.find_first_not_of(" \t+"), field.size()));
  field.remove_suffix(field.size() - std::min(field.find_last_not_of(" \t") + 1, field.size()));
  double number = 0;
  const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), number);
  const bool isRead = error == std::errc() && end == field.data() + field.size();
  return isRead && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

std::string TextField(std::u16string_view text, std::u16string_view separators) {
  constexpr size_t kMaxBytes = 255;
  std::string field = WcsToMb(CleanField(text, separators));
  size_t end = std::min(field.size(), kMaxBytes);
  while (end < field.size() && (field[end] & 0xC0) == 0x80) --end;
  field.resize(end);
  return field;
}

std::string FirstField(std::u16string_view text, std::u16string_view separators) {
  return (text.starts_with(u'#') ? " " : "") + TextField(text, separators);
}

std::u16string ReadFirstField(std::string_view field, uint32_t codePage) {
  return MbToWcs(field.substr(field.starts_with(" #") ? 1 : 0), codePage);
}

std::string PositionFields(GeoPoint position) {
  std::string fields;
  for (const double degrees : {position.lat, position.lon}) {
    char digits[330];  // The largest double has 309 digits before the point.
    const char* end = std::to_chars(digits, std::end(digits), degrees, std::chars_format::fixed, 8).ptr;
    fields += '|';
    fields.append(digits, static_cast<size_t>(end - digits));
  }
  return fields + '\n';
}
