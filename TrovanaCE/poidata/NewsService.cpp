#include "poidata/NewsService.h"

#include "TrUtils/files/Paths.h"
#include "TrUtils/text/WideString.h"
#include "core/TrApp.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kPeriodMs = 60'000;
constexpr uint32_t kPauseMs = 2 * kPeriodMs;
constexpr size_t kMostSamples = 128;
constexpr double kStandingKmh = 1.5;

NewsService* published = nullptr;

}  // namespace

NewsService* GetNewsService() { return published; }
void PublishNewsService(NewsService* news) { published = news; }

NewsService::NewsService(TrApp& app) : app_(app) {
  if (std::u16string text; ReadUtf16File(text, ProgramPath(u"news_layout.htm"))) layout_ = std::move(text);
}

const NewsItem& NewsService::GetCurrent() const {
  static const NewsItem kNone;
  return current >= 0 && current < std::ssize(items) ? items[current] : kNone;
}

void NewsService::Clear() {
  items.clear();
  current = 0;
  isReady = false;
}

void NewsService::Postpone() {
  isReady = false;
  postponedAt_ = platform::TickCount();
}

void NewsService::Start() {
  if (const CarPosition car = app_.GetCarPosition(); car.point.IsSet()) {
    const uint32_t now = platform::TickCount();
    samples_.push_front({now, car.speedKmh});
    if (samples_.size() > kMostSamples) samples_.pop_back();
    if (postponedAt_ && now - *postponedAt_ > kPauseMs) postponedAt_.reset();
    if (!postponedAt_) Evaluate();
  }
  if (Owner()) Owner()->OnJobFinished(this);
}

// It takes the newest samples until their ages add up to the period: twelve of them, at one a second.
std::optional<double> NewsService::AverageSpeedKmh() const {
  uint64_t agesMs = 0;
  double sumKmh = 0;
  int count = 0;
  for (const Sample& sample : samples_) {
    agesMs += samples_.front().tick - sample.tick;
    sumKmh += sample.speedKmh;
    ++count;
    if (agesMs >= kPeriodMs) return sumKmh / count;
  }
  return std::nullopt;
}

void NewsService::Evaluate() {
  const std::optional<double> speedKmh = AverageSpeedKmh();
  if (!speedKmh) return;
  // News that couldn't be shown while the car stood must not pop up after it has moved off.
  isReady = *speedKmh < kStandingKmh && !GetCurrentText().empty();
  if (isReady || !closePopup) return;
  Postpone();
  closePopup();
}
