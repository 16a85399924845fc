// Reads numbers from text, alone or by a format.
#include <algorithm>
#include <cmath>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"

namespace {

// Only ASCII characters belong to a class: a Cyrillic letter is neither a blank nor a digit.
bool IsSpace(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }

size_t SkipSpace(std::u16string_view text, size_t at = 0) {
  while (at < text.size() && IsSpace(text[at])) ++at;
  return at;
}

int DigitOf(char16_t c) {
  c = WcharToUpperBasic(c);
  if (c >= '0' && c <= '9') return c - '0';
  return c >= 'A' && c <= 'Z' ? c - 'A' + 10 : 99;
}

struct Integer {
  uint64_t magnitude = 0;  // On overflow this is the highest value.
  bool negative = false;
  size_t used = 0;  // This stays 0 when there is no digit.

  uint64_t Wrapped() const { return negative ? 0 - magnitude : magnitude; }
};

// With base 0 the number's prefix decides the base.
Integer ReadInteger(std::u16string_view text, int base) {
  Integer result;
  size_t at = SkipSpace(text);
  if (at < text.size() && (text[at] == '-' || text[at] == '+')) result.negative = text[at++] == '-';
  const auto digitAt = [text](size_t i) { return i < text.size() ? DigitOf(text[i]) : 99; };
  const bool hexPrefix = digitAt(at) == 0 && digitAt(at + 1) == DigitOf('X') && digitAt(at + 2) < 16;
  if (base == 0) base = hexPrefix ? 16 : digitAt(at) == 0 ? 8 : 10;
  if (base == 16 && hexPrefix) at += 2;
  for (int digit; (digit = digitAt(at)) < base; result.used = ++at) {
    const uint64_t room = UINT64_MAX - static_cast<uint64_t>(digit);
    result.magnitude = result.magnitude > room / base ? UINT64_MAX : result.magnitude * base + digit;
  }
  return result;
}

// A scan set as it stands between its brackets, with ranges; a ']' at the front is one of the characters.
class ScanSet {
public:
  // Takes the set off the format; false when it has no end.
  bool Take(std::u16string_view format, size_t& at) {
    except_ = at < format.size() && format[at] == '^';
    if (except_) ++at;
    const size_t end = format.find(u']', at + 1);
    if (end == format.npos) return false;
    set_ = format.substr(at, end - at);
    at = end + 1;
    return true;
  }

  bool Has(char16_t c) const {
    bool found = false;
    for (size_t i = 0; i < set_.size() && !found; ++i) {
      if (i + 2 < set_.size() && set_[i + 1] == '-') {
        found = set_[i] <= c && c <= set_[i + 2];
        i += 2;
      } else {
        found = set_[i] == c;
      }
    }
    return found != except_;
  }

private:
  std::u16string_view set_;
  bool except_ = false;
};

class Scanner {
public:
  Scanner(std::u16string_view text, std::u16string_view format, std::span<const ScanTarget> targets)
      : text_(text), format_(format), targets_(targets) {}

  int Run() {
    size_t at = 0;
    bool matches = true;
    while (matches && at < format_.size()) {
      const char16_t c = format_[at++];
      if (IsSpace(c)) {
        position_ = SkipSpace(text_, position_);
      } else if (c == '%' && at < format_.size() && format_[at] != '%') {
        matches = Convert(at);
      } else {
        if (c == '%') ++at;  // "%%" stands for one percent sign.
        matches = !AtEnd() && text_[position_] == c;
        position_ += matches;
      }
    }
    return ended_ && !converted_ ? -1 : assigned_;
  }

private:
  bool AtEnd() {
    ended_ = position_ == text_.size();
    return ended_;
  }

  // Carries out one directive, whose '%' has been read.
  bool Convert(size_t& at) {
    const auto next = [&] { return at < format_.size() ? format_[at] : u'\0'; };
    assign_ = next() != '*';
    if (!assign_) ++at;
    size_t width = 0;
    for (; next() >= '0' && next() <= '9'; ++at) width = std::min<size_t>(width * 10 + next() - '0', text_.size());
    // The targets know their types, so the size prefixes are skipped.
    if (format_.substr(at, 3) == u"I64") at += 3;
    while (next() == 'h' || next() == 'l' || next() == 'L' || next() == 'w') ++at;
    const char16_t conversion = next();
    ++at;

    if (conversion == 'n') return StoreNumber(static_cast<uint64_t>(position_));
    ScanSet set;
    if (conversion == '[' && !set.Take(format_, at)) return false;
    if (conversion == 'c' || conversion == 'C') {
      width = std::max<size_t>(width, 1);
    } else if (conversion != '[') {
      position_ = SkipSpace(text_, position_);
    }
    if (AtEnd()) return false;
    const size_t used = TakeValue(text_.substr(position_, width == 0 ? text_.npos : width), conversion, set);
    position_ += used;
    converted_ = converted_ || used > 0;
    assigned_ += used > 0 && assign_;
    return used > 0;
  }

  // Stores what stands at the front of the text and answers its length, 0 when nothing there fits.
  size_t TakeValue(std::u16string_view text, char16_t conversion, const ScanSet& set) {
    size_t used = 0;
    switch (conversion) {
      case 'd':
      case 'u':
        return TakeInteger(text, 10);
      case 'i':
        return TakeInteger(text, 0);
      case 'o':
        return TakeInteger(text, 8);
      case 'x':
      case 'X':
      case 'p':
        return TakeInteger(text, 16);
      case 'e':
      case 'E':
      case 'f':
      case 'g':
      case 'G': {
        const double number = WcsToDoubleEx(text, &used);
        return used > 0 && StoreNumber(number) ? used : 0;
      }
      case 'c':
      case 'C':
        used = text.size();
        break;
      case 's':
      case 'S':
        while (used < text.size() && !IsSpace(text[used])) ++used;
        break;
      case '[':
        while (used < text.size() && set.Has(text[used])) ++used;
        break;
      default:
        break;
    }
    return used > 0 && StoreText(text.substr(0, used)) ? used : 0;
  }

  size_t TakeInteger(std::u16string_view text, int base) {
    const Integer number = ReadInteger(text, base);
    return number.used > 0 && StoreNumber(number.Wrapped()) ? number.used : 0;
  }

  const ScanTarget* NextTarget() { return target_ < targets_.size() ? &targets_[target_++] : nullptr; }

  template <class Number>
  bool StoreNumber(Number number) {
    if (!assign_) return true;
    const ScanTarget* target = NextTarget();
    const auto store = [number](auto* result) {
      using Result = std::remove_pointer_t<decltype(result)>;
      constexpr bool kFits = std::is_arithmetic_v<Result> && !std::is_same_v<Result, char16_t> &&
                             std::is_integral_v<Result> == std::is_integral_v<Number>;
      if constexpr (kFits) *result = static_cast<Result>(number);
      return kFits;
    };
    return target && std::visit(store, *target);
  }

  bool StoreText(std::u16string_view text) {
    if (!assign_) return true;
    const ScanTarget* target = NextTarget();
    if (!target) return false;
    if (auto* wide = std::get_if<std::u16string*>(target)) {
      **wide = text;
    } else if (auto* narrow = std::get_if<std::string*>(target)) {
      **narrow = WcsToAscii(text);
    } else if (auto* single = std::get_if<char16_t*>(target)) {
      **single = text[0];
    } else {
      return false;
    }
    return true;
  }

  const std::u16string_view text_;
  const std::u16string_view format_;
  const std::span<const ScanTarget> targets_;
  size_t position_ = 0;
  size_t target_ = 0;
  int assigned_ = 0;
  bool assign_ = true;      // The current directive stores its value.
  bool converted_ = false;  // Some directive has converted a value.
  bool ended_ = false;      // The text ended before the format did.
};

}  // namespace

int ScanEngineWV(std::u16string_view text, std::u16string_view format, std::span<const ScanTarget> targets) {
  return Scanner(text, format, targets).Run();
}

int32_t WcsParseInt(std::u16string_view text) { return static_cast<int32_t>(ReadInteger(text, 0).Wrapped()); }

int32_t WcsToLong(std::u16string_view text, size_t* used, int base) {
  const Integer number = ReadInteger(text, base);
  if (used) *used = number.used;
  const int64_t magnitude = static_cast<int64_t>(std::min(number.magnitude, uint64_t{1} << 31));
  return static_cast<int32_t>(number.negative ? -magnitude : std::min<int64_t>(magnitude, INT32_MAX));
}

uint32_t WcsToULong(std::u16string_view text, size_t* used, int base) {
  const Integer number = ReadInteger(text, base);
  if (used) *used = number.used;
  return number.magnitude > UINT32_MAX ? UINT32_MAX : static_cast<uint32_t>(number.Wrapped());
}

// The value grows digit by digit and is then scaled by powers of ten. That isn't always the double nearest to the text,
// but what files hold goes on reading as the same number.
double WcsToDoubleEx(std::u16string_view text, size_t* used, bool* rangeError) {
  constexpr double kFull = 1e290;  // further digits only move the point
  size_t at = SkipSpace(text);
  const bool negative = at < text.size() && text[at] == '-';
  if (at < text.size() && (negative || text[at] == '+')) ++at;

  const auto atDigit = [&] { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
  double value = 0;
  int exponent = 0;
  bool any = false;
  for (bool point = false; atDigit() || (!point && at < text.size() && text[at] == '.'); ++at) {
    if (text[at] == '.') {
      point = true;
      continue;
    }
    any = true;
    if (value < kFull) {
      value = value * 10 + (text[at] - '0');
      exponent -= point;
    } else {
      exponent += !point;
    }
  }
  if (used) *used = any ? at : 0;
  if (rangeError) *rangeError = !any;
  if (!any) return 0;

  if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
    ++at;
    const bool down = at < text.size() && text[at] == '-';
    if (at < text.size() && (down || text[at] == '+')) ++at;
    int power = 0;
    for (; atDigit(); ++at) power = std::min(power * 10 + (text[at] - '0'), 100000);
    exponent += down ? -power : power;
    if (used) *used = at;
  }
  const bool outside = exponent < -1021 || exponent > 1024;
  if (!outside && value != 0) {
    double power = 10;
    for (int rest = std::abs(exponent); rest != 0; rest /= 2, power *= power) {
      if (rest % 2 != 0) value = exponent > 0 ? value * power : value / power;
    }
  }
  if (rangeError) *rangeError = outside || value == HUGE_VAL;
  return outside ? HUGE_VAL : negative ? -value : value;
}
