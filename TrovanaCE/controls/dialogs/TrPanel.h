// A skin screen without a loop of its own: buttons, images and texts that the map screen draws over the map and hands the
// pointer to. A panel loads its menu when it is first refreshed, and again after the skin, the screen's size or another
// screen has come between. Core thread only.
#pragma once

#include <span>

#include "controls/dialogs/TrSkinDialog.h"

class TrPanel : public TrSkinDialog {
public:
  explicit TrPanel(std::u16string_view screenName = {});
  ~TrPanel() override;

  // ---- Its content
  virtual bool Load();     // false when the skin has no layout for it
  virtual bool Refresh();  // loads it, and the cells read their texts and images again
  virtual void Unload();
  virtual void ResetContent() { Reset(); }
  bool IsLoaded() const { return loaded_; }
  void SetImagePrefix(std::u16string_view prefix) { imagePrefix_ = prefix; }
  const std::u16string& GetImagePrefix() const { return imagePrefix_; }

  // ---- Drawing
  virtual void DrawOn(jGraphics& graphics);  // over what is there
  // Only the part that has changed, such as a pressed button, over the map's last picture.
  virtual void DrawInto(jGraphics& target);

  // ---- Input. True when the panel took it.
  virtual bool PanelPointerDown(ScreenPoint point);
  virtual bool PanelPointerUp(ScreenPoint point);
  virtual bool PanelPointerQuery(ScreenPoint point);  // the point lies on the button that is being pressed
  // Opens the menu or page of that name, asks what an empty quick-menu slot is to hold, or runs the command.
  bool OnAction(std::u16string_view name) override;

  // ---- All panels at once
  static const std::vector<TrPanel*>& GetAllPanels();  // the oldest first
  static void RefreshAllPanels();                      // ResetContent of each
  static void SetAllPanelsLoaded(bool loaded);
  static void SetAllPanelsRect(const MapRect& rect);

protected:
  // A panel forgets here what it has published, so that its next refresh publishes everything.
  virtual void Reset() {}
  void OnSize(int width, int height) override;
  bool OnActionPressed(std::u16string_view name) override;  // runs the action with "_MD" behind it

private:
  bool RunAction(std::u16string action);

  bool loaded_ = false;
  std::u16string imagePrefix_;
};

// Composes the picture that the cells with the image `key` show: the base image, if one is named, and over it the layers in
// order. A layer is "image" or "image|mask"; with allowFlips it may end in "_flip_hor" or "_flip_ver", which mirrors its
// mask. With neither a base nor layers the cells show nothing. False when memory runs out.
bool SetPanelImage(std::u16string_view key, std::u16string_view baseImage, std::span<const std::u16string> layers = {},
                   bool allowFlips = false);
// The name under which the image cache knows a panel's image in the size for this screen.
std::u16string BuildImageKey(std::u16string_view name);
