// The quick menu: the user's own numbered buttons, each with a text, an image and an action. They are kept in QM.dat.
//
// A slot's key, "quick1" for the first, is also the action that its button sends; screens replace it by the action that the
// slot holds. An empty slot keeps its key, and whoever gets that lets the user fill the slot. The skin shows a slot through
// the texts "quick1_txt" and "quick1_img". Slots count from 1. Core thread only.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

constexpr int kQuickMenuSlots = 12;
constexpr std::u16string_view kEmptySlotText = u"@2settings";
constexpr std::u16string_view kEmptySlotImage = u"add";

// Something that a slot can be given.
struct QuickMenuEntry {
  std::u16string name;  // This is the action's name.
  std::u16string tip;
  std::u16string image;
  std::u16string info;
};

// ---- The slots
std::u16string QuickMenuKey(int slot);
int QuickMenuSlotOfKey(std::u16string_view key);  // Returns 0 for anything but a slot's key.
void SetQuickMenuSlot(int slot, std::u16string_view text, std::u16string_view image);  // The slot keeps its action.
void EmptyQuickMenuSlots();                                                            // The slots keep their actions.
std::map<std::u16string, std::u16string, std::less<>>& GetQuickMenuActions();  // The map's keys are the slots' keys.
int FindQuickMenuSlotOfAction(std::u16string_view action);                     // Returns the first such slot, or 0.

// ---- QM.dat
constexpr std::u16string_view kQuickMenuFile = u"QM.dat";
// A slot whose line is damaged looks empty; slots without a line stay as they are.
void LoadQuickMenu();
uint32_t ReadQuickMenu(std::string_view file);  // Returns the number of damaged lines.
// These return false and leave the old file when writing fails, or when the skin has no menu "QuickMenu".
[[nodiscard]] bool SaveQuickMenu();
[[nodiscard]] bool RestoreQuickMenu(std::string_view file);  // Takes a backup as it is, unless a line of it is damaged.

// ---- What the skin offers for the slots
void LoadQuickMenuList();
const std::vector<QuickMenuEntry>& GetQuickMenuCatalog();
