#include "online/taxi/TaxiText.h"

#include <chrono>
#include <cstdlib>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "skin/TrResources.h"

namespace {

std::optional<TimeParts> ScanTime(std::u16string_view text, const TimeParts& now) {
  TimeParts t = now;
  for (const auto* layout : {u"%02d.%02d.%d %02d:%02d", u"%02d-%02d-%d %02d:%02d", u"%02d/%02d/%d %02d:%02d"}) {
    if (ScanEngineW(text, layout, &t.day, &t.month, &t.year, &t.hour, &t.minute) == 5) return t;
  }
  for (const auto* layout : {u"%02d:%02d %02d.%02d.%d", u"%02d:%02d %02d-%02d-%d", u"%02d:%02d %02d/%02d/%d"}) {
    if (ScanEngineW(text, layout, &t.hour, &t.minute, &t.day, &t.month, &t.year) == 5) return t;
  }
  t = now;
  if (ScanEngineW(text, u"%02d:%02d", &t.hour, &t.minute) == 2) return t;
  return {};
}

bool Exists(const TimeParts& t) {
  constexpr int kLastYear = 9999;
  const bool isInRange = t.hour >= 0 && t.hour < 24 && t.minute >= 0 && t.minute < 60 && t.day > 0 && t.month > 0;
  return isInRange && t.year <= kLastYear && (std::chrono::year(t.year) / t.month / t.day).ok();
}

}  // namespace

std::u16string FormatTaxiDistance(int32_t metres) {
  if (metres < 1000) return FormatWide(u"%d %s.", metres, Localize(u"@taxi_meter"));
  if (metres < 10000) return FormatWide(u"%d.%03d %s.", metres / 1000, metres % 1000, Localize(u"@taxi_km"));
  return FormatWide(u"%d %s.", metres / 1000, Localize(u"@taxi_km"));
}

std::u16string FormatTaxiDuration(int32_t seconds) {
  const std::u16string minutes = Localize(u"@taxi_min");
  if (seconds <= 3600) return FormatWide(u"%d %s.", seconds / 60 + 1, minutes);
  return FormatWide(u"%d %s. %02d %s.", seconds / 3600, Localize(u"@taxi_hour"), seconds / 60 % 60, minutes);
}

std::u16string FormatTaxiPrice(TaxiPrice price) {
  return FormatWide(u"%s%lld %s.%s", price.isGuess ? Localize(u"@taxi_no_tarifs") + u",~ " : u"",
                    std::abs(int64_t{price.amount}), Localize(u"@taxi_currency"),
                    price.amount < 0 ? Localize(u"@taxi_cost_no_many") : u"");
}

std::u16string FormatTaxiComment(const TaxiOrder& order) {
  constexpr std::pair<TaxiOrder::Wish, std::u16string_view> kWords[] = {
      {TaxiOrder::kSoberDriver, u"@taxi_sober_driver"},
      {TaxiOrder::kChild, u"@taxi_child"},
      {TaxiOrder::kWomanDriver, u"@taxi_womandriver"},
      {TaxiOrder::kAnimal, u"@taxi_animal"}};
  std::u16string text = order.comment;
  for (const auto& [wish, word] : kWords) {
    if (order.HasWish(wish)) text.append(text.empty() ? u"" : u",").append(Localize(word));
  }
  return text;
}

std::u16string FormatOleDateTime(double time) {
  if (time == 0) return {};
  const TimeParts t = OleDateToParts(time);
  return FormatWide(u"%02d.%02d.%02d %02d:%02d", t.day, t.month, t.year, t.hour, t.minute);
}

std::u16string FormatTaxiTime(double time) {
  return time == 0 ? Localize(u"@taxi_current_timestamp") : FormatOleDateTime(time);
}

std::optional<double> ParseTaxiTime(std::u16string_view text, const TimeParts& now) {
  if (text.empty()) return 0.0;
  std::optional<TimeParts> time = ScanTime(text, now);
  if (time && time->year < 100) time->year += 2000;
  if (!time || time->year < now.year || !Exists(*time)) return {};
  return UnixToOle(UtcToUnix(*time));  // The day count is that of the local time, so no zone is applied.
}
