#include "TrUtils/text/CodePage.h"

#include <iconv.h>

#include <cerrno>
#include <cstring>

#include "platform/Text.h"

namespace {

// Code page 1251 from 0x80 to 0xBF; above that the letters stand in their order in Unicode.
constexpr char16_t kCp1251Signs[64] = {
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039, 0x040A,
    0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0098, 0x2122,
    0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408, 0x00A4, 0x0490, 0x00A6,
    0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407, 0x00B0, 0x00B1, 0x0406, 0x0456,
    0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB, 0x0458, 0x0405, 0x0455, 0x0457};
constexpr char16_t kCyrillicShift = 0x350;

// Both directions read only these bytes as Cyrillic: files hold the other ones as plain code units.
constexpr bool IsCyrLetterByte(uint8_t byte) {
  switch (byte) {
    case 0xA8:
    case 0xAA:
    case 0xAF:
    case 0xB2:
    case 0xB3:
    case 0xB8:
    case 0xBA:
    case 0xBF:
      return true;
    default:
      return byte >= 0xC0;
  }
}

constexpr std::array<char16_t, 256> MakeWideTable(bool signs) {
  std::array<char16_t, 256> table{};
  for (int byte = 0; byte < 256; ++byte) {
    table[byte] = static_cast<char16_t>(byte);
    if (byte >= 0xC0) {
      table[byte] += kCyrillicShift;
    } else if (IsCyrLetterByte(byte) || (signs && (byte == 0xB9 || byte == 0x85))) {
      table[byte] = kCp1251Signs[byte - 0x80];
    }
  }
  return table;
}

constexpr auto kCp1251ToWide = MakeWideTable(false);
constexpr auto kCyrToWide = MakeWideTable(true);

uint8_t WideToCp1251(char16_t c) {
  if (c < 0x100) return static_cast<uint8_t>(c);
  if (c >= 0x410 && c <= 0x44F) return static_cast<uint8_t>(c - kCyrillicShift);
  for (int i = 0; i < 64; ++i) {
    if (kCp1251Signs[i] == c) return static_cast<uint8_t>(0x80 + i);
  }
  return '?';
}

// The system's converter for one code page and direction. Opening one is slow and a chart uses a single page, so each
// thread keeps the last one.
class SystemConverter {
public:
  explicit SystemConverter(bool toWide) : toWide_(toWide) {}
  ~SystemConverter() { Close(); }
  SystemConverter(const SystemConverter&) = delete;
  SystemConverter& operator=(const SystemConverter&) = delete;

  // Each unit that can't be converted becomes the replacement.
  std::string Convert(std::string_view bytes, uint32_t codePage, size_t unitSize, std::string_view replacement) {
    std::string out;
    if (!Select(codePage)) return out;
    iconv(handle_, nullptr, nullptr, nullptr, nullptr);
    char* from = const_cast<char*>(bytes.data());
    size_t left = bytes.size();
    while (left > 0) {
      char buffer[512];
      char* to = buffer;
      size_t room = sizeof buffer;
      const bool stopped = iconv(handle_, &from, &left, &to, &room) == static_cast<size_t>(-1) && errno != E2BIG;
      out.append(buffer, to);
      if (!stopped) continue;
      out += replacement;
      from += unitSize;
      left -= unitSize;
    }
    return out;
  }

private:
  bool Select(uint32_t codePage) {
    if (codePage == codePage_ && handle_ != kNone) return true;
    Close();
    codePage_ = codePage;
    const std::string name = "CP" + std::to_string(codePage);
    handle_ = toWide_ ? iconv_open("UTF-16LE", name.c_str()) : iconv_open(name.c_str(), "UTF-16LE");
    return handle_ != kNone;
  }
  void Close() {
    if (handle_ != kNone) iconv_close(handle_);
    handle_ = kNone;
  }

  static inline const iconv_t kNone = reinterpret_cast<iconv_t>(-1);
  const bool toWide_;
  uint32_t codePage_ = 0;
  iconv_t handle_ = kNone;
};

template <class Table>
std::u16string Widen(std::string_view text, const Table& table) {
  std::u16string out(text.size(), u'\0');
  for (size_t i = 0; i < text.size(); ++i) out[i] = table[static_cast<uint8_t>(text[i])];
  return out;
}

constexpr CaseTable MakeCaseTable(bool upper, bool basic) {
  CaseTable table{};
  for (size_t c = 0; c < table.size(); ++c) table[c] = static_cast<char16_t>(c);
  const auto map = [&](int first, int last, int distance) {
    for (int c = first; c <= last; ++c) {
      if (upper) {
        table[c + distance] = static_cast<char16_t>(c);
      } else {
        table[c] = static_cast<char16_t>(c + distance);
      }
    }
  };
  map('A', 'Z', 0x20);
  map(0x400, 0x40F, 0x50);
  map(0x410, 0x42F, 0x20);
  if (basic) return table;
  // The range includes the multiplication sign and sharp s, because the sorted tables in files do.
  map(0xC0, 0xDF, 0x20);
  map(0x11E, 0x11E, 1);
  map(0x130, 0x130, 1);
  map(0x15E, 0x15E, 1);
  map(0x18F, 0x18F, 0x4E);
  if (!upper) map(0x4D8, 0x4D8, 1);
  return table;
}

constexpr CaseTable kUpperCaseBasic = MakeCaseTable(true, true);

}  // namespace

constexpr CaseTable kLowerCase = MakeCaseTable(false, false);
constexpr CaseTable kUpperCase = MakeCaseTable(true, false);
constexpr CaseTable kLowerCaseBasic = MakeCaseTable(false, true);

char16_t WcharToUpperBasic(char16_t c) { return c < kUpperCaseBasic.size() ? kUpperCaseBasic[c] : c; }

constexpr std::array<uint8_t, 256> Cp1251FoldTable = [] {
  std::array<uint8_t, 256> table{};
  table.fill(' ');
  const auto letters = [&table](int upper, int lower, int count) {
    for (int i = 0; i < count; ++i) table[upper + i] = table[lower + i] = static_cast<uint8_t>(upper + i);
  };
  letters('A', 'a', 26);
  letters(0xC0, 0xE0, 32);
  constexpr uint8_t kPairs[][2] = {{0x80, 0x90}, {0x81, 0x83}, {0x8A, 0x9A}, {0x8C, 0x9C}, {0x8D, 0x9D},
                                   {0x8E, 0x9E}, {0x8F, 0x9F}, {0xA1, 0xA2}, {0xA3, 0xBC}, {0xA5, 0xB4},
                                   {0xA8, 0xB8}, {0xAA, 0xBA}, {0xAF, 0xBF}, {0xB2, 0xB3}, {0xBD, 0xBE}};
  for (const auto& pair : kPairs) letters(pair[0], pair[1], 1);
  return table;
}();

std::u16string MbToWcs(std::string_view text, uint32_t codePage) {
  if (codePage == kCpUtf8 || codePage == kCpSystem) return platform::FromUtf8(text);
  if (codePage == kCpCyrillic) return Widen(text, kCp1251ToWide);
  thread_local SystemConverter converter(true);
  const std::string bytes = converter.Convert(text, codePage, 1, "\xFD\xFF");
  std::u16string out(bytes.size() / 2, u'\0');
  std::memcpy(out.data(), bytes.data(), out.size() * 2);
  return out;
}

std::string WcsToMb(std::u16string_view text, uint32_t codePage) {
  if (codePage == kCpUtf8 || codePage == kCpSystem) return platform::ToUtf8(text);
  if (codePage == kCpCyrillic) {
    std::string out(text.size(), '\0');
    for (size_t i = 0; i < text.size(); ++i) out[i] = static_cast<char>(WideToCp1251(text[i]));
    return out;
  }
  thread_local SystemConverter converter(false);
  return converter.Convert({reinterpret_cast<const char*>(text.data()), text.size() * 2}, codePage, 2, "?");
}

std::u16string Utf16Text(std::span<const uint8_t> bytes) {
  std::u16string text(bytes.size() / 2, u'\0');
  if (!text.empty()) std::memcpy(text.data(), bytes.data(), text.size() * 2);
  if (text.starts_with(u'\uFEFF')) text.erase(0, 1);
  return text;
}

char16_t CyrByteToWide(uint8_t byte) { return kCyrToWide[byte]; }

uint8_t WcharToCyrByte(char16_t c) {
  const uint8_t byte = WideToCp1251(c);
  return c < 0x100 || kCyrToWide[byte] == c ? byte : '?';
}

std::u16string AsciiToWcs(std::string_view text) { return Widen(text, kCyrToWide); }

std::string WcsToAscii(std::u16string_view text) {
  std::string out(text.size(), '\0');
  for (size_t i = 0; i < text.size(); ++i) out[i] = static_cast<char>(WcharToCyrByte(text[i]));
  return out;
}
