// A skin screen without a loop of its own: buttons, images and texts that the map screen draws over the map and hands the
// pointer to. A panel loads its menu when it is first refreshed, and again after the skin, the screen's size or another
// screen has come between.
//
// Several panels lie over every frame. Their cells read again only when some text of the skin has changed. Core thread only.
#pragma once

#include <optional>
#include <span>

#include "controls/dialogs/TrSkinDialog.h"

class TrPanel : public TrSkinDialog {
public:
  explicit TrPanel(std::u16string_view screenName = {});
  ~TrPanel() override;

  // ---- Content
  virtual bool Load();     // Returns false when the skin has no layout for the panel.
  virtual bool Refresh();  // Loads the panel, and brings its cells up to date.
  virtual void Unload();
  bool IsLoaded() const { return loaded_; }
  void SetImagePrefix(std::u16string_view prefix) { imagePrefix_ = prefix; }
  const std::u16string& GetImagePrefix() const { return imagePrefix_; }

  // ---- Drawing
  virtual void DrawOn(jGraphics& graphics);  // Draws over what the picture already shows.
  // Draws only the part that has changed, such as a pressed button, over the map's last picture.
  virtual void DrawInto(jGraphics& target);

  // ---- Input. Each returns true when the panel consumed the event.
  virtual bool PanelPointerDown(ScreenPoint point);
  virtual bool PanelPointerUp(ScreenPoint point);
  virtual bool PanelPointerQuery(ScreenPoint point);  // Tells whether the point lies on the pressed button.
  // Runs the action on the map; see RunMapAction.
  bool OnAction(std::u16string_view name) override;

  // ---- All panels at once
  static const std::vector<TrPanel*>& GetAllPanels();  // The oldest comes first.
  static void SetAllPanelsLoaded(bool loaded);
  static void SetAllPanelsRect(const MapRect& rect);

protected:
  void OnSize(int width, int height) override;
  void OnKeyDown(int key) override;
  bool OnActionPressed(std::u16string_view name) override;  // Runs the action whose name has the suffix "_MD".

private:
  bool loaded_ = false;
  bool hasMenuTexts_ = false;
  std::u16string imagePrefix_;
};

// What a button or a key does on the map: it opens the menu or page of this name, asks what an empty quick-menu slot is to
// hold, or runs the command and those that it names to follow.
void RunMapAction(std::u16string action);

// Composes the picture that the cells with the image `key` show: the base image, if one is named, and over it the layers in
// order. A layer is "image" or "image|mask"; with allowFlips it may end in "_flip_hor" or "_flip_ver", which mirrors its
// mask. With neither a base nor layers the cells show nothing. False when memory runs out.
bool SetPanelImage(std::u16string_view key, std::u16string_view baseImage, std::span<const std::u16string> layers = {},
                   bool allowFlips = false);
// Returns the image cache's key for a panel's image at the size for this screen.
std::u16string BuildImageKey(std::u16string_view name);
