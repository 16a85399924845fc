// A skin of a test's own, on a screen of its own, and a host for the layouts that are loaded from it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "TrUtils/files/ZipArchive.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreScope.h"
#include "skin/cells/TextCell.h"
#include "support/TempDevice.h"

class TestSkin : public CellHost {
public:
  // The fonts may be null: then no text is drawn.
  explicit TestSkin(const jFontSet* fonts = nullptr, int width = 350, int height = 200);
  ~TestSkin() override;

  // The elements of one more document, with attributes in single quotes. Its texts and classes take effect at once.
  // False when it is no XML.
  bool Add(std::u16string elements);
  // Opens a language pack of these entries, and indexes the images among them, which lie in no folder.
  void OpenPack(const std::vector<std::pair<std::string, std::string>>& entries);

  // Loads the layout over the whole screen and paints it. False when it doesn't load.
  bool Show(std::u16string_view layout);
  void Paint();
  void Press(ScreenPoint point);
  void Release(ScreenPoint point);
  void Tap(std::u16string_view cellName);
  TextCell& Cell(std::u16string_view name) const;
  uint32_t ColorAt(int x, int y) const { return PixelToColor(surface->GetRow(y)[x]); }

  std::unique_ptr<jGraphics> surface;
  CellPtr root;
  std::u16string heard;  // "+action " for a press, "action " for a click.
  MapRect overlay;

  LayoutCell* GetRootCell() override { return root.get(); }
  void AddDirtyRect(const MapRect&) override {}
  bool OnCellEvent(CellEvent event, LayoutCell& sender) override;
  void TypeKey(char16_t code, bool replace) override;  // It types into the cell "editbox".
  void SetOverlayRect(const MapRect* rect) override { overlay = rect ? *rect : MapRect{}; }

private:
  std::unique_ptr<TempDevice> device_;
  CoreScope scope_;
  WorkSpace workSpace_;
  ZipArchive pack_;
};
