// What the skin says about its menus as a whole, in the document that holds the menu "marker": which names are screens,
// which are pages of settings, and which menu items show a setting's value. Core thread only.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class SettingsList;
class XmlDoc;

// ---- Screens: the item list "allmenu". An action of such a name switches to that menu.
void LoadAllMenuList();
const std::vector<std::u16string>& GetScreenNames();
bool IsKnownScreen(std::u16string_view name);  // Letter case is ignored.

// ---- Pages of settings: the element "menulist".
struct OptionsMenu {
  struct Entry {
    std::u16string name;    // This is a setting's key, or else an action.
    std::u16string layout;  // It names the template of the entry's row.
    std::u16string info;    // An action shows it as its second line.
  };

  std::u16string menu;  // It names the screen that shows the page.
  std::vector<Entry> entries;
};
void LoadOptionsMenus();
const std::map<std::u16string, OptionsMenu, std::less<>>& GetOptionsMenus();
const OptionsMenu* FindOptionsMenu(std::u16string_view name);

// ---- Dynamic items: the item list "dynamic". Each is named by a setting's key and belongs to the first screen that has
// an item of that name, so the screens must have been loaded before.
void LoadDynamicMenu();
// Writes the settings' values into those items, and into the quick-menu slots that stand for them.
void ShowSettingsOnItems(const SettingsList& settings);

// True for a screen, a page and a dynamic item: what TrApp::ShowScreen can begin with. Other actions are commands.
bool OpensMenus(std::u16string_view action);

// Calls the function with the cursor on each item. False when the skin lacks the list, or the menu its items.
using ItemVisitor = std::function<void(XmlDoc&)>;
bool ForEachListItem(std::u16string_view listName, const ItemVisitor& visit);
bool ForEachMenuItem(std::u16string_view menuName, const ItemVisitor& visit);
