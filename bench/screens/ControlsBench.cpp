// Repainting a menu and gliding through a list, against one full flat frame of the demo town. Our two times include
// handing the picture to the host.
#include <cstdio>
#include <cstdlib>

#include "MapFrame.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/xml/XmlDoc.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"
#include "support/StoryScreens.h"

namespace {

const Bench menuRepaint([] {
  Story story;
  story.Do([] {
    std::u16string items;
    for (int i = 1; i <= 12; ++i)
      items += FormatWide(uR"(<item name="%d" tip="Recent places %d" image="ic_car"/>)", i, i);
    const auto skin = std::make_shared<XmlDoc>();
    skin->LoadText(uR"(<skin><menu name="twelve"><props layout="menu12" title="Twelve"/><items>)" + items +
                   u"</items></menu></skin>");
    GetSkinResources().AddDocument(skin);
    TrSkinDialog(nullptr, u"twelve").DoModal();
  });
  if (!ScreenShows(u"Recent places 12")) std::abort();
  CompareWithMapFrame(story, "menu_repaint", [] { TopScreen()->Paint(); });
});

const Bench flingStep([] {
  constexpr int kRows = 500;
  constexpr int32_t kStepPixels = 30;  // A brisk fling, soon after its start.
  Story story;
  SettingsList items;
  for (int i = 0; i < kRows; ++i) items.AddString(FormatWide(u"Setting %d", i), u"Harbour Street", false);
  story.Do([&] {
    TrMenuDialog page(nullptr, u"OptionsDlg");
    page.SetItems(items);
    page.DoModal();
  });
  // The first pass makes the rows, as a user's first fling does.
  const auto list = TopScreen()->GetKeyboard()->Find<ScrollListElement>(u"list");
  int32_t step = -kStepPixels;
  CompareWithMapFrame(story, "fling_step", [&] {
    if (!list->ScrollBy(step)) step = -step;
    list->PresentStep();
  });
  story.Stop();
});

}  // namespace
