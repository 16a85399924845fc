// The on-screen keyboard, tag "Keyboard": it labels its keys, follows the finger and types through the host.
//
// Keys are the cells below it whose names the key map knows. A key of several characters steps through them while it is
// tapped quickly. "key_shift", "key_backspace" and "key_showkeyboard" are the control keys. Core thread only.
#pragma once

#include <map>

#include "skin/cells/TextCell.h"

struct KeyDef {
  std::u16string lower;  // It has at most four characters.
  std::u16string upper;
  size_t index = 0;        // This is the key's current character.
  uint32_t lastTick = 0;   // The key last typed at this tick.
  bool typedLast = false;  // No other key has typed since.
};

struct KeyMap {
  // With `searchable`, FindKeyName finds the key by its characters.
  void SetKeyChars(std::u16string_view name, std::u16string_view characters, bool searchable);
  // Returns the name of the key of a lower-case character, or an empty name.
  std::u16string_view FindKeyName(char16_t character) const;

  std::map<std::u16string, KeyDef, std::less<>> keys;
  std::map<char16_t, std::u16string> keyOfCharacter;
};

// The base of both kinds of keyboard. It is hidden when it is made.
class KeyboardLayoutCell : public TextCell {
public:
  KeyboardLayoutCell(CellHost* host, LayoutCell* parent);

  const KeyMap& GetKeyMap() const { return keys_; }
  virtual void SetKeys(const KeyMap& keys) { keys_ = keys; }
  // Hides the enlarged view of the key under the finger. Returns true when it was shown.
  virtual bool HidePressedView() { return false; }

protected:
  KeyMap keys_;
};

class OnScreenKeyboardCell : public KeyboardLayoutCell {
public:
  using KeyboardLayoutCell::KeyboardLayoutCell;

  void SetKeys(const KeyMap& keys) override;
  bool HidePressedView() override;
  void SetShift(bool shift);

  bool LoadFromXml(XmlDoc& doc) override;
  bool OnPointerMove(ScreenPoint) override { return true; }
  void TrackPointer(ScreenPoint point) override;
  CellPtr GetTrackedChild() override { return hotKey_; }
  bool HandleAction(CellEvent event, LayoutCell& sender) override;

protected:
  void PaintChildren(const MapRect& clip, jGraphics& g) override;

private:
  const std::u16string& CharactersOf(const KeyDef& key) const { return shift_ ? key.upper : key.lower; }
  char16_t CurrentChar(const KeyDef& key) const;
  TextCellPtr FindPart(std::u16string_view name);
  void Relabel();
  void ShowPressedView(const KeyDef& key, LayoutCell& cell);
  void PlacePressedView();
  void MultiTap(KeyDef& key);

  bool shift_ = false;
  char16_t shownChar_ = 0;
  bool viewShown_ = false;
  MapRect overlayRect_;
  CellPtr shownKey_;
  CellPtr hotKey_;
  TextCellPtr shiftKey_;
  TextCellPtr pressedView_;  // "key_pressed_view" shows the character.
  CellPtr pressedViewPos_;   // "key_pressed_view_pos" holds it and is moved above the key.
};

// Reserves the room for a system input panel. This platform has none.
class SystemPanelCell : public KeyboardLayoutCell {
public:
  using KeyboardLayoutCell::KeyboardLayoutCell;
};

// True when the arrow key (37 to 40) leads from the current rectangle to a rather than to b.
bool ArrowNeighbourLess(const MapRect& current, int key, const MapRect& a, const MapRect& b);
