// Loads the skin from the language pack, and loads it again when the screen, the language or the palette has changed.
//
// Screens may be open during any of these: each takes its layout and texts anew before it next paints. Core thread only.
#pragma once

#include <cstdint>

// Returns the wanted language if the skin has it, else the Cyrillic one, else the skin's first. Before the skin has been
// read, any language will do.
uint32_t ChooseLanguage(uint32_t wanted);

// Reads the pack's documents, indexes its images and chooses the language. False when there is no pack.
[[nodiscard]] bool InitMenusAtStart();
// Reads what the skin says about its menus, the quick menu and the palette. It follows the start, once the settings are
// known, and every change of language.
void ReloadMenus();
// Call this after a change between day and night.
void ReapplySkin();
// Call this after a change of the screen. A rotation needs other layouts, and another size needs other images too.
void FitSkinToScreen();
// Call this at shutdown, before the pack is closed.
void ReleaseSkin();
