// printf and scanf over UTF-16 text. Any thread may call these.
//
// Formats may come from language files, so arguments carry their types: a directive that doesn't fit its argument, or
// has none left, prints the argument's plain text or nothing, and never reads what isn't there. Letters, flags and
// widths are those of the C library; "%s" takes UTF-16 and 8-bit text alike, the latter by CodePage.h's Cyrillic table.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

class FormatArg {
public:
  template <class T>
  requires std::is_integral_v<T> || std::is_enum_v<T> FormatArg(T value)
      : value_(static_cast<int64_t>(value)), bytes_(sizeof(T)) {}
  FormatArg(double value) : value_(value) {}
  FormatArg(std::u16string_view text) : value_(text) {}
  FormatArg(const std::u16string& text) : value_(std::u16string_view(text)) {}
  FormatArg(const char16_t* text) : value_(std::u16string_view(text ? text : u"(null)")) {}
  FormatArg(std::string_view text) : value_(text) {}
  FormatArg(const std::string& text) : value_(std::string_view(text)) {}
  FormatArg(const char* text) : value_(std::string_view(text ? text : "(null)")) {}

  using Value = std::variant<int64_t, double, std::u16string_view, std::string_view>;
  const Value& Get() const { return value_; }
  // Returns the width of the integer's type, at least that of an int. A negative value prints as unsigned in that
  // width.
  uint8_t Bytes() const { return bytes_; }

private:
  Value value_;
  uint8_t bytes_ = 8;
};

// Longer texts are cut.
constexpr size_t kMaxFormatted = 4095;

std::u16string FormatWideV(std::u16string_view format, std::span<const FormatArg> args);

template <class... Args>
std::u16string FormatWide(std::u16string_view format, const Args&... args) {
  const FormatArg list[] = {FormatArg(args)..., FormatArg(0)};
  return FormatWideV(format, {list, sizeof...(args)});
}

// Puts the value in place of the first "%s" and copies everything else as it stands: for texts of the skin, which
// anybody may edit.
std::u16string FillName(std::u16string_view text, std::u16string_view value);

// The scan stores into typed targets, and a directive that doesn't fit its target ends it. It returns how many targets
// were assigned, or -1 when the text ends before the first.
using ScanTarget = std::variant<int16_t*, uint16_t*, int32_t*, uint32_t*, int64_t*, uint64_t*, float*, double*,
                                std::u16string*, std::string*, char16_t*>;
int ScanEngineWV(std::u16string_view text, std::u16string_view format, std::span<const ScanTarget> targets);

template <class... Targets>
int ScanEngineW(std::u16string_view text, std::u16string_view format, Targets*... targets) {
  const ScanTarget list[] = {ScanTarget(targets)..., ScanTarget()};
  return ScanEngineWV(text, format, {list, sizeof...(targets)});
}

// The C library's conversions for UTF-16 text; used takes the length that was read, 0 when nothing was.
int32_t WcsParseInt(std::u16string_view text);  // "%i": base by prefix, 0 when there is none
int32_t WcsToLong(std::u16string_view text, size_t* used = nullptr, int base = 10);
uint32_t WcsToULong(std::u16string_view text, size_t* used = nullptr, int base = 10);
double WcsToDoubleEx(std::u16string_view text, size_t* used = nullptr, bool* rangeError = nullptr);
