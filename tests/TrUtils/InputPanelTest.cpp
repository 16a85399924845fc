#include "TrUtils/InputPanel.h"

#include <gtest/gtest.h>

namespace {

struct FakePanel : SoftPanel {
  MapRect rect{0, 200, 240, 320};
  int shown = 0;

  bool GetRect(MapRect& out) override {
    out = rect;
    return true;
  }
  bool SetRect(const MapRect& wanted) override {
    rect = wanted;
    return true;
  }
  bool Show(bool on) override {
    shown += on ? 1 : -1;
    return true;
  }
};

}  // namespace

TEST(InputPanelTest, ShowsThePanelWhereItIsWantedAndPutsItBack) {
  FakePanel panel;
  SipController controller(&panel);
  EXPECT_TRUE(controller.Hide());
  EXPECT_EQ(panel.shown, 0);
  EXPECT_TRUE(controller.Show());
  EXPECT_EQ(controller.Height(), 120);
  EXPECT_TRUE(controller.Hide());
  controller.SetRect({0, 0, 100, 50});
  EXPECT_TRUE(controller.Show());
  EXPECT_EQ(controller.Width(), 100);
  EXPECT_TRUE(controller.Hide());
  EXPECT_EQ(controller.Width(), 240);
  EXPECT_EQ(panel.shown, 0);
}

TEST(InputPanelTest, ADeviceMayHaveNone) {
  SipController none;
  EXPECT_FALSE(none.Show());
  EXPECT_TRUE(none.Hide());
  EXPECT_EQ(none.Width() + none.Height(), 0);
}
