// The yardstick of the screens: one full flat frame of the demo town.
#pragma once

#include <cstdio>

#include "Bench.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/Allocations.h"
#include "support/StoryScreens.h"

constexpr int kRepeats = 50;

inline void CompareWithMapFrame(Story& story, const char* name, const std::function<void()>& step) {
  story.Do([&] {
    TrNaviView& view = *GetCoreContext().view;
    GetApp().SetMapActive(true);  // It sleeps under a screen, and would draw nothing.
    view.SetCamera({.scale = 10000, .centre = {46.5, -14}, .rotationDeg = 0, .pitchDeg = 0}, false);
    const auto repeat = [](const std::function<void()>& work) {
      for (int i = 0; i < kRepeats; ++i) work();
      return uint64_t{kRepeats};
    };
    CompareWithYardstick(
        name, [&] { return repeat(step); }, [&] { return repeat([&] { view.Update(kFullFrame, false); }); });
    const size_t before = AllocationCount();
    repeat(step);
    std::fprintf(stderr, "%s: %zu allocations in %d repeats\n", name, AllocationCount() - before, kRepeats);
  });
}
