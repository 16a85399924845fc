#include "TrUtils/text/Format.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/text/CodePage.h"

namespace {

constexpr int64_t kMaxIntegerDigits = 512;
constexpr int64_t kMaxFractionDigits = 30;  // Further digits of a double carry no information.

// The parts of one directive, such as "%-08.3lf".
struct Directive {
  bool left = false;
  bool plus = false;
  bool blank = false;
  bool alternate = false;
  bool zero = false;
  int64_t width = 0;
  int64_t precision = -1;  // -1 means that no precision was given.
  int size = 8;            // at most so many bytes of an integer count
  char16_t conversion = 0;

  bool Is(std::u16string_view conversions) const { return conversions.find(conversion) != conversions.npos; }
};

// The digits of a positive number, and how many of them stand before the decimal point; below zero, so many zeros
// follow the point first.
struct Decimal {
  std::string digits;
  int point = 0;

  char At(int index) const {
    return index >= 0 && index < static_cast<int>(digits.size()) ? digits[static_cast<size_t>(index)] : '0';
  }
};

// Rounds to `count` digits, in all or behind the point. Halves are rounded up on the digits that repeated
// multiplication yields: 0.15 becomes "0.2", as people expect, although its binary value lies just below the half.
Decimal ToDecimal(double value, int count, bool behindPoint) {
  Decimal d;
  double whole = 0;
  double fraction = std::modf(value, &whole);
  const auto add = [&d](double digit) { d.digits += static_cast<char>('0' + static_cast<int>(digit)); };
  for (; whole >= 1; whole = std::floor(whole / 10)) add(std::fmod(whole, 10));
  std::reverse(d.digits.begin(), d.digits.end());
  d.point = static_cast<int>(d.digits.size());
  if (d.point == 0 && fraction > 0) {
    for (; fraction * 10 < 1; fraction *= 10) --d.point;
  }
  if (behindPoint) count += d.point;
  if (count < 0) return {};

  const size_t kept = static_cast<size_t>(count);
  while (d.digits.size() <= kept) {
    fraction = std::modf(fraction * 10, &whole);
    add(whole);
  }
  const bool up = d.digits[kept] >= '5';
  d.digits.resize(kept);
  if (!up) return d;
  size_t i = kept;
  while (i > 0 && d.digits[i - 1] == '9') d.digits[--i] = '0';
  if (i > 0) {
    ++d.digits[i - 1];
  } else {
    d.digits.insert(0, 1, '1');
    ++d.point;
  }
  return d;
}

// Writes the number without an exponent, with `places` digits behind the point.
std::string PlainForm(const Decimal& d, int places, bool keepPoint) {
  std::string text;
  for (int i = 0; i < d.point; ++i) text += d.At(i);
  if (text.empty()) text = "0";
  if (places > 0 || keepPoint) text += '.';
  for (int i = 0; i < places; ++i) text += d.At(d.point + i);
  return text;
}

class Formatter {
public:
  Formatter(std::u16string_view format, std::span<const FormatArg> args) : format_(format), args_(args) {}

  std::u16string Run() {
    while (at_ < format_.size() && out_.size() < kMaxFormatted) {
      const size_t percent = std::min(format_.find(u'%', at_), format_.size());
      out_ += format_.substr(at_, percent - at_);
      at_ = percent;
      if (at_ < format_.size()) PutDirective();
    }
    if (out_.size() > kMaxFormatted) out_.resize(kMaxFormatted);
    return std::move(out_);
  }

private:
  char16_t Peek() const { return at_ < format_.size() ? format_[at_] : u'\0'; }
  bool Take(char16_t c) {
    if (Peek() != c) return false;
    ++at_;
    return true;
  }
  const FormatArg* NextArg() { return arg_ < args_.size() ? &args_[arg_++] : nullptr; }

  void TakeFlags(Directive& d) {
    for (;; ++at_) {
      switch (Peek()) {
        case u'-':
          d.left = true;
          break;
        case u'+':
          d.plus = true;
          break;
        case u' ':
          d.blank = true;
          break;
        case u'#':
          d.alternate = true;
          break;
        case u'0':
          d.zero = true;
          break;
        default:
          return;
      }
    }
  }

  // Reads a width or precision: a decimal number, or '*' to take the next argument.
  int64_t TakeNumber() {
    constexpr int64_t kLimit = kMaxFormatted;
    if (Take(u'*')) {
      const FormatArg* arg = NextArg();
      const int64_t* number = arg ? std::get_if<int64_t>(&arg->Get()) : nullptr;
      return number ? std::clamp(*number, -kLimit, kLimit) : 0;
    }
    int64_t number = 0;
    for (; Peek() >= u'0' && Peek() <= u'9'; ++at_) number = std::min(number * 10 + (Peek() - u'0'), kLimit);
    return number;
  }

  // Arguments know their types, so only the prefixes that shorten a number matter.
  int TakeSize() {
    if (Take(u'h')) return 2;
    if (Take(u'I')) {
      const std::u16string_view bits = format_.substr(at_, 2);
      if (bits == u"32" || bits == u"64") at_ += 2;
      return bits == u"32" ? 4 : 8;
    }
    while (Take(u'l') || Take(u'L') || Take(u'w')) {}
    return 8;
  }

  void PutDirective() {
    const size_t start = at_++;
    if (Take(u'%')) {
      out_ += u'%';
      return;
    }
    Directive d;
    TakeFlags(d);
    d.width = TakeNumber();
    if (d.width < 0) {
      d.left = true;
      d.width = -d.width;
    }
    if (Take(u'.')) d.precision = TakeNumber();
    d.size = TakeSize();
    d.conversion = Peek();
    if (d.conversion == 0 || !d.Is(u"diuoxXpcCsSZeEfgGaAn")) {  // a plain percent sign in a text
      out_ += format_.substr(start, at_ - start);
      return;
    }
    ++at_;
    if (d.conversion == u'n') return;
    if (const FormatArg* arg = NextArg()) PutArg(d, *arg);
  }

  void PutArg(Directive& d, const FormatArg& arg) {
    if (const auto* wide = std::get_if<std::u16string_view>(&arg.Get())) {
      PutText(d, *wide);
    } else if (const auto* narrow = std::get_if<std::string_view>(&arg.Get())) {
      PutText(d, AsciiToWcs(*narrow));
    } else if (const auto* real = std::get_if<double>(&arg.Get())) {
      if (!d.Is(u"eEfgGaA")) d.conversion = u'g';
      PutDouble(d, *real);
    } else {
      const int64_t value = std::get<int64_t>(arg.Get());
      if (d.Is(u"eEfgGaA")) {
        PutDouble(d, static_cast<double>(value));
      } else if (d.Is(u"cC")) {
        const char16_t c = d.conversion == u'C' || d.size == 2 ? CyrByteToWide(static_cast<uint8_t>(value))
                                                               : static_cast<char16_t>(value);
        PutText(d, {&c, 1});
      } else {
        PutInteger(d, value, std::min<int>(d.size, std::max<int>(arg.Bytes(), 4)));
      }
    }
  }

  void PutText(const Directive& d, std::u16string_view text) {
    if (d.precision >= 0 && !d.Is(u"cC")) text = text.substr(0, static_cast<size_t>(d.precision));
    const size_t padding = std::max<int64_t>(d.width - static_cast<int64_t>(text.size()), 0);
    if (!d.left) out_.append(padding, u' ');
    out_ += text;
    if (d.left) out_.append(padding, u' ');
  }

  // `bytes` is the width of the type in which the number was passed.
  void PutInteger(const Directive& d, int64_t value, int bytes) {
    const int unused = 64 - 8 * bytes;
    uint64_t rest = static_cast<uint64_t>(value) << unused;
    std::string sign;
    if (d.Is(u"uoxXp")) {
      rest >>= unused;
    } else {
      const int64_t number = static_cast<int64_t>(rest) >> unused;
      sign = SignOf(d, number < 0);
      rest = number < 0 ? 0 - static_cast<uint64_t>(number) : static_cast<uint64_t>(number);
    }
    const unsigned base = d.Is(u"xXp") ? 16 : d.conversion == u'o' ? 8 : 10;
    const char* letters = d.conversion == u'x' ? "0123456789abcdef" : "0123456789ABCDEF";
    if (d.alternate && rest != 0 && d.Is(u"xX")) sign = d.conversion == u'x' ? "0x" : "0X";

    std::string digits;
    const int64_t least = d.conversion == u'p' ? 8 : d.precision < 0 ? 1 : std::min(d.precision, kMaxIntegerDigits);
    for (; rest != 0; rest /= base) digits += letters[rest % base];
    while (static_cast<int64_t>(digits.size()) < least) digits += '0';
    if (d.alternate && base == 8 && (digits.empty() || digits.back() != '0')) digits += '0';
    std::reverse(digits.begin(), digits.end());
    PutNumber(d, sign, digits, d.zero && d.precision < 0);
  }

  void PutDouble(const Directive& d, double value) {
    const std::string sign = SignOf(d, value < 0);
    value = std::fabs(value);
    if (!std::isfinite(value)) {
      PutNumber(d, sign, value > 0 ? "inf" : "nan", false);
      return;
    }
    PutNumber(d, sign, d.Is(u"aA") ? std::string() : DoubleText(d, value), d.zero);
  }

  static std::string DoubleText(const Directive& d, double value) {
    int precision = static_cast<int>(d.precision < 0 ? 6 : std::min(d.precision, kMaxFractionDigits));
    if (d.conversion == u'f') return PlainForm(ToDecimal(value, precision, true), precision, d.alternate);

    const bool shortest = d.Is(u"gG");
    if (shortest && precision == 0) precision = 1;
    Decimal digits = ToDecimal(value, shortest ? precision : precision + 1, false);
    const int exponent = value == 0 ? 0 : digits.point - 1;
    if (value == 0) digits.point = 1;
    const bool plain = shortest && exponent >= -4 && exponent < precision;
    int places = !shortest ? precision : plain ? precision - 1 - exponent : precision - 1;
    if (!plain) digits.point = 1;
    if (shortest && !d.alternate) {
      while (places > 0 && digits.At(digits.point + places - 1) == '0') --places;
    }
    std::string text = PlainForm(digits, places, d.alternate);
    if (plain) return text;
    const std::string power = std::to_string(std::abs(exponent));
    text += d.Is(u"eg") ? 'e' : 'E';
    text += exponent < 0 ? '-' : '+';
    return text.append(3 - std::min<size_t>(power.size(), 3), '0') + power;
  }

  static std::string SignOf(const Directive& d, bool negative) {
    return negative ? "-" : d.plus ? "+" : d.blank ? " " : "";
  }

  void PutNumber(const Directive& d, std::string_view sign, std::string_view digits, bool zeros) {
    const size_t padding = std::max<int64_t>(d.width - static_cast<int64_t>(sign.size() + digits.size()), 0);
    if (!d.left && !zeros) out_.append(padding, u' ');
    out_.append(sign.begin(), sign.end());
    if (!d.left && zeros) out_.append(padding, u'0');
    out_.append(digits.begin(), digits.end());
    if (d.left) out_.append(padding, u' ');
  }

  const std::u16string_view format_;
  const std::span<const FormatArg> args_;
  size_t at_ = 0;
  size_t arg_ = 0;
  std::u16string out_;
};

}  // namespace

std::u16string FormatWideV(std::u16string_view format, std::span<const FormatArg> args) {
  return Formatter(format, args).Run();
}

std::u16string FillName(std::u16string_view text, std::u16string_view value) {
  const size_t at = text.find(u"%s");
  if (at == text.npos) return std::u16string(text);
  std::u16string out(text.substr(0, at));
  out += value;
  return out += text.substr(at + 2);
}
