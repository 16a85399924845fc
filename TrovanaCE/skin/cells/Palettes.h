// The two choices that change the skin's look: the style classes of day or night, and the images that suit the screen.
// They are read from the document that holds the layout "marker". Core thread only.
#pragma once

#include <string_view>

// Replaces the style classes by those of the day's or the night's palette, or else of "default".
void LoadPalettes();
// Publishes the name as "curpalette", points the default palette's images into that folder and loads the style classes.
// It does nothing when the name is current already.
void ApplyPalette(std::u16string_view name);
// Publishes the texts that depend on the screen's orientation and on day and night.
void LoadItemLists();
