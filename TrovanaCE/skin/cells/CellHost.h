// What a tree of layout cells needs from the control that shows it.
//
// Cells hold their host weakly: a tree that outlives it simply has none. Core thread only.
#pragma once

#include <memory>
#include <string_view>

#include "TrUtils/MapTypes.h"

class LayoutCell;

enum class CellEvent { kPress, kClick };

class CellHost {
public:
  CellHost() = default;
  virtual ~CellHost() = default;
  CellHost(const CellHost&) = delete;
  CellHost& operator=(const CellHost&) = delete;

  // The cell that sizes written with '#' refer to. It may be null.
  virtual LayoutCell* GetRootCell() = 0;
  // The rectangle has to be painted again.
  virtual void AddDirtyRect(const MapRect& rect) = 0;
  // No cell between the sender and the root took the event. True when the host did.
  virtual bool OnCellEvent(CellEvent event, LayoutCell& sender) = 0;

  // ---- For the on-screen keyboard
  // With `replace` the character takes the place of the one typed before.
  virtual void TypeKey(char16_t /*code*/, bool /*replace*/) {}
  virtual void StartKeyRepeat(char16_t /*code*/) {}
  // The area that the view of the pressed key has covered; null when the view is gone.
  virtual void SetOverlayRect(const MapRect* /*rect*/) {}
  // A "key_showkeyboard" key asks for this type of keyboard; "Restore" means the type before.
  virtual void RequestKeyboardType(std::u16string_view /*type*/) {}
  // True when the current keyboard is the device's own input panel.
  virtual bool UsesSystemPanel() const { return false; }

private:
  friend class LayoutCell;
  std::shared_ptr<CellHost> anchor_{this, [](CellHost*) {}};  // The cells' weak pointers expire with it.
};
