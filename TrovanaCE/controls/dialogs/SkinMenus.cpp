#include "controls/dialogs/SkinMenus.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "controls/dialogs/QuickMenu.h"
#include "core/Settings.h"
#include "skin/TrResources.h"

namespace {

struct DynamicItem {
  std::u16string name;
  std::u16string menu;
};

std::vector<std::u16string> screenNames;
std::map<std::u16string, OptionsMenu, std::less<>> optionsMenus;
std::vector<DynamicItem> dynamicItems;

auto NamedLike(std::u16string_view name) {
  return [name](std::u16string_view other) { return SameWord(name, other); };
}

void ForEachChild(XmlDoc& doc, std::u16string_view tag, const ItemVisitor& visit) {
  for (int n = 0; doc.Find(tag, n); ++n) {
    visit(doc);
    doc.Leave();
  }
}

// Returns the document of the menu "marker" with its cursor on the element of this path, or null.
std::shared_ptr<XmlDoc> OpenBesideMarker(std::u16string_view path) {
  std::shared_ptr<XmlDoc> doc = GetSkinResources().FindNode(u"menu", u"marker");
  return doc && doc->Find(path) ? doc : nullptr;
}

std::vector<std::u16string> ReadNames(std::u16string_view listName) {
  std::vector<std::u16string> names;
  ForEachListItem(listName, [&](XmlDoc& item) {
    if (!item.GetAttr(u"name").empty()) names.emplace_back(item.GetAttr(u"name"));
  });
  return names;
}

bool IsFavourite(std::u16string_view name) { return name.starts_with(u"fav") && WcsParseInt(name.substr(3)) >= 1; }

// What an item shows of its setting. An empty tip or image leaves the item's own.
struct ItemLook {
  std::u16string tip = {};
  std::u16string image = {};
  std::u16string status = {};
};

ItemLook LookOf(const DynamicItem& item, const SettingsNode& setting) {
  if (setting.kind == SettingsKind::kBoolean) {
    const char16_t* state = setting.IsChecked() ? u"on" : u"off";
    return {FormatWide(u"@%s_%s", item.name, state), FormatWide(u"@%s_%s_%s", item.menu, item.name, state),
            FormatWide(u"@stat_%s", state)};
  }
  if (setting.kind != SettingsKind::kCheckList && setting.kind != SettingsKind::kRadioGroup) return {};
  const std::u16string label = Localize(u"@" + item.name);
  const std::u16string* choice = setting.kind == SettingsKind::kRadioGroup ? setting.GetSelectedText() : nullptr;
  return {choice ? label + u" - " + Localize(u"@" + *choice) : label};
}

void ShowOnItem(const DynamicItem& item, const ItemLook& look) {
  ForEachMenuItem(item.menu, [&](XmlDoc& element) {
    if (!SameWord(element.GetAttr(u"name"), item.name)) return;
    if (!look.tip.empty()) element.SetAttr(u"tip", look.tip);
    if (!look.image.empty()) element.SetAttr(u"image", look.image);
    element.SetAttr(u"status", look.status);
  });
}

void ShowOnSlot(int slot, const ItemLook& look) {
  if (!look.image.empty()) return SetQuickMenuSlot(slot, look.tip, look.image);
  if (!look.tip.empty()) GetSkinResources().SetString(QuickMenuKey(slot) + u"_txt", look.tip);
}

}  // namespace

bool ForEachListItem(std::u16string_view listName, const ItemVisitor& visit) {
  const auto doc = OpenBesideMarker(FormatWide(u"\\\\itemlist:name=%s", listName));
  if (doc) ForEachChild(*doc, u"item", visit);
  return doc != nullptr;
}

bool ForEachMenuItem(std::u16string_view menuName, const ItemVisitor& visit) {
  const auto doc = GetSkinResources().OpenNode(u"menu", menuName);
  if (!doc || !doc->Find(u"items")) return false;
  ForEachChild(*doc, u"item", visit);
  return true;
}

// Screens

void LoadAllMenuList() { screenNames = ReadNames(u"allmenu"); }
const std::vector<std::u16string>& GetScreenNames() { return screenNames; }
bool IsKnownScreen(std::u16string_view name) { return std::ranges::any_of(screenNames, NamedLike(name)); }

// Pages of settings

void LoadOptionsMenus() {
  optionsMenus.clear();
  const auto doc = OpenBesideMarker(u"\\\\menulist");
  if (!doc) return;
  ForEachChild(*doc, u"setting", [](XmlDoc& setting) {
    OptionsMenu& page = optionsMenus[std::u16string(setting.GetAttr(u"name"))];
    page = {std::u16string(setting.GetAttr(u"menu")), {}};
    if (page.menu.empty()) page.menu = u"OptionsDlg";
    ForEachChild(setting, u"subseting", [&page](XmlDoc& entry) {
      const auto text = [&entry](std::u16string_view name) { return std::u16string(entry.GetAttr(name)); };
      page.entries.push_back({text(u"name"), text(u"layout"), text(u"info")});
    });
  });
}

const std::map<std::u16string, OptionsMenu, std::less<>>& GetOptionsMenus() { return optionsMenus; }

const OptionsMenu* FindOptionsMenu(std::u16string_view name) {
  const auto found = optionsMenus.find(name);
  return found == optionsMenus.end() ? nullptr : &found->second;
}

// Dynamic items

void LoadDynamicMenu() {
  dynamicItems.clear();
  std::vector<std::u16string> wanted = ReadNames(u"dynamic");
  for (const std::u16string& menu : screenNames) {
    if (wanted.empty()) return;
    ForEachMenuItem(menu, [&](XmlDoc& item) {
      const std::u16string_view name = item.GetAttr(u"name");
      const auto found = std::ranges::find_if(wanted, NamedLike(name));
      if (found == wanted.end() || IsFavourite(name)) return;
      dynamicItems.push_back({std::u16string(name), menu});
      wanted.erase(found);
    });
  }
}

bool OpensMenus(std::u16string_view action) {
  return IsKnownScreen(action) || FindOptionsMenu(action) ||
         std::ranges::any_of(dynamicItems, NamedLike(action), &DynamicItem::name);
}

void ShowSettingsOnItems(const SettingsList& settings) {
  for (const DynamicItem& item : dynamicItems) {
    const SettingsNode* setting = settings.FindByKey(item.name);
    if (!setting) continue;
    const ItemLook look = LookOf(item, *setting);
    ShowOnItem(item, look);
    if (const int slot = FindQuickMenuSlotOfAction(item.name)) ShowOnSlot(slot, look);
  }
}
