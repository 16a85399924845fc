#include "TrUtils/text/WideString.h"

#include <algorithm>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/CodePage.h"

int WStringICmp(std::u16string_view a, std::u16string_view b) {
  const size_t shared = std::min(a.size(), b.size());
  for (size_t i = 0; i < shared; ++i) {
    const char16_t left = WcharToLower(a[i]);
    const char16_t right = WcharToLower(b[i]);
    if (left != right) return left < right ? -1 : 1;
  }
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

std::u16string_view Trimmed(std::u16string_view s) {
  const size_t first = s.find_first_not_of(u" \t");
  if (first == s.npos) return {};
  return s.substr(first, s.find_last_not_of(u" \t") - first + 1);
}

void WStringTrim(std::u16string& s) { s = std::u16string(Trimmed(s)); }

int WStringReplaceChar(std::u16string& s, char16_t from, char16_t to) {
  int count = 0;
  for (char16_t& c : s) {
    if (c != from) continue;
    c = to;
    ++count;
  }
  return count;
}

int WStringReplaceAll(std::u16string& s, std::u16string_view from, std::u16string_view to) {
  if (from.empty()) return 0;
  // A replacement may complete another match with what follows it, so that double blanks shrink to single ones.
  const size_t step = to.find(from) == to.npos ? 0 : to.size();
  int count = 0;
  for (size_t at = 0; (at = s.find(from, at)) != s.npos; at += step) {
    s.replace(at, from.size(), to);
    ++count;
  }
  return count;
}

std::u16string WStringNextToken(std::u16string_view s, std::u16string_view delimiters, size_t& position) {
  const size_t begin = s.find_first_not_of(delimiters, position);
  position = begin == s.npos ? s.npos : std::min(s.find_first_of(delimiters, begin), s.size());
  return begin == s.npos ? std::u16string() : std::u16string(s.substr(begin, position - begin));
}

std::vector<std::u16string> WStringSplit(std::u16string_view s, std::u16string_view separator) {
  std::vector<std::u16string> pieces;
  size_t begin = 0;
  for (size_t at; !separator.empty() && (at = s.find(separator, begin)) != s.npos; begin = at + separator.size()) {
    pieces.emplace_back(s.substr(begin, at - begin));
  }
  if (begin < s.size()) pieces.emplace_back(s.substr(begin));
  return pieces;
}

void WStringSplitAt(std::u16string_view s, std::u16string_view separator, std::u16string& before,
                    std::u16string& after) {
  const size_t at = s.find(separator);
  // Both parts are copied first, because s may be a view of one of the results.
  std::u16string first(at == s.npos ? s.substr(0, 0) : s.substr(0, at));
  std::u16string second(at == s.npos ? s : s.substr(at + separator.size()));
  if (at != s.npos) second.resize(std::min(second.find(separator), second.size()));
  before = std::move(first);
  after = std::move(second);
}

std::u16string_view WStringBetween(std::u16string_view s, char16_t first, char16_t second) {
  const size_t begin = s.rfind(first) + 1;  // 0 when it doesn't occur
  const size_t end = std::min(s.rfind(second), s.size());
  return begin < end ? s.substr(begin, end - begin) : std::u16string_view();
}

std::u16string_view WStringAfterLast(std::u16string_view s, char16_t c) { return s.substr(s.rfind(c) + 1); }
std::u16string_view WStringBeforeLast(std::u16string_view s, char16_t c) { return s.substr(0, s.rfind(c)); }

std::u16string CleanField(std::u16string_view text, std::u16string_view separators) {
  std::u16string out(text);
  for (char16_t& c : out) {
    if (c == u'\r' || c == u'\n' || c == u'\0' || separators.find(c) != separators.npos) c = u' ';
  }
  return out;
}

bool ReadUtf16File(std::u16string& out, std::u16string_view path) {
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(path, bytes)) return false;
  out = Utf16Text(bytes);
  out.resize(std::min(out.find(u'\0'), out.size()));
  return true;
}

bool WriteUtf16File(std::u16string_view text, std::u16string_view path) {
  const std::u16string marked = u'\uFEFF' + std::u16string(text);
  return WriteWholeFile(path, marked.data(), marked.size() * 2, UtilFile::kOwnerOnly);
}
