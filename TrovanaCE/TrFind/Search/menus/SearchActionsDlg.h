// The menu of what can be done with a found place: drive there, keep it, show it, look around it, change it. The skin
// decides which of these a menu offers. Core thread only.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "controls/dialogs/TrSkinDialog.h"
#include "core/PlaceRecords.h"
#include "mapdata/objects/ObjectLayers.h"

struct SearchActionRecord {
  PlaceRef place;
  // When the place is a map object, these are its set and that set's layer.
  std::shared_ptr<const MapObjectSet> set = {};
  ObjectLayer layer = ObjectLayer::kPlaces;
  // "ShowAll" marks these objects of the set instead of the single place.
  std::vector<ObjectHandle> objects = {};
};

enum class SearchAction {
  kSetStart,
  kSetFinish,
  kSetVia,
  kAddToBookmark,
  kShow,
  kHide,
  kShowAll,
  kShowInfo,
  kSearchPoiAtPoint,  // The caller starts the search.
  kEdit,
  kDelete,
};

// Finds an action by the skin's word for it, such as "SetFinish" or "Finish".
std::optional<SearchAction> FindSearchAction(std::u16string_view word);
// Returns false when the action had no effect: the user declined or only looked, or the action doesn't fit the record.
bool RunSearchAction(TrDialog* owner, SearchAction action, const SearchActionRecord& record);

class SearchActionsDlg final : public TrSkinDialog {
public:
  // The record must outlive the menu.
  SearchActionsDlg(TrDialog* owner, std::u16string_view screenName, const SearchActionRecord& record)
      : TrSkinDialog(owner, screenName), record_(record) {}

  // Shows the menu and runs the chosen action. Returns that action when it had an effect.
  std::optional<SearchAction> Run();

private:
  void PublishTexts() override;
  void OnLayoutBound() override;

  const SearchActionRecord& record_;
};
