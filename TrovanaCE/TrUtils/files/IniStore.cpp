#include "TrUtils/files/IniStore.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "TrUtils/CoreThread.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/WideString.h"

namespace {

constexpr double kMillion = 1e6;
constexpr double kLargest = 9e12;  // This is about the largest value whose millionths fit into 64 bits.

bool IsStorable(double value) { return std::fabs(value) < kLargest; }

// Truncates toward zero. A product that lies below a whole number only by its rounding error counts as that number:
// otherwise values would creep toward zero, a millionth with every save.
int64_t ToMillionths(double value) {
  const double scaled = value * kMillion;
  const double nearest = std::round(scaled);
  return static_cast<int64_t>(std::fabs(scaled - nearest) <= std::fabs(scaled) * 1e-15 ? nearest : scaled);
}

double FromMillionths(int64_t value) { return static_cast<double>(value) / kMillion; }

int64_t ParseInt(std::u16string_view text) {
  std::string digits;
  for (const char16_t c : text) digits += c < 0x80 ? static_cast<char>(c) : '?';
  return std::strtoll(digits.c_str(), nullptr, 0);
}

std::u16string Decimal(int64_t value) {
  const std::string digits = std::to_string(value);
  return {digits.begin(), digits.end()};
}

}  // namespace

IniStore& IniStore::Instance() {
  assert(IsCoreThread());
  static IniStore store;
  return store;
}

bool IniStore::Open(std::u16string_view fileName) {
  const std::u16string path = ProgramPath(fileName);
  if (path == path_) return loaded_;
  path_ = path;
  return Load();
}

bool IniStore::Load() {
  std::vector<uint8_t> bytes;
  const bool read = files_[path_].Load(path_, bytes);
  std::u16string text(bytes.size() / 2, u'\0');
  std::copy_n(bytes.data(), text.size() * 2, reinterpret_cast<uint8_t*>(text.data()));

  Entries entries;
  const bool good = read && !bytes.empty() && Parse(text, entries);
  holdsFile_ = good;
  if (read && !good) files_[path_].Refuse();
  if (!good) return false;
  entries_ = std::move(entries);
  dirty_ = false;
  loaded_ = true;
  return true;
}

bool IniStore::Parse(std::u16string_view text, Entries& out) {
  text = text.substr(0, text.find(u'\0'));
  if (text.starts_with(u'\uFEFF')) text.remove_prefix(1);
  for (;;) {
    text.remove_prefix(std::min(text.find_first_not_of(u" \t"), text.size()));
    if (text.empty()) return true;
    if (std::u16string_view(u"![\r\n").find(text[0]) != text.npos) {
      const size_t lineEnd = text.find(u'\n');
      if (lineEnd == text.npos) return true;
      text.remove_prefix(lineEnd + 1);
      continue;
    }
    // Values may hold line feeds, so a lone one ends a line only in a file that has no CR left.
    size_t end = text.find(u'\r');
    if (end == text.npos) end = std::min(text.find(u'\n'), text.size());
    const std::u16string_view line = text.substr(0, end);
    const size_t equals = line.find(u'=');
    if (equals == line.npos) return false;
    const std::u16string_view key = Trimmed(line.substr(0, equals));
    if (key.empty()) return false;
    out[std::u16string(key)] = Trimmed(line.substr(equals + 1));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

bool IniStore::Save() {
  if (!dirty_) return true;
  std::u16string text;
  for (const auto& [key, value] : entries_) text.append(key).append(u"=").append(value).append(u"\r\n");
  text.append(2, u'\0');

  if (!files_[path_].Save(path_, text.data(), text.size() * 2)) return false;
  dirty_ = false;
  holdsFile_ = true;
  return true;
}

const std::u16string* IniStore::Find(std::u16string_view key) const {
  const auto found = entries_.find(key);
  return found == entries_.end() ? nullptr : &found->second;
}

int64_t IniStore::GetInt(std::u16string_view key, int64_t fallback) const {
  const std::u16string* value = Find(key);
  return value ? ParseInt(*value) : fallback;
}

bool IniStore::GetBool(std::u16string_view key, bool fallback) const { return GetInt(key, fallback) != 0; }

std::u16string IniStore::GetString(std::u16string_view key, std::u16string_view fallback) const {
  const std::u16string* value = Find(key);
  return value ? *value : std::u16string(fallback);
}

double IniStore::GetMicroDeg(std::u16string_view key, double fallback) const {
  const std::u16string* value = Find(key);
  return value ? FromMillionths(ParseInt(*value)) : fallback;
}

GeoPoint IniStore::GetPoint(const std::u16string& key, GeoPoint fallback) const {
  if (IsStorable(fallback.lat)) fallback.lat = FromMillionths(ToMillionths(fallback.lat));
  if (IsStorable(fallback.lon)) fallback.lon = FromMillionths(ToMillionths(fallback.lon));
  return {GetMicroDeg(key + u"_lat", fallback.lat), GetMicroDeg(key + u"_lon", fallback.lon)};
}

void IniStore::SetInt(std::u16string_view key, int64_t value) { SetString(key, Decimal(value)); }

void IniStore::SetString(std::u16string_view key, std::u16string_view value) {
  std::u16string& stored = entries_[std::u16string(key)];
  stored = value;
  std::replace_if(
      stored.begin(), stored.end(), [](char16_t c) { return c == u'\r' || c == u'\0'; }, u' ');
  dirty_ = true;
}

void IniStore::SetMicroDeg(std::u16string_view key, double value) {
  if (IsStorable(value)) return SetInt(key, ToMillionths(value));
  if (const auto found = entries_.find(key); found != entries_.end()) entries_.erase(found);
  dirty_ = true;
}

void IniStore::SetPoint(const std::u16string& key, GeoPoint value) {
  SetMicroDeg(key + u"_lat", value.lat);
  SetMicroDeg(key + u"_lon", value.lon);
}
