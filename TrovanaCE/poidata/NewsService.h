// Keeps the news that the online client has received, and decides when their pop-up may show: only while the car stands.
//
// It is a job that looks at the car's speed once a second. Core thread only.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/TaskScheduler.h"

class TrApp;

struct NewsItem {
  uint32_t id = 0;
  double time = 0;  // days since 1899-12-30
  std::u16string caption;
  std::u16string text;
  std::u16string address;  // This is the address of its web page.
  std::string bytes;
};

class NewsService final : public Job {
public:
  explicit NewsService(TrApp& app);

  // Returns an empty item when the index lies outside the list.
  const NewsItem& GetCurrent() const;
  const std::u16string& GetCurrentText() const { return GetCurrent().text; }
  // The page template news_layout.htm, if the program's folder has one.
  const std::optional<std::u16string>& GetLayout() const { return layout_; }

  // Drops all items; those that arrive later are shown from their first.
  void Clear();
  // No pop-up becomes ready for two minutes.
  void Postpone();
  void Start() override;

  std::vector<NewsItem> items;
  int current = 0;
  bool isReady = false;  // The pop-up may be shown now. Whoever shows it clears this.
  // Set while the pop-up is open. It is called when the car moves off.
  std::function<void()> closePopup;

private:
  struct Sample {
    uint32_t tick;
    double speedKmh;
  };
  std::optional<double> AverageSpeedKmh() const;
  void Evaluate();

  TrApp& app_;
  std::optional<std::u16string> layout_;
  std::deque<Sample> samples_;  // The newest comes first.
  std::optional<uint32_t> postponedAt_;
};

// Returns the program's news service, or null while there is no online client.
NewsService* GetNewsService();
void PublishNewsService(NewsService* news);
