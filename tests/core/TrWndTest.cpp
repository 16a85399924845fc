#include "core/TrWnd.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

namespace {

struct Window : TrWnd {
  Window(std::string& log, char name) : log_(log), name_(name) {}
  void FitToScreen() override {
    log_ += name_;
    if (onFit) onFit();
  }
  std::function<void()> onFit;

private:
  std::string& log_;
  char name_;
};

}  // namespace

TEST(TrWnd, ABroadcastReachesWhatLives) {
  std::string log;
  BroadcastScreenResize();
  Window a(log, 'a');
  auto b = std::make_unique<Window>(log, 'b');
  auto c = std::make_unique<Window>(log, 'c');
  BroadcastScreenResize();
  EXPECT_EQ(log, "abc");

  // The first takes another with it and brings a new one, which has the new size already.
  std::unique_ptr<Window> d;
  a.onFit = [&] {
    d = std::make_unique<Window>(log, 'd');
    b.reset();
  };
  log.clear();
  BroadcastScreenResize();
  EXPECT_EQ(log, "ac");
}
