#include "support/StorySearch.h"

#include "TrUtils/Geo.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/SEngine.h"

void TapAll(Story& story, std::initializer_list<std::u16string_view> cells) {
  for (const std::u16string_view cell : cells) TapOn(story, cell);
}

void Pick(Story& story, std::u16string_view list, std::u16string_view text) {
  TapOn(story, list);
  Type(story, text);
  story.Press(kKeyEnter);
}

std::vector<std::u16string> ListRows() {
  const auto list = TopScreen() ? TopScreen()->GetKeyboard()->Find<ScrollListElement>(u"list") : nullptr;
  const auto* source = list ? dynamic_cast<const SEngineListSource*>(list->GetSource().get()) : nullptr;
  std::vector<std::u16string> names;
  for (int row = 0; source && row < source->GetCount(); ++row) names.push_back(source->GetRow(row).name);
  return names;
}

double FinishDistanceM(GeoPoint from) {
  const GeoPoint finish = GetApp().GetRoutePoints()->GetFinish();
  return finish.IsSet() ? GeoDistanceM(from, finish) : 1e9;
}
