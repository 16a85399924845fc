// Story steps that read and operate screens.
//
//   OpenMenu(story);
//   TapOn(story, u"Settings");
//   TapOn(story, u"settings_map");
//   Choose(story, u"Turn the map");
//   TapOn(story, u"StdButtonBack");
//   EXPECT_EQ(ScreenName(), u"settings");
//
// They work on the innermost screen, or on the map's panels while no screen is open. A cell is named by its action, its
// name or its whole text, which may be given as a key. A step that finds no such cell throws an error that lists the
// cells.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "skin/cells/TextCell.h"
#include "support/Story.h"

class TrSkinDialog;

// ---- What is on the screen
TrSkinDialog* TopScreen();    // Null on the map.
std::u16string ScreenName();  // Empty on the map.
// The cells that are in sight, in the order in which they are painted.
std::vector<TextCellPtr> ScreenCells();
std::vector<std::u16string> ScreenTexts();
// True when a text in sight contains this one.
bool ScreenShows(std::u16string_view text);
// Null when none is in sight.
TextCellPtr FindCell(std::u16string_view what);
// The text of the line that is typed into, as it is stored.
std::u16string TypedText();

// ---- What the user does
void OpenMenu(Story& story, std::u16string_view name = u"mainscreens");
// One tap. A list is scrolled first until the cell is in sight.
void TapOn(Story& story, std::u16string_view what);
// Taps a row of a list until it acts: once, or twice where the first tap only selects it.
void Choose(Story& story, std::u16string_view rowText);
// Types as on a hardware keyboard. '\b' is the backspace key.
void Type(Story& story, std::u16string_view text);
// Goes back, as Escape does, until the map shows. False when a screen can't be left.
bool CloseScreens(Story& story);
